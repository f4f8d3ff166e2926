import type { Keyframe, MaskProposal, NormRect, TimeRange } from "../../../api/contracts";

// What somebody hides at once: a list of patients has hundreds of names and numbers, and nobody looks at hundreds of
// masks. So one mask hides what stands together, but only where it covers little more than that: beside it and after it
// there may be a slide.

type Side = keyof NormRect;
type Way = { proposal: MaskProposal; times: number[]; rects: NormRect[] };
// A finding, or what is left of it between two cuts, and all that it takes up in that time.
type Part = { way: Way; range: TimeRange; rect: NormRect };
type Joined = { findings: string[]; proposal: MaskProposal };

// As much of a mask must hide something.
const LEAST_FILLED = 0.33;
// When nothing is to be hidden for as long as that, a mask ends. A reading that comes late leaves shorter gaps.
const LONGEST_GAP = 500_000_000;
const SHORTEST = 200_000_000;
// How finely it is looked at what a mask hides.
const MOMENTS = 16;
const CELLS = 40;
const MOST_CUTS = 32;

const lengthOf = ({ start_ns: start, end_ns: end }: TimeRange) => end - start;
const areaOf = ({ w, h }: NormRect) => w * h;

function united(one: NormRect, other: NormRect): NormRect {
    const x = Math.min(one.x, other.x);
    const y = Math.min(one.y, other.y);
    return {
        x,
        y,
        w: Math.max(one.x + one.w, other.x + other.w) - x,
        h: Math.max(one.y + one.h, other.y + other.h) - y,
    };
}

function wayOf(proposal: MaskProposal): Way {
    const { x, y, w, h } = proposal;
    return {
        proposal,
        times: x.map(({ at_ns }) => at_ns),
        rects: x.map(({ value }, index) => ({
            x: value,
            y: y[index].value,
            w: w[index].value,
            h: h[index].value,
        })),
    };
}

function placeAt({ times, rects }: Way, at: number): NormRect {
    let next = 0;
    for (let end = times.length; next < end; ) {
        const middle = (next + end) >> 1;
        if (times[middle] > at) end = middle;
        else next = middle + 1;
    }
    if (next === 0 || next === times.length) return rects[Math.max(next - 1, 0)];
    const share = (at - times[next - 1]) / (times[next] - times[next - 1]);
    const between = (side: Side) =>
        rects[next - 1][side] + (rects[next][side] - rects[next - 1][side]) * share;
    return { x: between("x"), y: between("y"), w: between("w"), h: between("h") };
}

function partOf(way: Way, range: TimeRange): Part {
    const { start_ns: start, end_ns: end } = range;
    const between = way.rects.filter((_, index) => start < way.times[index] && way.times[index] < end);
    return { way, range, rect: between.reduce(united, united(placeAt(way, start), placeAt(way, end))) };
}

const timeOf = (parts: Part[]): TimeRange => ({
    start_ns: Math.min(...parts.map(({ range }) => range.start_ns)),
    end_ns: Math.max(...parts.map(({ range }) => range.end_ns)),
});
const placeOf = (parts: Part[]) => parts.map(({ rect }) => rect).reduce(united);
const sizeOf = (parts: Part[]) => (parts.length === 0 ? 0 : areaOf(placeOf(parts)) * lengthOf(timeOf(parts)));

// How much of a mask over all of them would hide something. It may move with one of them.
function filled(parts: Part[], whole: NormRect, moves?: Way) {
    const time = timeOf(parts);
    const from = moves && placeAt(moves, time.start_ns);
    let hidden = 0;
    for (let moment = 0; moment < MOMENTS; moment++) {
        const at = time.start_ns + ((moment + 0.5) / MOMENTS) * lengthOf(time);
        const to = moves && placeAt(moves, at);
        const left = whole.x + (to && from ? to.x - from.x : 0);
        const top = whole.y + (to && from ? to.y - from.y : 0);
        const cells = new Uint8Array(CELLS * CELLS);
        for (const { way, range } of parts) {
            if (at < range.start_ns || range.end_ns < at) continue;
            const { x, y, w, h } = placeAt(way, at);
            const cell = (place: number, length: number) =>
                Math.min(Math.max(Math.round((place / length) * CELLS), 0), CELLS);
            const [start, end] = [cell(x - left, whole.w), cell(x + w - left, whole.w)];
            const [upper, lower] = [cell(y - top, whole.h), cell(y + h - top, whole.h)];
            for (let row = upper; row < lower; row++) cells.fill(1, row * CELLS + start, row * CELLS + end);
        }
        hidden += cells.reduce((sum, value) => sum + value, 0);
    }
    return hidden / (MOMENTS * CELLS * CELLS);
}

// Where all of them are when the mask begins, if from then on they go the same way.
function movingPlace(parts: Part[]): NormRect | null {
    const [{ way: first }] = parts;
    const { start_ns: start, end_ns: end } = timeOf(parts);
    const from = placeAt(first, start);
    const moments = Array.from({ length: MOMENTS + 1 }, (_, at) => start + (at / MOMENTS) * (end - start));
    let whole: NormRect | null = null;
    for (const { way, range } of parts)
        for (const at of [range.start_ns, ...moments, range.end_ns]) {
            if (at < range.start_ns || range.end_ns < at) continue;
            const [to, place] = [placeAt(first, at), placeAt(way, at)];
            const moved = { ...place, x: place.x - to.x + from.x, y: place.y - to.y + from.y };
            whole = whole ? united(whole, moved) : moved;
        }
    return whole;
}

