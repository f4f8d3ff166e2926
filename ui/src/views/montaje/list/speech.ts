import type { EditDecisionList, TimeRange, TranscriptSegment } from "../../../api/contracts";
import { heardIn } from "./heard";

// The part of the recording that a piece takes, and what is left out of it.
export function takenFrom(
    edl: Pick<EditDecisionList, "tracks">,
): { range: TimeRange; removed: TimeRange[] } | null {
    const heard = heardIn(edl)
        .map(({ source }) => source)
        .toSorted((a, b) => a.start_ns - b.start_ns);
    if (heard.length === 0) return null;
    const removed: TimeRange[] = [];
    let end = heard[0].start_ns;
    for (const source of heard) {
        if (source.start_ns > end) removed.push({ start_ns: end, end_ns: source.start_ns });
        end = Math.max(end, source.end_ns);
    }
    return { range: { start_ns: heard[0].start_ns, end_ns: end }, removed };
}

// The middle of the silence between two words, in the time of the recording: where a cut harms none.
export function wordGaps(segments: TranscriptSegment[]): number[] {
    const words = segments
        .flatMap((segment) => segment.words)
        .toSorted((one, other) => one.start_ns - other.start_ns);
    const gaps: number[] = [];
    let end = Number.NEGATIVE_INFINITY;
    for (const word of words) {
        // One that was added by hand may lie within another.
        if (word.start_ns >= end) gaps.push(Math.round((end + word.start_ns) / 2));
        end = Math.max(end, word.end_ns);
    }
    return gaps.slice(1);
}
