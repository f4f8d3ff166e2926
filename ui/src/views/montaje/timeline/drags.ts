import type { EditDecisionList, EdlItem } from "../../../api/contracts";
import { cutsOf, type Edge, missingBeyond, move, moveItem, stretchItem, trim } from "../list/arrange";
import { findItem, withItem } from "../list/items";
import { snap, snapPoints, trimPoints } from "./snap";

// Where something that is dragged is now.
export type Place = {
    // Makes the list what it becomes when it is let go here.
    change: (edl: EditDecisionList) => EditDecisionList;
    guide: number | null;
    // The moment at which the picture shows the edge that moves.
    shown: (draft: EditDecisionList) => number | null;
    // By how much the timeline is drawn later, so that the edge stays under the pointer.
    shift: number;
};

export type Drag = { label: string; placeAt: (pointer: number, reach: number) => Place };

type Situation = {
    edl: EditDecisionList;
    playHead: number;
    // Where the pointer was when it began.
    from: number;
    // How long the recording is, and where it has gaps between words.
    recorded: number;
    gaps: number[];
};

const find = (edl: EditDecisionList, { id }: EdlItem) => findItem(edl, id)?.item;

// The list may have been saved meanwhile, and the item be another object.
function changing(item: EdlItem, change: (edl: EditDecisionList, item: EdlItem) => EditDecisionList) {
    return (edl: EditDecisionList) => {
        const current = find(edl, item);
        return current ? change(edl, current) : edl;
    };
}

function frameOf({ fps }: EditDecisionList) {
    return 1e9 / fps;
}

function dragCut({ edl, playHead, from, recorded, gaps }: Situation, item: EdlItem, edge: Edge): Drag {
    const was = edge === "start" ? item.timeline.start_ns : item.timeline.end_ns;
    const points = trimPoints(item, playHead, gaps, missingBeyond(edl, item, edge, recorded));
    const frame = frameOf(edl);
    return {
        label: "Recortar",
        placeAt: (pointer, reach) => {
            const wanted = was + pointer - from;
            const guide = snap(points, wanted, reach);
            const to = guide ?? was + Math.round((wanted - was) / frame) * frame;
            const change = changing(item, (list, current) => trim(list, current, edge, to, recorded));
            return {
                change,
                guide: edge === "start" ? null : guide,
                shown: (draft) => {
                    const timeline = find(draft, item)?.timeline;
                    if (!timeline) return null;
                    return edge === "start" ? timeline.start_ns : timeline.end_ns - frame;
                },
                shift: edge === "start" ? edl.duration_ns - change(edl).duration_ns : 0,
            };
        },
    };
}

function dragStretch({ edl }: Situation, item: EdlItem): Drag {
    const cuts = cutsOf(edl);
    return {
        label: "Mover tramo",
        placeAt: (pointer) => {
            const { start_ns: start, end_ns: end } = item.timeline;
            const nearest = cuts.reduce((a, b) => (Math.abs(a - pointer) <= Math.abs(b - pointer) ? a : b));
            // Over itself it stays.
            const to = pointer >= start && pointer <= end ? start : nearest;
            return {
                change: changing(item, (list, current) => move(list, current.timeline, to)),
                guide: null,
                shown: () => null,
                shift: 0,
            };
        },
    };
}

function dragEdge({ edl, playHead, from, gaps }: Situation, item: EdlItem, edge: Edge): Drag {
    const was = edge === "start" ? item.timeline.start_ns : item.timeline.end_ns;
    const points = snapPoints(edl, item, playHead, gaps);
    const frame = frameOf(edl);
    return {
        label: "Cambiar duración",
        placeAt: (pointer, reach) => {
            const wanted = was + pointer - from;
            const guide = snap(points, wanted, reach);
            const to = guide ?? Math.round(wanted / frame) * frame;
            return {
                change: changing(item, (list, current) =>
                    withItem(list, stretchItem(list, current, edge, to)),
                ),
                guide,
                shown: () => (edge === "start" ? to : to - frame),
                shift: 0,
            };
        },
    };
}

function dragItem({ edl, playHead, from, gaps }: Situation, item: EdlItem): Drag {
    const { start_ns: start, end_ns: end } = item.timeline;
    const points = snapPoints(edl, item, playHead, gaps);
    const frame = frameOf(edl);
    return {
        label: "Mover",
        placeAt: (pointer, reach) => {
            const by = pointer - from;
            // The edge that is nearer to a point snaps.
            const edges = [start, end].flatMap((edge) => {
                const guide = snap(points, edge + by, reach);
                return guide === null ? [] : [{ guide, by: guide - edge }];
            });
            const snapped = edges.toSorted((a, b) => Math.abs(a.by - by) - Math.abs(b.by - by)).at(0);
            const to = start + (snapped?.by ?? Math.round(by / frame) * frame);
            return {
                change: changing(item, (list, current) => withItem(list, moveItem(list, current, to))),
                guide: snapped?.guide ?? null,
                shown: () => to,
                shift: 0,
            };
        },
    };
}

// What dragging an item does: by an edge or as a whole, a stretch of the recording or something that lies on it.
export function dragOf(situation: Situation, item: EdlItem, edge: Edge | null): Drag {
    if (item.kind.type === "MEDIA")
        return edge ? dragCut(situation, item, edge) : dragStretch(situation, item);
    return edge ? dragEdge(situation, item, edge) : dragItem(situation, item);
}
