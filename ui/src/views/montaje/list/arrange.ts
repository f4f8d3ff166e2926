import type { EditDecisionList, EdlItem, Keyframe, TimeRange } from "../../../api/contracts";
import {
    cut,
    insertGap,
    type List,
    lastsAsLongAsPicture,
    mapKeys,
    momentWithoutShortRests,
    moved,
    SHORTEST,
    slice,
    withItems,
} from "./edits";
import { speechTrack } from "./heard";
import { itemsOf, withItem } from "./items";
import { joinKeys, keysWithin, moveKeys } from "./keys";
import { followSpeech } from "./subtitles";

// Trimming and moving a stretch of the piece: what was cut together stays together, and all that lies on it goes
// along. Locked tracks stay as they are.

export type Edge = "start" | "end";

// Where pictures or sounds begin and end, in order.
export function cutsOf(edl: List): number[] {
    const edges = itemsOf(edl)
        .filter(({ enabled, kind }) => enabled && kind.type === "MEDIA")
        .flatMap(({ timeline }) => [timeline.start_ns, timeline.end_ns]);
    return [...new Set([0, edl.duration_ns, ...edges])].sort((a, b) => a - b);
}

export function hasMaterial(edl: List) {
    return itemsOf(edl).some(({ enabled, kind }) => enabled && kind.type === "MEDIA");
}

function neighbours(edl: List, item: EdlItem) {
    const others = edl.tracks.find((track) => track.items.includes(item))?.items ?? [];
    const place = others.indexOf(item);
    return { previous: others[place - 1]?.kind, next: others[place + 1]?.kind };
}

// How much recorded material is missing beyond an edge: up to what the piece shows next, or all that there is.
export function missingBeyond(edl: List, item: EdlItem, edge: Edge, recorded: number): number {
    if (item.kind.type !== "MEDIA") return 0;
    const { source } = item.kind;
    const { previous, next } = neighbours(edl, item);
    if (edge === "end") {
        const goesOn = next?.type === "MEDIA" && next.source.start_ns >= source.end_ns;
        return Math.max(0, (goesOn ? next.source.start_ns : recorded) - source.end_ns);
    }
    const goesOn = previous?.type === "MEDIA" && previous.source.end_ns <= source.start_ns;
    return Math.max(0, source.start_ns - (goesOn ? previous.source.end_ns : 0));
}

function lengthened(item: EdlItem, edge: Edge, wanted: number, recorded: number): EdlItem {
    if (item.kind.type !== "MEDIA") return item;
    const { source } = item.kind;
    const { start_ns: start, end_ns: end } = item.timeline;
    const by = Math.max(0, Math.min(wanted, edge === "end" ? recorded - source.end_ns : source.start_ns));
    return edge === "end"
        ? {
              ...item,
              timeline: { start_ns: start, end_ns: end + by },
              kind: { ...item.kind, source: { ...source, end_ns: source.end_ns + by } },
          }
        : {
              ...item,
              timeline: { start_ns: start - by, end_ns: end },
              kind: { ...item.kind, source: { ...source, start_ns: source.start_ns - by } },
          };
}

// Brings recorded material back at a cut and makes room for it.
function lengthen<Edited extends List>(
    edl: Edited,
    edge: Edge,
    cutAt: number,
    by: number,
    recorded: number,
): Edited {
    const at = momentWithoutShortRests(edl, cutAt, false);
    return withItems(insertGap(edl, at, by), (track) =>
        track.items.map((item) => {
            const isThere = edge === "end" ? item.timeline.end_ns === at : item.timeline.start_ns === at + by;
            return isThere && !track.locked ? lengthened(item, edge, by, recorded) : item;
        }),
    );
}

