import { useEffect, useMemo, useRef } from "react";

// biome-ignore lint/suspicious/noExplicitAny: whatever they take, they are only passed on
type Functions = Record<string, (...args: any[]) => unknown>;

// Functions that do what they do now, in an object that never changes.
export function useStable<All extends Functions>(functions: All): All {
    const latest = useRef(functions);
    useEffect(() => {
        latest.current = functions;
    });
    return useMemo(
        () =>
            Object.fromEntries(
                Object.keys(latest.current).map((name) => [
                    name,
                    (...args: unknown[]) => latest.current[name](...args),
                ]),
            ) as All,
        [],
    );
}
