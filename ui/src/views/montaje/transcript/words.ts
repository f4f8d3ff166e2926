import type { CutSuggestion, TimeRange, TranscriptSegment, Word } from "../../../api/contracts";

export type SpokenWord = Word & { index: number };

// Words that follow each other in or out of one cut. A cut between two words has none.
export type Run = { cut: CutSuggestion | null; isStart: boolean; words: SpokenWord[] };

// With its first word and its last.
export type Sentence = { segment: TranscriptSegment; first: number; last: number; runs: Run[] };

export type Reading = { sentences: Sentence[]; words: SpokenWord[]; sentenceOf: (word: number) => number };

// The first of sorted things for which it holds, or their number.
function firstIndex<Thing>(things: Thing[], holds: (thing: Thing) => boolean) {
    let [low, high] = [0, things.length];
    while (low < high) {
        const middle = (low + high) >> 1;
        if (holds(things[middle])) high = middle;
        else low = middle + 1;
    }
    return low;
}

const middleOf = ({ start_ns, end_ns }: TimeRange) => (start_ns + end_ns) / 2;

// A text that was never timed word by word is one long word.
function wordsOf({ words, text, start_ns, end_ns }: TranscriptSegment): Word[] {
    return words.length > 0 ? words : [{ text, start_ns, end_ns, confidence: null }];
}

// The text as it is read, with the cuts in it. A word belongs to a cut when its middle does, as for the backend; of
// several cuts the one that was taken counts.
export function layOut(segments: TranscriptSegment[], cuts: CutSuggestion[]): Reading {
    const firsts: number[] = [];
    const words: SpokenWord[] = [];
    for (const segment of segments) {
        firsts.push(words.length);
        for (const word of wordsOf(segment)) words.push({ ...word, index: words.length });
    }
    const cutOf = new Map<number, CutSuggestion>();
    const between = new Map<number, CutSuggestion[]>();
    for (const cut of cuts) {
        const start = firstIndex(words, (word) => middleOf(word) >= cut.range.start_ns);
        const end = firstIndex(words, (word) => middleOf(word) >= cut.range.end_ns);
        for (let index = start; index < end; index++)
            if (cut.accepted || !cutOf.has(index)) cutOf.set(index, cut);
        if (start === end) between.set(start, [...(between.get(start) ?? []), cut]);
    }
    const shown = new Set<string>();
    const sentences = segments.map((segment, index) => {
        const first = firsts[index];
        const end = firsts[index + 1] ?? words.length;
        const runs: Run[] = [];
        const addBetween = (place: number) => {
            for (const cut of between.get(place) ?? []) runs.push({ cut, isStart: true, words: [] });
        };
        for (const word of words.slice(first, end)) {
            // A silence after the last word of a sentence stands there, not before the next one.
            if (word.index > first || first === 0) addBetween(word.index);
            const cut = cutOf.get(word.index) ?? null;
            const last = runs.at(-1);
            if (last && last.words.length > 0 && last.cut === cut) last.words.push(word);
            else runs.push({ cut, isStart: cut !== null && !shown.has(cut.id), words: [word] });
            if (cut) shown.add(cut.id);
        }
        addBetween(end);
        return { segment, first, last: end - 1, runs };
    });
    return {
        sentences,
        words,
        sentenceOf: (word) => firstIndex(firsts, (first) => first > word) - 1,
    };
}

// The word that is spoken at a time, or was spoken last.
export function wordAt(words: SpokenWord[], time: number) {
    return Math.max(0, firstIndex(words, ({ start_ns }) => start_ns > time) - 1);
}

export type Selection = { from: number; to: number };

// From the first chosen word to the last, whichever way they were chosen.
export function chosenWords(words: SpokenWord[], { from, to }: Selection) {
    const chosen = words.slice(Math.min(from, to), Math.max(from, to) + 1);
    return {
        range: { start_ns: chosen[0].start_ns, end_ns: chosen[chosen.length - 1].end_ns },
        text: chosen.map(({ text }) => text).join(" "),
    };
}