// Drags an edge of a picture or sound to another moment. Inwards it removes that stretch, outwards it brings back what
// was recorded there.
export function trim<Edited extends List>(
    edl: Edited,
    item: EdlItem,
    edge: Edge,
    wanted: number,
    recorded: number,
): Edited {
    const to = Math.round(wanted);
    const { start_ns: start, end_ns: end } = item.timeline;
    const outwards = Math.min(
        edge === "end" ? to - end : start - to,
        missingBeyond(edl, item, edge, recorded),
    );
    if (outwards > 0) return lengthen(edl, edge, edge === "end" ? end : start, outwards, recorded);
    return cut(
        edl,
        edge === "end"
            ? { start_ns: Math.max(to, start + SHORTEST), end_ns: end }
            : { start_ns: start, end_ns: Math.min(to, end - SHORTEST) },
    );
}

type Part = { range: TimeRange; by: number };

const startOf = ({ range, by }: Part) => range.start_ns + by;
const endOf = ({ range, by }: Part) => range.end_ns + by;

// The same item over parts that follow each other again.
function joined(item: EdlItem, parts: Part[]): EdlItem {
    if (item.kind.type === "MEDIA")
        return moved(slice(item, parts[0].range.start_ns, parts[0].range.end_ns), parts[0].by);
    const kind = mapKeys(item.kind, (keys) =>
        joinKeys(parts.map(({ range, by }) => moveKeys(keysWithin(keys, range), by))),
    );
    return {
        ...item,
        timeline: { start_ns: startOf(parts[0]), end_ns: endOf(parts[parts.length - 1]) },
        kind,
    };
}

// What an item becomes when its parts go different ways.
function rearranged(item: EdlItem, parts: Part[]): EdlItem[] {
    const runs: Part[][] = [];
    for (const part of parts.toSorted((a, b) => startOf(a) - startOf(b))) {
        const run = runs.at(-1);
        if (run && item.kind.type !== "MEDIA" && endOf(run[run.length - 1]) === startOf(part)) run.push(part);
        else runs.push([part]);
    }
    const items = runs.map((run) => joined(item, run));
    if (item.kind.type === "MEDIA" || lastsAsLongAsPicture(item))
        return items.map((part, index) => (index === 0 ? part : { ...part, id: crypto.randomUUID() }));
    // No text is shown twice.
    const length = ({ timeline }: EdlItem) => timeline.end_ns - timeline.start_ns;
    const longest = items.reduce((one, other) => (length(other) > length(one) ? other : one));
    return item.kind.type === "SUBTITLE"
        ? [{ ...longest, kind: { ...item.kind, needs_manual_review: true } }]
        : [longest];
}

// Two stretches that follow each other change places.
function swap<Edited extends List>(edl: Edited, first: number, between: number, last: number): Edited {
    const ways = [
        { start: Number.NEGATIVE_INFINITY, end: first, by: 0 },
        { start: first, end: between, by: last - between },
        { start: between, end: last, by: first - between },
        { start: last, end: Number.POSITIVE_INFINITY, by: 0 },
    ];
    const follow = followSpeech(edl, ways);
    const rearrange = (item: EdlItem): EdlItem[] => {
        const { start_ns: start, end_ns: end } = item.timeline;
        // A transition stays at its cut, wherever that goes.
        if (item.kind.type === "TRANSITION" && start < between && end > between)
            return [moved(item, first + last - 2 * between)];
        if (
            item.kind.type === "TRANSITION" &&
            ((start < first && end > first) || (start < last && end > last))
        )
            return [item];
        const parts = ways
            .map(({ start: from, end: to, by }) => ({
                range: { start_ns: Math.max(start, from), end_ns: Math.min(end, to) },
                by,
            }))
            .filter(({ range }) => range.start_ns < range.end_ns);
        if (parts.length === 1) return [moved(item, parts[0].by)];
        return rearranged(item, parts);
    };
    return withItems(edl, (track) =>
        track.locked ? track.items : track.items.flatMap((item) => follow(item) ?? rearrange(item)),
    );
}

