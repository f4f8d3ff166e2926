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
