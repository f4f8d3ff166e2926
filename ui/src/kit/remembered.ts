import { useSyncExternalStore } from "react";

type Sizes = Record<string, number>;

let sizes: Sizes = {};
let keep: (sizes: Sizes) => void = () => {};
const listeners = new Set<() => void>();

function tell() {
    for (const listener of listeners) listener();
}

// Whoever can store something says what was stored, and takes what changes.
export function rememberSizes(stored: Sizes, save: (sizes: Sizes) => void) {
    sizes = stored;
    keep = save;
    tell();
}

export function rememberSize(name: string, size: number) {
    sizes = { ...sizes, [name]: Math.round(size) };
    keep(sizes);
    tell();
}

export function onRemembered(listener: () => void) {
    listeners.add(listener);
    return () => {
        listeners.delete(listener);
    };
}

export const rememberedSize = (name: string, usual: number) => sizes[name] ?? usual;

// How large the user has made something, for the next starts too. Of what is on or off, 1 or 0.
export function useRememberedSize(name: string, usual: number) {
    const size = useSyncExternalStore(onRemembered, () => rememberedSize(name, usual));
    return [size, (next: number) => rememberSize(name, next)] as const;
}
