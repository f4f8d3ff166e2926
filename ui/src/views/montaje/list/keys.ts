import type { Keyframe, TimeRange } from "../../../api/contracts";

// Values that change over the time of a piece, as the backend works them out (src/domain/timeline, whose
// cases.json holds both to it).

const TOLERANCE = 1e-4;

function sorted(keys: Keyframe[]): Keyframe[] {
    return keys.toSorted((a, b) => a.at_ns - b.at_ns);
}

// On the way from one key to the next.
function between(from: Keyframe, to: Keyframe, time: number): number {
    if (from.easing === "HOLD") return from.value;
    const part = (time - from.at_ns) / (to.at_ns - from.at_ns);
    const weight = from.easing === "EASE_IN_OUT" ? part * part * (3 - 2 * part) : part;
    return from.value + (to.value - from.value) * weight;
}

// Before the first key and after the last their values hold. Of two keys at one time the later in the list
// counts from that time on.
export function valueAt(keys: Keyframe[], time: number, withoutKeys: number): number {
    const inOrder = sorted(keys);
    const next = inOrder.findIndex((key) => key.at_ns > time);
    if (next === -1) return inOrder.at(-1)?.value ?? withoutKeys;
    return next === 0 ? inOrder[0].value : between(inOrder[next - 1], inOrder[next], time);
}

export function largestValue(keys: Keyframe[]): number {
    return Math.max(0, ...keys.map((key) => key.value));
}

export function moveKeys(keys: Keyframe[], by: number): Keyframe[] {
    return keys.map((key) => ({ ...key, at_ns: key.at_ns + by }));
}

// Keys for a part of the way from one key to the next. Part of a soft curve is none that an easing draws, so
// short straight lines follow it.
function partOf(from: Keyframe, to: Keyframe, start: number, end: number): Keyframe[] {
    if (from.easing !== "EASE_IN_OUT" || (start === from.at_ns && end === to.at_ns))
        return [{ at_ns: start, value: between(from, to, start), easing: from.easing }];
    const share = (end - start) / (to.at_ns - from.at_ns);
    const lines = Math.ceil(share * Math.sqrt((0.75 * Math.abs(to.value - from.value)) / TOLERANCE));
    const count = Math.max(1, Math.min(lines, 1000, end - start));
    return Array.from({ length: count }, (_, line) => {
        const at = start + Math.floor(((end - start) * line) / count);
        return { at_ns: at, value: between(from, to, at), easing: "LINEAR" };
    });
}

// The same values up to a time, with a last key there.
function until(keys: Keyframe[], end: number): Keyframe[] {
    const part: Keyframe[] = [];
    let last = keys[0].value;
    for (const [index, key] of keys.entries()) {
        if (key.at_ns >= end) break;
        const next = keys.at(index + 1);
        const partEnd = next ? Math.min(end, next.at_ns) : key.at_ns;
        if (next && partEnd > key.at_ns) {
            part.push(...partOf(key, next, key.at_ns, partEnd));
            last = between(key, next, partEnd);
        } else {
            part.push(key);
            last = key.value;
        }
    }
    return [...part, { at_ns: end, value: last, easing: "HOLD" }];
}

// The same values from a time on, with a first key there.
function from(keys: Keyframe[], start: number): Keyframe[] {
    const found = keys.findIndex((key) => key.at_ns > start);
    const next = found === -1 ? keys.length : found;
    const first: Keyframe[] =
        next > 0 && next < keys.length
            ? partOf(keys[next - 1], keys[next], start, keys[next].at_ns)
            : [{ at_ns: start, value: keys[Math.max(next - 1, 0)].value, easing: "HOLD" }];
    return [...first, ...keys.slice(next)];
}

function isConstant(keys: Keyframe[]): boolean {
    return keys.every((key) => key.value === keys[0].value);
}

// The values of a stretch, with a key at each of its ends.
export function keysWithin(unordered: Keyframe[], { start_ns: start, end_ns: end }: TimeRange): Keyframe[] {
    const keys = sorted(unordered);
    if (keys.length === 0 || isConstant(keys))
        return keys.slice(0, 1).map((key) => ({ ...key, at_ns: start }));
    const part = until(from(keys, start), end);
    return largestValue(keys) > largestValue(part)
        ? [...part, { at_ns: end, value: largestValue(keys), easing: "HOLD" }, part[part.length - 1]]
        : part;
}

// Of stretches that follow each other.
export function joinKeys(parts: Keyframe[][]): Keyframe[] {
    const keys = parts.flat();
    return keys.length > 0 && isConstant(keys) ? [keys[0]] : keys;
}

// The values when the time between is taken out. At every moment that was there before they are what they
// were, to a tenth of a thousandth.
export function keysWithout(unordered: Keyframe[], removed: TimeRange): Keyframe[] {
    const keys = sorted(unordered);
    const length = removed.end_ns - removed.start_ns;
    if (isConstant(keys))
        return keys.map((key) => ({
            ...key,
            at_ns: key.at_ns >= removed.end_ns ? key.at_ns - length : Math.min(key.at_ns, removed.start_ns),
        }));
    const rest = until(keys, removed.start_ns);
    const after = moveKeys(from(keys, removed.end_ns), -length);
    // No moment shows a key between two others at one time. It stays for masks, which are as large as their
    // largest key.
    const largest = largestValue(keys);
    if (largest > largestValue([...rest, ...after]))
        rest.push({ at_ns: removed.start_ns, value: largest, easing: "HOLD" });
    else if (rest.at(-1)?.value === after[0].value) rest.pop();
    return [...rest, ...after];
}

// The same when some time is put in, in which the value holds.
export function keysWithGap(unordered: Keyframe[], at: number, length: number): Keyframe[] {
    const keys = sorted(unordered);
    if (isConstant(keys))
        return keys.map((key) => (key.at_ns >= at ? { ...key, at_ns: key.at_ns + length } : key));
    return [...until(keys, at), ...moveKeys(from(keys, at), length)];
}
