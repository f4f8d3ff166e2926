import { useCallback, useState } from "react";
import { useLocation } from "react-router";
import { create } from "zustand";

const useAllKept = create<Record<string, unknown>>(() => ({}));

// By which it is found among all that is kept: that of the view that it began in, which may be left before its work
// ends.
export function useKeptName(name: string) {
    const { pathname } = useLocation();
    const [view] = useState(() => pathname.split("/")[1]);
    return `${view} ${name}`;
}

export const keptValue = (name: string) => useAllKept.getState()[name];

// State that a view finds again when the user comes back to it: what was selected, which panels were open, an answer
// that came while the user was elsewhere. It ends with the program.
export function useKept<Value>(name: string, initial: Value) {
    const [first] = useState(() => initial);
    const key = useKeptName(name);
    const value = useAllKept((kept) => (key in kept ? (kept[key] as Value) : first));
    const change = useCallback(
        (next: Value | ((value: Value) => Value)) =>
            useAllKept.setState((kept) => {
                const last = key in kept ? (kept[key] as Value) : first;
                return { [key]: typeof next === "function" ? (next as (value: Value) => Value)(last) : next };
            }),
        [key, first],
    );
    return [value, change] as const;
}
