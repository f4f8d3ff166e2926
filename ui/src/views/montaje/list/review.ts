import type { EditDecisionList, EdlItem, MaskItem } from "../../../api/contracts";
import { PICTURES } from "./edits";
import { itemsOf } from "./items";
import { largestValue, valueAt } from "./keys";

// A person has confirmed of a reviewed mask that it hides what it should, in all of its time. Whoever changes what it
// covers, or how, takes that back.

type List = Pick<EditDecisionList, "tracks">;

// A part of a mask's time in which the same pictures lie under it.
type Stretch = {
    start: number;
    end: number;
    // Which pictures, how they are framed and how they are shifted against each other.
    look: string;
    // From the time of the piece to that of the recording.
    shift: number;
};

// More than keys that were cut apart differ from the whole, less than anybody can move a mask by hand.
const SAME = 3e-4;

function picturesOf(edl: List) {
    return edl.tracks
        .filter((track) => PICTURES.includes(track.kind) && !track.hidden)
        .flatMap((track) => track.items)
        .flatMap(({ enabled, kind, timeline }) =>
            enabled && kind.type === "MEDIA"
                ? [
                      {
                          start: timeline.start_ns,
                          end: timeline.end_ns,
                          shift: kind.source.start_ns - timeline.start_ns,
                          frame: [kind.track_id, kind.crop, kind.placement, kind.shape],
                      },
                  ]
                : [],
        );
}

function stretchesUnder(pictures: ReturnType<typeof picturesOf>, { timeline }: EdlItem): Stretch[] {
    const { start_ns: first, end_ns: last } = timeline;
    const under = pictures.filter(({ start, end }) => start < last && end > first);
    const edges = new Set([first, last, ...under.flatMap(({ start, end }) => [start, end])]);
    const moments = [...edges].filter((at) => at >= first && at <= last).sort((a, b) => a - b);
    return moments.slice(1).flatMap((end, index) => {
        const start = moments[index];
        const shown = under.filter((picture) => picture.start <= start && picture.end >= end);
        if (shown.length === 0) return [];
        const { shift } = shown[0];
        const look = JSON.stringify(shown.map((picture) => [picture.frame, picture.shift - shift]));
        return [{ start, end, look, shift }];
    });
}

function middle(mask: MaskItem, at: number) {
    return [
        valueAt(mask.x, at, 0) + valueAt(mask.w, at, 0) / 2,
        valueAt(mask.y, at, 0) + valueAt(mask.h, at, 0) / 2,
    ];
}

// Whether two masks lie in the same place from start to end, of which the first one is there earlier or later.
function movesAlike(old: MaskItem, now: MaskItem, start: number, end: number, shift: number) {
    const keysOf = ({ x, y, w, h }: MaskItem) => [...x, ...y, ...w, ...h].map((key) => key.at_ns);
    const keys = [...keysOf(now), ...keysOf(old).map((at) => at - shift)];
    const moments = [...new Set([start, end, ...keys.filter((at) => at > start && at < end)])].sort(
        (a, b) => a - b,
    );
    // A quarter of the way, soft, straight and held values differ.
    return moments.slice(1).every((next, index) =>
        [moments[index], moments[index] + (next - moments[index]) / 4].every((at) => {
            const before = middle(old, at + shift);
            return middle(now, at).every((value, axis) => Math.abs(value - before[axis]) < SAME);
        }),
    );
}

function hidesLess(old: MaskItem, now: MaskItem) {
    if (now.effect !== "SOLID" && (now.effect !== old.effect || now.strength < old.strength)) return true;
    return [
        [old.w, now.w],
        [old.h, now.h],
    ].some(([before, after]) => Math.abs(largestValue(before) - largestValue(after)) >= SAME);
}

// Whether all that lies under the mask now was under it before, in the same place.
function coversWhatWasSeen(old: MaskItem, now: MaskItem, before: Stretch[], after: Stretch[]) {
    return after.every(({ start, end, look, shift }) => {
        for (let at = start; at < end; ) {
            const seen = before.find(
                (stretch) =>
                    stretch.look === look &&
                    stretch.start + stretch.shift <= at + shift &&
                    stretch.end + stretch.shift > at + shift,
            );
            if (!seen) return false;
            const until = Math.min(end, seen.end + seen.shift - shift);
            if (!movesAlike(old, now, at, until, shift - seen.shift)) return false;
            at = until;
        }
        return true;
    });
}

const isReviewed = ({ kind }: EdlItem) => kind.type === "MASK" && !kind.needs_manual_review;

// The list after a step, with every mask to be reviewed again that covers something else than before it.
export function markUnseenMasks<Edited extends List>(before: Edited, after: Edited): Edited {
    const reviewed = itemsOf(after).filter(isReviewed);
    if (reviewed.length === 0 || before.tracks === after.tracks) return after;
    const known = itemsOf(before);
    const [picturesBefore, picturesAfter] = [picturesOf(before), picturesOf(after)];
    const wasSeen = (item: EdlItem) => {
        const same = known.find(({ id }) => id === item.id);
        // A part of a mask that was divided is a new one.
        return (same ? [same] : known.filter(isReviewed)).some(
            (old) =>
                old.kind.type === "MASK" &&
                item.kind.type === "MASK" &&
                !hidesLess(old.kind, item.kind) &&
                coversWhatWasSeen(
                    old.kind,
                    item.kind,
                    stretchesUnder(picturesBefore, old),
                    stretchesUnder(picturesAfter, item),
                ),
        );
    };
    const unseen = new Set(reviewed.filter((item) => !wasSeen(item)));
    if (unseen.size === 0) return after;
    const marked = (item: EdlItem): EdlItem =>
        unseen.has(item) && item.kind.type === "MASK"
            ? { ...item, kind: { ...item.kind, needs_manual_review: true } }
            : item;
    return {
        ...after,
        tracks: after.tracks.map((track) =>
            track.items.some((item) => unseen.has(item))
                ? { ...track, items: track.items.map(marked) }
                : track,
        ),
    };
}
