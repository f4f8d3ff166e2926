import type { EditDecisionList, EdlItem, TimeRange } from "../../../api/contracts";
import { heardIn } from "../list/heard";
import { itemsOf } from "../list/items";

// Where something that is dragged snaps to: the play head, the edges of everything else, and the gaps between words.
export function snapPoints(
    edl: EditDecisionList,
    dragged: EdlItem,
    playHead: number,
    gaps: number[],
): number[] {
    const edges = itemsOf(edl).flatMap(({ timeline }) => [timeline.start_ns, timeline.end_ns]);
    const silences = heardIn(edl).flatMap(({ source, timeline }) =>
        gapsWithin(gaps, source).map((gap) => gap - source.start_ns + timeline.start_ns),
    );
    const { start_ns: start, end_ns: end } = dragged.timeline;
    return [0, edl.duration_ns, playHead, ...edges, ...silences]
        .filter((point) => point !== start && point !== end)
        .sort((a, b) => a - b);
}

// For the edge of a picture or sound, beyond which recorded material comes back: only the play head and that material's
// own gaps mean anything there.
export function trimPoints(item: EdlItem, playHead: number, gaps: number[], missing: number): number[] {
    if (item.kind.type !== "MEDIA") return [];
    const { source } = item.kind;
    const shift = item.timeline.start_ns - source.start_ns;
    const reached = { start_ns: source.start_ns - missing, end_ns: source.end_ns + missing };
    return [playHead, ...gapsWithin(gaps, reached).map((gap) => gap + shift)].sort((a, b) => a - b);
}

function gapsWithin(gaps: number[], { start_ns: start, end_ns: end }: TimeRange) {
    return gaps.slice(firstFrom(gaps, start), firstFrom(gaps, end));
}

// The place of the first number of a sorted list that is not smaller.
function firstFrom(sorted: number[], least: number) {
    let [from, to] = [0, sorted.length];
    while (from < to) {
        const middle = (from + to) >> 1;
        if (sorted[middle] < least) from = middle + 1;
        else to = middle;
    }
    return from;
}

// The nearest point within reach, or null.
export function snap(points: number[], at: number, reach: number): number | null {
    const next = firstFrom(points, at);
    const near = [points[next - 1], points[next]].filter((point) => Math.abs(point - at) <= reach);
    return near.length > 0 ? near.reduce((a, b) => (Math.abs(a - at) <= Math.abs(b - at) ? a : b)) : null;
}
