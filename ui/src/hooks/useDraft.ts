import { useEffect, useState } from "react";
import { keptValue, useKept, useKeptName } from "./useKept";

// What tells the user what he has written, by the name under which it is kept.
const drafts = new Map<string, (value: unknown) => string>();

// State like that of useKept, for what the user writes and hands over with a button later, such as a comment. The
// program asks before it closes over it.
export function useDraft<Value>(
    name: string,
    empty: Value,
    textOf: (value: Value) => string | undefined = String,
) {
    const key = useKeptName(name);
    const [read] = useState(() => textOf);
    useEffect(() => {
        drafts.set(key, (value) => (read(value as Value) ?? "").trim());
    }, [key, read]);
    return useKept(name, empty);
}

const LONGEST_QUOTE = 60;

function question() {
    const written = [...drafts].map(([name, textOf]) => textOf(keptValue(name) ?? "")).filter(Boolean);
    if (written.length === 0) return null;
    const letters = [...written[0]];
    const quote = letters.slice(0, LONGEST_QUOTE).join("") + (letters.length > LONGEST_QUOTE ? "…" : "");
    return written.length > 1
        ? `Has escrito «${quote}» y otros textos que no están guardados. ¿Cerrar y perderlos?`
        : `Has escrito «${quote}» y no está guardado. ¿Cerrar y perderlo?`;
}

export function guardDrafts() {
    window.addEventListener("vellamor://leaving", (event) => {
        const asked = question();
        if (asked) (event as CustomEvent<string[]>).detail.push(asked);
    });
    window.addEventListener("beforeunload", (event) => {
        if (question()) event.preventDefault();
    });
}
