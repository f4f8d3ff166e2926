import type {
    EditDecisionList,
    EdlItem,
    EdlItemKind,
    EdlTrack,
    EdlTrackKind,
    Keyframe,
    TimeRange,
} from "../../../api/contracts";
import { speechTrack } from "./heard";
import { keysWithGap, keysWithout, moveKeys } from "./keys";
import { followSpeech } from "./subtitles";

// Cutting, inserting and splitting as the backend does it (src/domain/timeline, whose cases.json holds both to
// it). Each returns a new list. No change leaves a picture or sound that lasts less than a tenth of a second.

export type List = Pick<EditDecisionList, "tracks" | "duration_ns">;

export const SHORTEST = 100_000_000;
// Texts that start this close to an insertion start at it.
const SAME_MOMENT = 2_000_000;
export const PICTURES: EdlTrackKind[] = ["VIDEO", "SCREEN", "WEBCAM"];

export function mapKeys(kind: EdlItemKind, change: (keys: Keyframe[]) => Keyframe[]): EdlItemKind {
    if (kind.type === "MASK" || kind.type === "REGION_HIGHLIGHT")
        return { ...kind, x: change(kind.x), y: change(kind.y), w: change(kind.w), h: change(kind.h) };
    if (kind.type === "ZOOM")
        return {
            ...kind,
            scale: change(kind.scale),
            center_x: change(kind.center_x),
            center_y: change(kind.center_y),
        };
    return kind;
}

export function lastsAsLongAsPicture({ kind }: EdlItem): boolean {
    return ["MASK", "ZOOM", "REGION_HIGHLIGHT", "CURSOR_HIGHLIGHT"].includes(kind.type);
}

export function moved(item: EdlItem, by: number): EdlItem {
    return {
        ...item,
        timeline: { start_ns: item.timeline.start_ns + by, end_ns: item.timeline.end_ns + by },
        kind: mapKeys(item.kind, (keys) => moveKeys(keys, by)),
    };
}

export function slice(item: EdlItem, start: number, end: number): EdlItem {
    if (item.kind.type !== "MEDIA") return item;
    const source = {
        start_ns: item.kind.source.start_ns + start - item.timeline.start_ns,
        end_ns: item.kind.source.end_ns + end - item.timeline.end_ns,
    };
    return { ...item, timeline: { start_ns: start, end_ns: end }, kind: { ...item.kind, source } };
}

export function durationOf(tracks: EdlTrack[]): number {
    const ends = tracks
        .flatMap((track) => track.items)
        .filter((item) => item.enabled && item.kind.type === "MEDIA")
        .map((item) => item.timeline.end_ns);
    return Math.max(0, ...ends);
}

export function withItems<Edited extends List>(edl: Edited, change: (track: EdlTrack) => EdlItem[]): Edited {
    const tracks = edl.tracks.map((track) => ({
        ...track,
        items: change(track).toSorted((a, b) => a.timeline.start_ns - b.timeline.start_ns),
    }));
    return { ...edl, tracks, duration_ns: durationOf(tracks) };
}

// A mask that stays while a picture moves, or moves while one stays, may hide something else from then on. A subtitle that
// stays while the speech moves says something else.
function withLockedToReview<Edited extends List>(edl: Edited, from: number): Edited {
    const lastsLonger = (item: EdlItem) => item.timeline.end_ns > from;
    const apart = (track: EdlTrack) =>
        edl.tracks.some(
            (other) =>
                PICTURES.includes(other.kind) &&
                other.locked !== track.locked &&
                other.items.some(lastsLonger),
        );
    const isLeftBehind = ({ locked }: EdlTrack) => locked && !speechTrack(edl)?.locked;
    const withReview = (track: EdlTrack, type: "MASK" | "SUBTITLE"): EdlTrack => ({
        ...track,
        items: track.items.map((item) =>
            item.kind.type === type && lastsLonger(item)
                ? { ...item, kind: { ...item.kind, needs_manual_review: true } }
                : item,
        ),
    });
    return {
        ...edl,
        tracks: edl.tracks
            .map((track) => (apart(track) ? withReview(track, "MASK") : track))
            .map((track) => (isLeftBehind(track) ? withReview(track, "SUBTITLE") : track)),
    };
}

function mediaRanges(edl: List, lockedToo: boolean): TimeRange[] {
    return edl.tracks
        .filter((track) => lockedToo || !track.locked)
        .flatMap((track) => track.items)
        .filter((item) => item.enabled && item.kind.type === "MEDIA")
        .map((item) => item.timeline);
}

// A rest that would be too short goes too, on all tracks alike.
function withoutShortRests(edl: List, range: TimeRange): TimeRange {
    let { start_ns: start, end_ns: end } = range;
    const media = mediaRanges(edl, false);
    for (let grown = true; grown; ) {
        grown = false;
        for (const item of media) {
            if (item.start_ns < start && start < item.end_ns && start - item.start_ns < SHORTEST) {
                start = item.start_ns;
                grown = true;
            }
            if (item.start_ns < end && end < item.end_ns && item.end_ns - end < SHORTEST) {
                end = item.end_ns;
                grown = true;
            }
        }
    }
    return { start_ns: start, end_ns: end };
}

