import type { Easing, EdlItemKind, Keyframe } from "../../../api/contracts";
import { valueAt } from "../list/keys";

export type Keyed = Extract<EdlItemKind, { type: "MASK" | "REGION_HIGHLIGHT" | "ZOOM" }>;

// All key lists of an item change alike: a key is a moment, whatever it holds.
function mapLists<Kind extends Keyed>(kind: Kind, change: (keys: Keyframe[]) => Keyframe[]): Kind {
    const lists = Object.entries(kind).filter((entry): entry is [string, Keyframe[]] =>
        Array.isArray(entry[1]),
    );
    return { ...kind, ...Object.fromEntries(lists.map(([name, keys]) => [name, change(keys)])) };
}

function listsOf(kind: Keyed) {
    return Object.values(kind).filter((value): value is Keyframe[] => Array.isArray(value));
}

export type KeyMoment = { at: number; easing: Easing };

// With the way that each goes on to the next.
export function momentsOf(kind: Keyed): KeyMoment[] {
    const moments = new Map<number, Easing>();
    for (const { at_ns, easing } of listsOf(kind).flat()) if (!moments.has(at_ns)) moments.set(at_ns, easing);
    return [...moments].map(([at, easing]) => ({ at, easing })).sort((one, other) => one.at - other.at);
}

export function withKey<Kind extends Keyed>(kind: Kind, at: number): Kind {
    return mapLists(kind, (keys) =>
        keys.length === 0 || keys.some(({ at_ns }) => at_ns === at)
            ? keys
            : [...keys, { at_ns: at, value: valueAt(keys, at, 0), easing: "LINEAR" as const }].sort(
                  (one, other) => one.at_ns - other.at_ns,
              ),
    );
}

// One key always stays: without any, nothing has a place.
export function withoutKey<Kind extends Keyed>(kind: Kind, at: number): Kind {
    return mapLists(kind, (keys) => {
        const rest = keys.filter(({ at_ns }) => at_ns !== at);
        return rest.length > 0 ? rest : keys;
    });
}

export function withEasing<Kind extends Keyed>(kind: Kind, at: number, easing: Easing): Kind {
    return mapLists(kind, (keys) => keys.map((key) => (key.at_ns === at ? { ...key, easing } : key)));
}
