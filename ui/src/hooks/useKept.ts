import { useCallback, useState } from "react";
import { useLocation } from "react-router";

const kept = new Map<string, unknown>();

// State that a view finds again when the user comes back to it: what was selected, which panels were open. It ends
// with the program.
export function useKept<Value>(name: string, initial: Value) {
    const key = `${useLocation().pathname.split("/")[1]} ${name}`;
    const [value, setValue] = useState(() => (kept.has(key) ? (kept.get(key) as Value) : initial));
    const change = useCallback(
        (next: Value | ((value: Value) => Value)) =>
            setValue((last) => {
                const changed = typeof next === "function" ? (next as (value: Value) => Value)(last) : next;
                kept.set(key, changed);
                return changed;
            }),
        [key],
    );
    return [value, change] as const;
}