// The nearest moment at which nothing is parted too close to its edge.
export function momentWithoutShortRests(edl: List, at: number, lockedToo: boolean): number {
    const media = mediaRanges(edl, lockedToo);
    const edges = media.flatMap((item) => [item.start_ns, item.end_ns]);
    const moments = [at, ...edges.filter((edge) => Math.abs(edge - at) < SHORTEST)];
    const leavesNone = (moment: number) =>
        media.every(
            (item) =>
                moment <= item.start_ns ||
                moment >= item.end_ns ||
                Math.min(moment - item.start_ns, item.end_ns - moment) >= SHORTEST,
        );
    return moments.toSorted((a, b) => Math.abs(a - at) - Math.abs(b - at)).find(leavesNone) ?? at;
}

function splitItem(item: EdlItem, at: number, shortest: number): EdlItem[] {
    const { start_ns: start, end_ns: end } = item.timeline;
    if (item.kind.type !== "MEDIA" || at - start < shortest || end - at < shortest) return [item];
    return [slice(item, start, at), { ...slice(item, at, end), id: crypto.randomUUID() }];
}

function cutItem(item: EdlItem, range: TimeRange): EdlItem[] {
    const { start_ns: start, end_ns: end } = item.timeline;
    const removed = range.end_ns - range.start_ns;
    if (end <= range.start_ns) return [item];
    if (start >= range.end_ns) return [moved(item, -removed)];
    if (item.kind.type === "MEDIA") {
        const left = range.start_ns - start >= SHORTEST ? [slice(item, start, range.start_ns)] : [];
        if (end - range.end_ns < SHORTEST) return left;
        const right = moved(slice(item, range.end_ns, end), -removed);
        return [...left, left.length > 0 ? { ...right, id: crypto.randomUUID() } : right];
    }
    const timeline = {
        start_ns: Math.min(start, range.start_ns),
        end_ns: Math.max(end - removed, range.start_ns),
    };
    if (timeline.start_ns >= timeline.end_ns) return [];
    if (item.kind.type === "SUBTITLE")
        return [{ ...item, timeline, kind: { ...item.kind, needs_manual_review: true } }];
    const kind = mapKeys(item.kind, (keys) => {
        if (start >= range.start_ns) return moveKeys(keys, -removed);
        return end > range.end_ns ? keysWithout(keys, range) : keys;
    });
    return [{ ...item, timeline, kind }];
}

// Takes the time out and closes the gap. Locked tracks stay as they are.
export function cut<Edited extends List>(edl: Edited, wanted: TimeRange): Edited {
    const start = Math.max(wanted.start_ns, 0);
    const end = Math.min(wanted.end_ns, Math.max(edl.duration_ns, start));
    if (start >= end) return edl;
    const range = withoutShortRests(edl, { start_ns: start, end_ns: end });
    const follow = followSpeech(edl, [
        { start: Number.NEGATIVE_INFINITY, end: range.start_ns, by: 0 },
        { start: range.start_ns, end: range.end_ns, by: null },
        { start: range.end_ns, end: Number.POSITIVE_INFINITY, by: range.start_ns - range.end_ns },
    ]);
    return withItems(withLockedToReview(edl, range.start_ns), (track) =>
        track.locked ? track.items : track.items.flatMap((item) => follow(item) ?? cutItem(item, range)),
    );
}

// Opens a gap. Titles and subtitles that have begun end when they did; masks, zooms and highlights last as
// long as the picture under them.
export function insertGap<Edited extends List>(
    edl: Edited,
    wanted: number,
    length: number,
    lockedTracks: "stay" | "move" = "stay",
): Edited {
    if (length <= 0) return edl;
    const lockedToo = lockedTracks === "move";
    const at = momentWithoutShortRests(edl, wanted, lockedToo);
    const insert = (item: EdlItem): EdlItem => {
        const { start_ns: start, end_ns: end } = item.timeline;
        const followsPicture = lastsAsLongAsPicture(item);
        if (start >= at - (followsPicture ? 0 : SAME_MOMENT)) return moved(item, length);
        if (end <= at || !followsPicture) return item;
        return {
            ...item,
            timeline: { start_ns: start, end_ns: end + length },
            kind: mapKeys(item.kind, (keys) => keysWithGap(keys, at, length)),
        };
    };
    const passages = [
        { start: Number.NEGATIVE_INFINITY, end: at, by: 0 },
        { start: at, end: Number.POSITIVE_INFINITY, by: length },
    ];
    const follow = followSpeech(edl, passages, lockedToo);
    return withItems(lockedToo ? edl : withLockedToReview(edl, at), (track) =>
        track.locked && !lockedToo
            ? track.items
            : track.items.flatMap((item) => follow(item) ?? splitItem(item, at, 1).map(insert)),
    );
}

// Pictures and sounds of tracks that aren't locked.
export function split<Edited extends List>(edl: Edited, at: number): Edited {
    return withItems(edl, (track) =>
        !track.locked && [...PICTURES, "AUDIO"].includes(track.kind)
            ? track.items.flatMap((item) => splitItem(item, at, SHORTEST))
            : track.items,
    );
}
