import type { EdlItem, EdlTrack, EdlTrackKind } from "../../../api/contracts";

// A track as the timeline draws it. Items that overlap lie in rows of their own. Lengths are in pixels.
export type Lane = {
    track: EdlTrack;
    top: number;
    height: number;
    rowHeight: number;
    // By the ids of the items.
    rows: Map<string, number>;
};

// The topmost on the picture first.
const ORDER: EdlTrackKind[] = [
    "MARKERS",
    "CITATIONS",
    "TITLES",
    "SUBTITLES",
    "TRANSITIONS",
    "OVERLAYS",
    "MASKS",
    "WEBCAM",
    "SCREEN",
    "VIDEO",
    "AUDIO",
];
export const GAP = 1;
const ROW = 24;
const heights: Partial<Record<EdlTrackKind, number>> = { WEBCAM: 44, SCREEN: 44, VIDEO: 44, AUDIO: 40 };
const isPicture = (kind: EdlTrackKind) => ["WEBCAM", "SCREEN", "VIDEO"].includes(kind);
// What the rest lies on.
export const isMain = (kind: EdlTrackKind) => isPicture(kind) || kind === "AUDIO";

function rowsOf(items: EdlItem[]) {
    const ends: number[] = [];
    const rows = new Map<string, number>();
    for (const item of items) {
        const { start_ns: start, end_ns: end } = item.timeline;
        const free = ends.findIndex((taken) => taken <= start);
        const row = free === -1 ? ends.length : free;
        ends[row] = end;
        rows.set(item.id, row);
    }
    return { rows, count: ends.length };
}

const known = new WeakMap<EdlTrack, ReturnType<typeof rowsOf>>();

export function lanesOf(tracks: EdlTrack[]): Lane[] {
    // Of two pictures the later track lies on the other.
    const shown = tracks.filter((track) => track.items.length > 0);
    const order = new Map(shown.map((track, index) => [track, isPicture(track.kind) ? -index : index]));
    const place = ({ kind }: EdlTrack) => (isPicture(kind) ? ORDER.indexOf("WEBCAM") : ORDER.indexOf(kind));
    let top = 0;
    return shown
        .toSorted((a, b) => place(a) - place(b) || (order.get(a) ?? 0) - (order.get(b) ?? 0))
        .map((track) => {
            const laid = known.get(track) ?? rowsOf(track.items);
            known.set(track, laid);
            const rowHeight = heights[track.kind] ?? ROW;
            const lane = { track, top, height: rowHeight * laid.count, rowHeight, rows: laid.rows };
            top += lane.height + GAP;
            return lane;
        });
}

// The same lanes while something is dragged: no row comes or goes under the pointer.
export function lanesWith(lanes: Lane[], tracks: EdlTrack[]): Lane[] {
    return lanes.map((lane) => ({
        ...lane,
        track: tracks.find(({ id }) => id === lane.track.id) ?? lane.track,
    }));
}

export function heightOf(lanes: Lane[]) {
    const last = lanes.at(-1);
    return last ? last.top + last.height : 0;
}

export function boxOf(lane: Lane, item: EdlItem) {
    const row = lane.rows.get(item.id) ?? 0;
    return { top: lane.top + row * lane.rowHeight, height: lane.rowHeight };
}
