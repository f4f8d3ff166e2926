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

// How long a clip lasts without what was cut out of it.
export function lengthWithout(range: TimeRange, cuts: TimeRange[]) {
    let length = range.end_ns - range.start_ns;
    let done = range.start_ns;
    for (const cut of cuts.toSorted((one, other) => one.start_ns - other.start_ns)) {
        const end = Math.min(cut.end_ns, range.end_ns);
        length -= Math.max(0, end - Math.max(cut.start_ns, done));
        done = Math.max(done, end);
    }
    return length;
}

// What is said before and after a stretch. A sentence belongs to where its middle lies.
export function sentencesAround(range: TimeRange, sentences: TranscriptSegment[]) {
    const middle = ({ start_ns, end_ns }: TranscriptSegment) => (start_ns + end_ns) / 2;
    return {
        before: sentences.findLast((sentence) => middle(sentence) < range.start_ns),
        after: sentences.find((sentence) => middle(sentence) >= range.end_ns),
    };
}
