import type { EditDecisionList, EdlItem, NormRect } from "../../../api/contracts";
import { PICTURES } from "../list/edits";
import { findItem, withItem } from "../list/items";
import { withMedia, withValue } from "../list/keying";
import { valueAt } from "../list/keys";
import { zoomWindow } from "../list/windows";

// The rectangle of an item that can be dragged on the picture, and what the list becomes when it is another one. All
// are in fractions of the frame.

const WHOLE: NormRect = { x: 0, y: 0, w: 1, h: 1 };

export type Framable = {
    label: string;
    rectAt: (time: number) => NormRect;
    // It keeps its proportions, and stays inside the frame.
    isWindow?: boolean;
    change: (list: EditDecisionList, time: number, rect: NormRect) => EditDecisionList;
};

// Only the keys that a drag has moved are changed.
function keyed(item: EdlItem, time: number, values: Record<string, number>, fps: number): EdlItem {
    const kind = { ...item.kind } as Record<string, unknown>;
    for (const [name, value] of Object.entries(values)) {
        const keys = kind[name] as Parameters<typeof valueAt>[0];
        if (keys.length === 0 || Math.abs(valueAt(keys, time, 0) - value) > 1e-6)
            kind[name] = withValue(keys, time, value, fps);
    }
    return { ...item, kind: kind as EdlItem["kind"] };
}

export function framableOf(list: EditDecisionList, id: string | null, onlyThis: boolean): Framable | null {
    const found = findItem(list, id);
    if (!found || found.track.locked || found.track.hidden || !found.item.enabled) return null;
    const { item, track } = found;
    const { kind } = item;
    const changeItem = (change: (item: EdlItem) => EdlItem) => (edl: EditDecisionList) => {
        const current = findItem(edl, item.id)?.item;
        return current ? withItem(edl, change(current)) : edl;
    };
    if (kind.type === "MASK" || kind.type === "REGION_HIGHLIGHT")
        return {
            label: kind.type === "MASK" ? "Mover máscara" : "Mover región",
            rectAt: (time) => ({
                x: valueAt(kind.x, time, 0),
                y: valueAt(kind.y, time, 0),
                w: valueAt(kind.w, time, 0),
                h: valueAt(kind.h, time, 0),
            }),
            change: (edl, time, rect) => changeItem((current) => keyed(current, time, rect, edl.fps))(edl),
        };
    if (kind.type === "ZOOM")
        return {
            label: "Mover zoom",
            isWindow: true,
            rectAt: (time) => zoomWindow(kind, time),
            change: (edl, time, { x, y, w }) =>
                changeItem((current) => {
                    const values = { scale: 1 / w, center_x: x + w / 2, center_y: y + w / 2 };
                    return keyed(current, time, values, edl.fps);
                })(edl),
        };
    if (kind.type === "MEDIA" && PICTURES.includes(track.kind))
        return {
            label: "Colocar imagen",
            rectAt: () => kind.placement ?? WHOLE,
            change: (edl, _, placement) => withMedia(edl, item.id, { placement }, onlyThis),
        };
    return null;
}
