import type { EditDecisionList, EdlItem } from "../../../api/contracts";
import { PICTURES } from "./edits";
import { type TransitionWindow, transitionWindows } from "./windows";

// How crossfades join the items of a piece, as the backend works it out (src/domain/timeline, whose cases.json
// holds both to it).

// Around a crossfade the first picture of an item stands still before its start, and the last one after its end,
// since what was recorded there isn't part of the piece.
export type StillTime = { before: number; after: number };

const TOUCHING = 2_000_000;
const CLOSE = 100_000_000;
const SHORTEST = 40_000_000;

const halfOf = ({ start_ns: start, end_ns: end }: EdlItem["timeline"]) =>
    Math.floor(Math.max(0, end - start) / 2);

// Nothing where the transition lies elsewhere, or the items are too short for one.
function stillTime(window: TransitionWindow, { timeline: before }: EdlItem, { timeline: after }: EdlItem) {
    const half = halfOf(window);
    const middle = Math.trunc((window.start_ns + window.end_ns) / 2);
    if (Math.abs(after.start_ns - before.end_ns) > TOUCHING) return 0;
    if (Math.abs(middle - after.start_ns) > Math.max(half, CLOSE)) return 0;
    const time = Math.min(halfOf(after), halfOf(before), half);
    return time < SHORTEST ? 0 : time;
}

// By the items' ids, of those that a crossfade joins.
export function crossfades(edl: Pick<EditDecisionList, "tracks" | "duration_ns">): Map<string, StillTime> {
    const found = new Map<string, StillTime>();
    const change = (id: string, times: Partial<StillTime>) =>
        found.set(id, { before: 0, after: 0, ...found.get(id), ...times });
    const windows = transitionWindows(edl).filter(({ style }) => style === "CROSSFADE");
    for (const window of windows)
        for (const track of edl.tracks) {
            if (![...PICTURES, "AUDIO"].includes(track.kind)) continue;
            const items = track.items.filter(({ enabled, kind }) => enabled && kind.type === "MEDIA");
            for (const [index, item] of items.slice(1).entries()) {
                const time = stillTime(window, items[index], item);
                if (time === 0) continue;
                change(items[index].id, { after: time });
                change(item.id, { before: time });
            }
        }
    return found;
}
