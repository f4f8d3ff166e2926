import type { EditDecisionList, EdlTrackKind, TimeRange, TranscriptSegment } from "../../../api/contracts";
import { cut, type List, withItems } from "./edits";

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

// The words that a correction replaces, and by which. A new word comes with its neighbour, or nobody knew where to.
function replacement(before: string[], after: string[]) {
    const most = Math.min(before.length, after.length);
    let start = 0;
    while (start < most && before[start] === after[start]) start++;
    let end = 0;
    while (end < most - start && before.at(-1 - end) === after.at(-1 - end)) end++;
    if (start + end === before.length) start > 0 ? start-- : end--;
    return {
        start,
        old: before.slice(start, before.length - end),
        now: after.slice(start, after.length - end),
    };
}

const escaped = (word: string) => word.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

// Puts a corrected word into the subtitle that says the old one at that moment, and into no other.
export function withCorrected<Edited extends List>(
    edl: Edited,
    { words, text, start_ns, end_ns }: TranscriptSegment,
    corrected: string,
): Edited {
    const [before, after] = [text, corrected].map((spoken) => spoken.split(/\s+/).filter(Boolean));
    if (before.length === 0 || after.length === 0) return edl;
    const { start, old, now } = replacement(before, after);
    const spoken = words.length === before.length ? words.slice(start, start + old.length) : [];
    const said = { start_ns: spoken[0]?.start_ns ?? start_ns, end_ns: spoken.at(-1)?.end_ns ?? end_ns };
    const places = heardIn(edl).flatMap(({ source, timeline }) => {
        const by = timeline.start_ns - source.start_ns;
        const [from, to] = [
            Math.max(said.start_ns, source.start_ns) + by,
            Math.min(said.end_ns, source.end_ns) + by,
        ];
        return from < to ? [(from + to) / 2] : [];
    });
    const wanted = new RegExp(`(?<!\\S)${old.map(escaped).join("\\s+")}(?!\\S)`, "g");
    let isFound = false;
    const next = withItems(edl, ({ items }) =>
        items.map((item) => {
            const { kind, timeline } = item;
            if (kind.type !== "SUBTITLE") return item;
            const at = places.find((place) => timeline.start_ns <= place && place < timeline.end_ns);
            if (at === undefined) return item;
            // Of several equal words the one that stands where it is heard.
            const share = (at - timeline.start_ns) / (timeline.end_ns - timeline.start_ns);
            const distance = ({ index, 0: found }: RegExpExecArray) =>
                Math.abs((index + found.length / 2) / kind.text.length - share);
            const [match] = [...kind.text.matchAll(wanted)].sort((a, b) => distance(a) - distance(b));
            if (!match) return item;
            isFound = true;
            const end = match.index + match[0].length;
            const changed = kind.text.slice(0, match.index) + now.join(" ") + kind.text.slice(end);
            return { ...item, kind: { ...kind, text: changed.replace(/\s+$|^\s+/g, "") } };
        }),
    );
    return isFound ? next : edl;
}

// The middle of the silence between two words, in the time of the recording: where a cut harms none.
export function wordGaps(segments: TranscriptSegment[]): number[] {
    const words = segments
        .flatMap((segment) => segment.words)
        .toSorted((one, other) => one.start_ns - other.start_ns);
    return words.slice(1).map((word, index) => Math.round((words[index].end_ns + word.start_ns) / 2));
}
