import { expect, test } from "vitest";
import type { CutSuggestion, TranscriptSegment } from "../../../api/contracts";
import { chosenWords, layOut, wordAt } from "./words";

// One word a second, with a pause of a second after each sentence.
function sentence(id: string, start: number, text: string) {
    const words = text.split(" ").map((word, index) => ({
        text: word,
        start_ns: start + index,
        end_ns: start + index + 1,
    }));
    return { id, text, words, start_ns: start, end_ns: start + words.length } as TranscriptSegment;
}

function cut(id: string, start_ns: number, end_ns: number, accepted = false) {
    return { id, range: { start_ns, end_ns }, accepted } as CutSuggestion;
}

const said = [sentence("a", 0, "uno dos tres"), sentence("b", 4, "cuatro cinco")];

test("shows cuts where they are heard", () => {
    const cuts = [cut("silence", 3, 4), cut("over both", 2, 5), cut("taken", 4, 5, true)];
    const shown = layOut(said, cuts).sentences.map(({ runs }) =>
        runs.map(({ cut, isStart, words }) => [cut?.id, isStart, words.map(({ text }) => text).join(" ")]),
    );
    expect(shown).toEqual([
        [
            [undefined, false, "uno dos"],
            ["over both", true, "tres"],
            ["silence", true, ""],
        ],
        [
            ["taken", true, "cuatro"],
            [undefined, false, "cinco"],
        ],
    ]);
});

test("finds words by time and sentences by word", () => {
    const { words, sentenceOf } = layOut(said, []);
    expect([-1, 0, 1.5, 3.5, 4, 99].map((time) => wordAt(words, time))).toEqual([0, 0, 1, 2, 3, 4]);
    expect([0, 2, 3, 4].map(sentenceOf)).toEqual([0, 0, 1, 1]);
    expect(chosenWords(words, { from: 3, to: 1 })).toEqual({
        range: { start_ns: 1, end_ns: 5 },
        text: "dos tres cuatro",
    });
});
