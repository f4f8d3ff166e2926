type Plain = Record<string, unknown>;
type Named = { id: string };

function isPlain(value: unknown): value is Plain {
    return typeof value === "object" && value !== null && !Array.isArray(value);
}

function isNamedList(value: unknown): value is Named[] {
    return Array.isArray(value) && value.every((item) => isPlain(item) && typeof item.id === "string");
}

export function isSame(one: unknown, other: unknown): boolean {
    if (Object.is(one, other)) return true;
    if (Array.isArray(one) && Array.isArray(other))
        return one.length === other.length && one.every((item, index) => isSame(item, other[index]));
    if (!isPlain(one) || !isPlain(other)) return false;
    const keys = Object.keys(one);
    return (
        keys.length === Object.keys(other).length &&
        keys.every((key) => key in other && isSame(one[key], other[key]))
    );
}

// For a field whose text was handed over: it is emptied, unless somebody has typed on meanwhile.
//
//     setNote(insteadOf(note, ""));
export const insteadOf =
    <Value>(sent: Value, next: Value) =>
    (now: Value) =>
        isSame(now, sent) ? next : now;

const byId = (items: Named[]) => new Map(items.map((item) => [item.id, item]));
const ids = (items: Named[]) => items.map(({ id }) => id);

type Lost = (text: string) => void;

function mergeLists(before: Named[], mine: Named[], theirs: Named[], onLost?: Lost) {
    const old = byId(before);
    const other = byId(theirs);
    const merged: Named[] = [];
    for (const item of mine) {
        const match = other.get(item.id);
        // What one has deleted goes, unless the other has worked on it.
        if (match) merged.push(merge(old.get(item.id), item, match, onLost));
        else if (!isSame(old.get(item.id), item)) merged.push(item);
    }
    const own = new Set(ids(mine));
    theirs.forEach((item, index) => {
        if (own.has(item.id) || (old.has(item.id) && isSame(old.get(item.id), item))) return;
        const place = merged.findIndex(({ id }) => id === theirs[index - 1]?.id);
        merged.splice(place + 1, 0, item);
    });
    // An order that only the others have changed is theirs.
    if (!isSame(ids(before), ids(mine)) || isSame(ids(before), ids(theirs))) return merged;
    const order = new Map(theirs.map(({ id }, index) => [id, index]));
    return merged.sort(
        (one, another) => (order.get(one.id) ?? Infinity) - (order.get(another.id) ?? Infinity),
    );
}

// What two have made of the same record, put together: whatever only one of them has changed is kept. Where both have
// changed the same, mine counts, and the last function is told of a text that is left out. Items of a list are told
// apart by their ids. The backend does so too (src/domain/merge.h, whose merge_cases.json holds both to it).
export function merge<Value>(before: Value | undefined, mine: Value, theirs: Value, onLost?: Lost): Value {
    if (isSame(before, theirs) || isSame(mine, theirs)) return mine;
    if (isSame(before, mine)) return theirs;
    if (isNamedList(mine) && isNamedList(theirs) && isNamedList(before ?? []))
        return mergeLists((before ?? []) as Named[], mine, theirs, onLost) as Value;
    if (!isPlain(mine) || !isPlain(theirs)) {
        if (typeof theirs === "string") onLost?.(theirs);
        return mine;
    }
    const old: Plain = isPlain(before) ? before : {};
    const keys = new Set([...Object.keys(theirs), ...Object.keys(mine)]);
    return Object.fromEntries(
        [...keys].map((key) => [key, merge(old[key], mine[key], theirs[key], onLost)]),
    ) as Value;
}

type Change = { start: number; end: number; lines: string[] };

// All between the lines that are the same at both ends.
function changeOf(before: string[], now: string[]): Change {
    const most = Math.min(before.length, now.length);
    let start = 0;
    while (start < most && before[start] === now[start]) start++;
    let same = 0;
    while (same < most - start && before.at(-1 - same) === now.at(-1 - same)) same++;
    return { start, end: before.length - same, lines: now.slice(start, now.length - same) };
}

// What two have written in one text, put together. Of lines that both have changed both stay, theirs before mine.
export function mergeLines(before: string, mine: string, theirs: string) {
    if (mine === theirs) return mine;
    const old = before.split("\n");
    const own = changeOf(old, mine.split("\n"));
    const other = changeOf(old, theirs.split("\n"));
    const join = (first: Change, second: Change) =>
        [
            ...old.slice(0, first.start),
            ...first.lines,
            ...old.slice(first.end, second.start),
            ...second.lines,
            ...old.slice(second.end),
        ].join("\n");
    if (other.end <= own.start) return join(other, own);
    if (own.end <= other.start) return join(own, other);
    const start = Math.min(own.start, other.start);
    const end = Math.max(own.end, other.end);
    const linesOf = (change: Change) => [
        ...old.slice(start, change.start),
        ...change.lines,
        ...old.slice(change.end, end),
    ];
    return join({ start, end, lines: linesOf(other) }, { start: end, end, lines: linesOf(own) });
}
