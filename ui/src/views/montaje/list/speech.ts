import type { EditDecisionList, EdlTrackKind, TimeRange, TranscriptSegment } from "../../../api/contracts";
import { cut, type List } from "./edits";

// Which stretches of the recording a piece lets us hear, or see where there is no sound, and when.
export type Heard = { source: TimeRange; timeline: TimeRange };

const IN_ORDER: EdlTrackKind[] = ["AUDIO", "VIDEO", "SCREEN", "WEBCAM"];

export function heardIn(edl: Pick<List, "tracks">): Heard[] {
    for (const kind of IN_ORDER) {
        const track = edl.tracks.find((other) => other.kind === kind);
        const heard = (track?.items ?? []).flatMap(({ enabled, kind: item, timeline }) =>
            enabled && item.type === "MEDIA" ? [{ source: item.source, timeline }] : [],
        );
        if (heard.length > 0) return heard;
    }
    return [];
}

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

// Takes out what was recorded in these stretches, wherever the piece has it.
export function withoutRecorded<Edited extends List>(edl: Edited, removed: TimeRange[]): Edited {
    const places = heardIn(edl).flatMap(({ source, timeline }) =>
        removed.flatMap((range) => {
            const by = timeline.start_ns - source.start_ns;
            const start_ns = Math.max(source.start_ns, range.start_ns) + by;
            const end_ns = Math.min(source.end_ns, range.end_ns) + by;
            return start_ns < end_ns ? [{ start_ns, end_ns }] : [];
        }),
    );
    // What was cut twice goes once, and what comes later first: it would move.
    const inOrder = places.toSorted((a, b) => b.end_ns - a.end_ns);
    let done = Number.POSITIVE_INFINITY;
    return inOrder.reduce((rest, { start_ns, end_ns }) => {
        const stretch = { start_ns, end_ns: Math.min(end_ns, done) };
        done = Math.min(done, start_ns);
        return stretch.start_ns < stretch.end_ns ? cut(rest, stretch) : rest;
    }, edl);
}

// The middle of the silence between two words, in the time of the recording: where a cut harms none.
export function wordGaps(segments: TranscriptSegment[]): number[] {
    const words = segments
        .flatMap((segment) => segment.words)
        .toSorted((one, other) => one.start_ns - other.start_ns);
    return words.slice(1).map((word, index) => Math.round((words[index].end_ns + word.start_ns) / 2));
}
