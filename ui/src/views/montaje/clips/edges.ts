import type { TimeRange, TranscriptSegment } from "../../../api/contracts";

export type Edge = "start_ns" | "end_ns";

// An edge that was set by ear lies beside its sentence, not on it.
const SAME_MOMENT = 50_000_000;

// The clip with one edge moved to the next sentence, or nothing where there is none.
export function movedEdge(
    range: TimeRange,
    edge: Edge,
    direction: 1 | -1,
    sentences: TranscriptSegment[],
): TimeRange | null {
    const moments = sentences
        .map((sentence) => sentence[edge])
        .filter((moment) => (edge === "start_ns" ? moment < range.end_ns : moment > range.start_ns));
    const next =
        direction > 0
            ? moments.find((moment) => moment > range[edge] + SAME_MOMENT)
            : moments.findLast((moment) => moment < range[edge] - SAME_MOMENT);
    return next === undefined ? null : { ...range, [edge]: next };
}

// A sentence without the words that were cut out of it.
function withoutCuts(sentence: TranscriptSegment, cuts: TimeRange[]) {
    const isCut = ({ start_ns, end_ns }: TimeRange) => {
        const middle = (start_ns + end_ns) / 2;
        return cuts.some((cut) => middle >= cut.start_ns && middle < cut.end_ns);
    };
    if (sentence.words.length === 0) return isCut(sentence) ? "" : sentence.text;
    const left = sentence.words.filter((word) => !isCut(word));
    return left.length === sentence.words.length ? sentence.text : left.map(({ text }) => text).join(" ");
}

// What is left of a clip: how long it lasts, and what is said in it.
export function leftOf(range: TimeRange, sentences: TranscriptSegment[], cuts: TimeRange[]) {
    let length = range.end_ns - range.start_ns;
    let done = range.start_ns;
    for (const cut of cuts.toSorted((one, other) => one.start_ns - other.start_ns)) {
        const end = Math.min(cut.end_ns, range.end_ns);
        length -= Math.max(0, end - Math.max(cut.start_ns, done));
        done = Math.max(done, end);
    }
    const text = sentences.map((sentence) => withoutCuts(sentence, cuts)).filter(Boolean);
    return { length, text: text.join(" ") };
}

// What is said in a stretch, and the sentences around it. A sentence belongs to where its middle lies.
export function sentencesOf(range: TimeRange, sentences: TranscriptSegment[]) {
    const middle = ({ start_ns, end_ns }: TranscriptSegment) => (start_ns + end_ns) / 2;
    return {
        before: sentences.findLast((sentence) => middle(sentence) < range.start_ns),
        inside: sentences.filter(
            (sentence) => middle(sentence) >= range.start_ns && middle(sentence) < range.end_ns,
        ),
        after: sentences.find((sentence) => middle(sentence) >= range.end_ns),
    };
}
