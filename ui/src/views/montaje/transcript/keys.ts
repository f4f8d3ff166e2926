import type { KeyboardEvent, RefObject } from "react";
import { say } from "../../../kit/say";
import type { ListHandle } from "../../../kit/VirtualList";
import type { Choice } from "./useChoice";
import type { Spoken } from "./useSpokenWord";
import { chosenWords, type Reading } from "./words";

type Does = { edit: (sentence: string) => void; remove: () => unknown };

// The text by keyboard: arrows go from word to word and from sentence to sentence, with Shift they choose.
export function textKeys(
    { words, sentences, sentenceOf }: Reading,
    choice: Choice,
    spoken: Spoken,
    list: RefObject<ListHandle | null>,
    { edit, remove }: Does,
) {
    const { selection, select } = choice;

    function move(key: string, now: number, target: number, isChoosing: boolean) {
        if (isChoosing) {
            const wider = { from: selection?.from ?? now, to: target };
            select(wider);
            say(`Elegido: ${chosenWords(words, wider).text}`);
        } else {
            select(null);
            choice.goTo(target);
            say(
                key.endsWith("Up") || key.endsWith("Down")
                    ? sentences[sentenceOf(target)].segment.text
                    : words[target].text,
            );
        }
        list.current?.show(sentenceOf(target));
    }

    return (event: KeyboardEvent) => {
        // The buttons in the text have keys of their own.
        if (!(event.target as Element).matches(".vm-virtual") || event.ctrlKey || event.altKey) return;
        const now = selection?.to ?? spoken.current();
        const sentence = sentenceOf(now);
        const target = {
            ArrowLeft: now - 1,
            ArrowRight: now + 1,
            ArrowUp: sentences[sentence - 1]?.first,
            ArrowDown: sentences[sentence + 1]?.first,
        }[event.key];
        const actions: Record<string, () => unknown> = {
            Enter: () => edit(sentences[sentence].segment.id),
            Delete: remove,
            Backspace: remove,
            Escape: choice.clear,
        };
        if (event.key.startsWith("Arrow")) {
            event.preventDefault();
            if (target !== undefined && words[target]) move(event.key, now, target, event.shiftKey);
        } else if (actions[event.key]) {
            event.preventDefault();
            void actions[event.key]();
        }
    };
}
