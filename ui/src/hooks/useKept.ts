import { useCallback, useState } from "react";
import { useLocation } from "react-router";

const kept = new Map<string, unknown>();

// State that a view finds again when the user comes back to it: what was selected, which panels were open. It ends
// with the program.
export function useKept<Value>(name: string, initial: Value) {
    const { pathname } = useLocation();
    // Of the view that it began in, which may be left before its work ends.
    const [key] = useState(() => `${pathname.split("/")[1]} ${name}`);
    const [first] = useState(() => (kept.has(key) ? (kept.get(key) as Value) : initial));
    const [value, setValue] = useState(() => first);
    const change = useCallback(
        (next: Value | ((value: Value) => Value)) => {
            const last = kept.has(key) ? (kept.get(key) as Value) : first;
            const changed = typeof next === "function" ? (next as (value: Value) => Value)(last) : next;
            kept.set(key, changed);
            setValue(() => changed);
        },
        [key, first],
    );
    return [value, change] as const;
}
