import { type MouseEvent, type PointerEvent, useRef } from "react";
import type { Choice } from "./useChoice";
import type { EdgeDrag } from "./useEdgeDrag";
import type { Spoken } from "./useSpokenWord";
import type { Reading } from "./words";

const wordUnder = (x: number, y: number) => {
    const word = document.elementFromPoint(x, y)?.closest<HTMLElement>("[data-word]")?.dataset.word;
    return word === undefined ? null : Number(word);
};

// The text by mouse: a click goes to a word, two correct its sentence, dragging chooses words or moves the edge of a cut.
export function usePointer(
    { words, sentences, sentenceOf }: Reading,
    choice: Choice,
    drag: EdgeDrag,
    spoken: Spoken,
    onEdit: (sentence: string) => void,
) {
    const pressed = useRef<number | null>(null);
    const { selection, select } = choice;
    return {
        onPointerDown(event: PointerEvent) {
            if (event.button !== 0) return;
            const isEdge = drag.start(event);
            const word = isEdge ? null : wordUnder(event.clientX, event.clientY);
            pressed.current = word;
            // From what was chosen or is spoken up to here.
            if (event.shiftKey && word !== null) {
                const from = selection?.from ?? spoken.current();
                pressed.current = from;
                select({ from, to: word });
            }
            // Wherever the button is let go, it ends here.
            if (isEdge || pressed.current !== null) event.currentTarget.setPointerCapture(event.pointerId);
        },
        onPointerMove(event: PointerEvent) {
            const word = wordUnder(event.clientX, event.clientY);
            if (word === null) return;
            if (drag.isDragging) return drag.move(words[word]);
            const from = pressed.current;
            if (from === null || event.buttons !== 1 || (word === from && !selection)) return;
            if (selection?.from !== from || selection.to !== word) select({ from, to: word });
        },
        onPointerUp() {
            if (drag.isDragging) void drag.end();
            else if (pressed.current !== null && selection?.from !== pressed.current) {
                select(null);
                choice.goTo(pressed.current);
            }
            pressed.current = null;
        },
        onDoubleClick(event: MouseEvent) {
            const word = wordUnder(event.clientX, event.clientY);
            if (word !== null) onEdit(sentences[sentenceOf(word)].segment.id);
        },
    };
}
