import type { EdlItem, EdlItemKind, EdlTrack, EdlTrackKind, TimeRange } from "../../../api/contracts";
import { durationOf, type List, SHORTEST } from "./edits";

const names: Record<EdlTrackKind, string> = {
    VIDEO: "Pista",
    SCREEN: "Pista",
    WEBCAM: "Pista",
    AUDIO: "Pista",
    SUBTITLES: "Subtítulos",
    TITLES: "Títulos y rótulos",
    CITATIONS: "Rótulos bibliográficos",
    OVERLAYS: "Zoom y cursor",
    MASKS: "Máscaras de privacidad",
    MARKERS: "Marcadores",
    TRANSITIONS: "Transiciones",
};

// From a moment on, as long as the piece lasts.
export function stretchFrom(edl: Pick<List, "duration_ns">, at: number, length: number): TimeRange {
    const start = Math.round(Math.max(0, Math.min(at, edl.duration_ns - SHORTEST)));
    return { start_ns: start, end_ns: Math.min(start + length, edl.duration_ns) };
}

export function newItem(timeline: TimeRange, kind: EdlItemKind): EdlItem {
    return { id: crypto.randomUUID(), timeline, kind, enabled: true };
}

export function itemsOf(edl: Pick<List, "tracks">) {
    return edl.tracks.flatMap((track) => track.items);
}

export function findItem(edl: Pick<List, "tracks">, id: string | null) {
    for (const track of edl.tracks)
        for (const item of track.items) if (item.id === id) return { track, item };
    return null;
}

function withTracks<Edited extends List>(edl: Edited, tracks: EdlTrack[]): Edited {
    return { ...edl, tracks, duration_ns: durationOf(tracks) };
}

const inOrder = (items: EdlItem[]) => items.toSorted((a, b) => a.timeline.start_ns - b.timeline.start_ns);

// On the first track of its kind that can be changed. Without one, on a new track.
export function withNewItem<Edited extends List>(edl: Edited, kind: EdlTrackKind, item: EdlItem): Edited {
    const place = edl.tracks.findIndex((track) => track.kind === kind && !track.locked);
    if (place !== -1)
        return withTracks(
            edl,
            edl.tracks.map((track, index) =>
                index === place ? { ...track, items: inOrder([...track.items, item]) } : track,
            ),
        );
    const track = { id: crypto.randomUUID(), kind, name: names[kind], items: [item] };
    return withTracks(edl, [...edl.tracks, { ...track, muted: false, locked: false, hidden: false }]);
}

// A zoom that somebody has changed is no longer one that the program may make anew.
function byHand(item: EdlItem): EdlItem {
    return item.kind.type === "ZOOM" ? { ...item, kind: { ...item.kind, auto: false } } : item;
}

// The list with one item changed by the user. Only its track is a new one.
export function withItem<Edited extends List>(edl: Edited, wanted: EdlItem): Edited {
    const changed = byHand(wanted);
    return withTracks(
        edl,
        edl.tracks.map((track) =>
            track.items.some(({ id }) => id === changed.id)
                ? {
                      ...track,
                      items: inOrder(track.items.map((item) => (item.id === changed.id ? changed : item))),
                  }
                : track,
        ),
    );
}

export function withoutItem<Edited extends List>(edl: Edited, removed: string): Edited {
    return withTracks(
        edl,
        edl.tracks.map((track) =>
            track.items.some(({ id }) => id === removed)
                ? { ...track, items: track.items.filter(({ id }) => id !== removed) }
                : track,
        ),
    );
}
