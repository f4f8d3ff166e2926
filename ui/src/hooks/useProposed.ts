import { useEffect, useState } from "react";
import { keptValue, useKept, useKeptName } from "./useKept";

// What tells whether something of it is still to be decided on, by the name under which it is kept.
const proposed = new Map<string, (value: unknown) => boolean>();

// State like that of useKept, for what an AI has proposed and the user has paid for. The program asks before it ends
// with it.
export function useProposed<Value>(name: string, nothing: Value, isWaiting: (value: Value) => boolean) {
    const key = useKeptName(name);
    const [read] = useState(() => isWaiting);
    useEffect(() => {
        proposed.set(key, (value) => read(value as Value));
    }, [key, read]);
    return useKept(name, nothing);
}

export function hasUndecided() {
    return [...proposed].some(([name, isWaiting]) => {
        const value = keptValue(name);
        return value !== undefined && isWaiting(value);
    });
}
