import { type RefObject, useEffect, useRef } from "react";
import type { PlayerControl } from "../../../kit/playerControl";
import type { ListHandle } from "../../../kit/VirtualList";
import { type Reading, wordAt } from "./words";

const MILLISECOND = 1_000_000;

type Area = RefObject<HTMLElement | null>;

function elementOf(area: Area, word: number) {
    return area.current?.querySelector<HTMLElement>(`[data-word="${word}"]`);
}

function mark(area: Area, word: number) {
    const spoken = elementOf(area, word);
    const last = area.current?.querySelector<HTMLElement>("[data-spoken]");
    if (spoken === last) return;
    last?.removeAttribute("data-spoken");
    spoken?.setAttribute("data-spoken", "");
}

function isInSight(area: Area, word: number) {
    const box = elementOf(area, word)?.getBoundingClientRect();
    const frame = area.current?.getBoundingClientRect();
    return Boolean(box && frame && box.top >= frame.top && box.bottom <= frame.bottom);
}

// Marks the word that is spoken, without React having to draw the text for each.
export function useSpokenWord(
    { words, sentenceOf }: Reading,
    player: PlayerControl | null,
    area: Area,
    list: RefObject<ListHandle | null>,
) {
    const current = useRef(0);

    // Rows that come into sight are new ones.
    useEffect(() => {
        if (!area.current) return;
        const watching = new MutationObserver(() => mark(area, current.current));
        watching.observe(area.current, { childList: true, subtree: true });
        mark(area, current.current);
        return () => watching.disconnect();
    }, [area]);

    useEffect(
        () =>
            player?.follow((now) => {
                const word = wordAt(words, now);
                if (word === current.current) return;
                // Whoever reads along is taken along; whoever looks elsewhere is left there.
                const isFollowed = player.state.isPlaying && isInSight(area, current.current);
                current.current = word;
                mark(area, word);
                if (isFollowed && !isInSight(area, word)) list.current?.show(sentenceOf(word), "start");
            }),
        [player, words, sentenceOf, area, list],
    );

    return {
        current: () => current.current,
        goTo(word: number) {
            current.current = word;
            mark(area, word);
            // A little later, so that no rounding leads to the word before.
            player?.seek(words[word].start_ns + MILLISECOND);
        },
    };
}

export type Spoken = ReturnType<typeof useSpokenWord>;