// Takes a stretch out and puts it in at another cut.
export function move<Edited extends List>(
    edl: Edited,
    { start_ns: start, end_ns: end }: TimeRange,
    to: number,
): Edited {
    const [from, until, at] = [start, end, to].map((moment) => momentWithoutShortRests(edl, moment, false));
    if (from >= until) return edl;
    if (at <= from) return at === from ? edl : swap(edl, at, from, until);
    return at <= until ? edl : swap(edl, from, until, at);
}

// Switches an item off, or on again. With a stretch of the speech goes what its subtitles say.
export function switched<Edited extends List>(edl: Edited, item: EdlItem, isOn: boolean): Edited {
    const next = withItem(edl, { ...item, enabled: isOn });
    const { start_ns: start, end_ns: end } = item.timeline;
    const isSpeech = speechTrack(isOn ? next : edl)?.items.some(({ id }) => id === item.id);
    if (item.kind.type !== "MEDIA" || !isSpeech) return next;
    if (isOn) {
        const isWithin = ({ kind, timeline }: EdlItem) =>
            kind.type === "SUBTITLE" && timeline.start_ns >= start && timeline.end_ns <= end;
        return withItems(next, (track) =>
            track.locked
                ? track.items
                : track.items.map((other) => (isWithin(other) ? { ...other, enabled: true } : other)),
        );
    }
    const [inside, outside] = [null, 0].map((by) =>
        followSpeech(edl, [
            { start: Number.NEGATIVE_INFINITY, end: start, by },
            { start, end, by: by === null ? 0 : null },
            { start: end, end: Number.POSITIVE_INFINITY, by },
        ]),
    );
    return withItems(next, (track) =>
        track.locked
            ? track.items
            : track.items.flatMap((other) => {
                  const stays = outside(other);
                  const goes = inside(other)?.map((part) => ({ ...part, enabled: false }));
                  if (!stays || !goes) return [other];
                  return [
                      ...stays,
                      ...(stays.length > 0
                          ? goes.map((part) => ({ ...part, id: crypto.randomUUID() }))
                          : goes),
                  ];
              }),
    );
}

// The same item in another place, with its keys. It stays within the piece.
export function moveItem(edl: Pick<EditDecisionList, "duration_ns">, item: EdlItem, to: number): EdlItem {
    const { start_ns: start, end_ns: end } = item.timeline;
    const latest = Math.max(0, edl.duration_ns - (end - start));
    return moved(item, Math.min(Math.max(Math.round(to), 0), latest) - start);
}

// How a zoom goes in belongs to its beginning, and how it goes out to its end. Where it looks is tied to the picture.
function withEdgeKeys(item: EdlItem, timeline: TimeRange): EdlItem["kind"] {
    if (item.kind.type !== "ZOOM") return item.kind;
    const middleOf = ({ start_ns: start, end_ns: end }: TimeRange) => Math.round((start + end) / 2);
    const middle = middleOf(timeline);
    const follow = (key: Keyframe) =>
        key.at_ns <= middleOf(item.timeline)
            ? Math.min(key.at_ns + timeline.start_ns - item.timeline.start_ns, middle)
            : Math.max(key.at_ns + timeline.end_ns - item.timeline.end_ns, middle);
    return { ...item.kind, scale: item.kind.scale.map((key) => ({ ...key, at_ns: follow(key) })) };
}

// Items other than pictures and sounds end where the user wants.
export function stretchItem(
    edl: Pick<EditDecisionList, "duration_ns">,
    item: EdlItem,
    edge: Edge,
    wanted: number,
): EdlItem {
    const to = Math.round(wanted);
    const { start_ns: start, end_ns: end } = item.timeline;
    const timeline =
        edge === "end"
            ? { start_ns: start, end_ns: Math.max(start + SHORTEST, Math.min(to, edl.duration_ns)) }
            : { start_ns: Math.min(end - SHORTEST, Math.max(to, 0)), end_ns: end };
    return { ...item, timeline, kind: withEdgeKeys(item, timeline) };
}