const findingsOf = (parts: Part[]) => [...new Set(parts.map(({ way }) => way.proposal.finding_id))];

function stillMask(parts: Part[], rect: NormRect): Joined {
    const range = timeOf(parts);
    const keys = (side: Side): Keyframe[] => [{ at_ns: range.start_ns, value: rect[side], easing: "HOLD" }];
    return {
        findings: findingsOf(parts),
        proposal: {
            ...parts[0].way.proposal,
            range,
            x: keys("x"),
            y: keys("y"),
            w: keys("w"),
            h: keys("h"),
        },
    };
}

// It goes with the first of them.
function movingMask(parts: Part[], whole: NormRect): Joined {
    const [{ way }] = parts;
    const range = timeOf(parts);
    const { start_ns: start, end_ns: end } = range;
    const from = placeAt(way, start);
    const times = [start, ...way.times.filter((at) => start < at && at < end), end];
    const keys = (side: Side): Keyframe[] =>
        times.map((at) => ({
            at_ns: at,
            value: whole[side] + (side === "x" || side === "y" ? placeAt(way, at)[side] - from[side] : 0),
            easing: "LINEAR",
        }));
    return {
        findings: findingsOf(parts),
        proposal: { ...way.proposal, range, x: keys("x"), y: keys("y"), w: keys("w"), h: keys("h") },
    };
}

function cutAt(parts: Part[], at: number): [Part[], Part[]] {
    const before = parts.filter(({ range }) => range.start_ns < at);
    const after = parts.filter(({ range }) => at < range.end_ns);
    return [
        before.map((part) =>
            part.range.end_ns <= at ? part : partOf(part.way, { ...part.range, end_ns: at }),
        ),
        after.map((part) =>
            part.range.start_ns >= at ? part : partOf(part.way, { ...part.range, start_ns: at }),
        ),
    ];
}

function gapIn(parts: Part[]) {
    let end = Number.POSITIVE_INFINITY;
    for (const { range } of parts.toSorted((one, other) => one.range.start_ns - other.range.start_ns)) {
        if (range.start_ns > end + LONGEST_GAP) return range.start_ns;
        end = end === Number.POSITIVE_INFINITY ? range.end_ns : Math.max(end, range.end_ns);
    }
    return null;
}

// The two groups that need the smallest masks: beside each other, one below the other, or one after the other.
function divided(parts: Part[]): [Part[], Part[]] {
    const some = <Value>(values: Value[]) =>
        values.filter((_, index) => index % Math.ceil(values.length / MOST_CUTS) === 0);
    const cuts: [Part[], Part[]][] = [];
    for (const [start, length] of [
        ["x", "w"],
        ["y", "h"],
    ] as const) {
        const middle = ({ rect }: Part) => rect[start] + rect[length] / 2;
        const inOrder = parts.toSorted((one, other) => middle(one) - middle(other));
        for (const at of some(inOrder.slice(1).map((_, index) => index + 1)))
            cuts.push([inOrder.slice(0, at), inOrder.slice(at)]);
    }
    const { start_ns: start, end_ns: end } = timeOf(parts);
    const times = parts
        .flatMap(({ range }) => [range.start_ns, range.end_ns])
        .filter((at) => start + SHORTEST < at && at < end - SHORTEST)
        .toSorted((one, other) => one - other);
    for (const at of some([...new Set(times)])) cuts.push(cutAt(parts, at));
    const costs = cuts.map(([one, other]) => sizeOf(one) + sizeOf(other));
    return cuts[costs.indexOf(Math.min(...costs))];
}

// A moving mask has the place at which it begins.
type Group = { parts: Part[]; moving: NormRect | null };

function groupsOf(parts: Part[]): Group[] {
    const gap = gapIn(parts);
    if (gap !== null) return cutAt(parts, gap).flatMap(groupsOf);
    if (filled(parts, placeOf(parts)) >= LEAST_FILLED) return [{ parts, moving: null }];
    const moving = movingPlace(parts);
    if (moving && (parts.length === 1 || filled(parts, moving, parts[0].way) >= LEAST_FILLED))
        return [{ parts, moving }];
    return divided(parts).flatMap(groupsOf);
}

// Cuts go through whole lists, and part what stands together in one corner of them.
function rejoined(groups: Group[]): Group[] {
    const joined: Group[] = [];
    for (let group of groups.toSorted(
        (one, other) => timeOf(one.parts).start_ns - timeOf(other.parts).start_ns,
    )) {
        for (let index = 0; index < joined.length; index++) {
            const parts = [...joined[index].parts, ...group.parts];
            const least = LEAST_FILLED * sizeOf(parts);
            if (sizeOf(joined[index].parts) + sizeOf(group.parts) < least || gapIn(parts) !== null) continue;
            if (filled(parts, placeOf(parts)) < LEAST_FILLED) continue;
            group = { parts, moving: null };
            joined.splice(index, 1);
            index = -1;
        }
        joined.push(group);
    }
    return joined;
}

// One proposal for all that stands together or moves alike.
export function joinedProposals(proposals: MaskProposal[]): Joined[] {
    const tracks = new Set(proposals.map(({ track_id: track }) => track));
    return [...tracks].flatMap((track) => {
        const ways = proposals.filter(({ track_id }) => track_id === track).map(wayOf);
        const groups = rejoined(groupsOf(ways.map((way) => partOf(way, way.proposal.range))));
        return groups.map(({ parts, moving }) =>
            moving ? movingMask(parts, moving) : stillMask(parts, placeOf(parts)),
        );
    });
}
