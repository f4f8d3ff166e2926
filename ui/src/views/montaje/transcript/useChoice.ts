import { useState } from "react";
import type { Cuts } from "./useCuts";
import type { EdgeDrag } from "./useEdgeDrag";
import type { Spoken } from "./useSpokenWord";
import { chosenWords, type Reading, type Selection } from "./words";

// What is chosen in the text: words that follow each other, or else a cut.
export function useChoice({ words }: Reading, { cuts }: Cuts, drag: EdgeDrag, spoken: Spoken) {
    const [selection, select] = useState<Selection | null>(null);
    const [cutId, chooseCut] = useState<string | null>(null);
    return {
        selection,
        words: selection && words[selection.to] ? chosenWords(words, selection) : null,
        cut: cuts.find(({ id }) => id === cutId) ?? null,
        select,
        chooseCut,
        clear() {
            select(null);
            chooseCut(null);
        },
        // The film goes there too, and a cut around the word is chosen with it.
        goTo(word: number) {
            const cutThere = drag.cuts.find(({ range }) => {
                const { start_ns, end_ns } = words[word];
                const middle = (start_ns + end_ns) / 2;
                return middle >= range.start_ns && middle < range.end_ns;
            });
            chooseCut(cutThere?.id ?? null);
            spoken.goTo(word);
        },
    };
}

export type Choice = ReturnType<typeof useChoice>;
