import { useMemo } from "react";
import type { Script } from "../../api/contracts";
import { useDesk } from "./desk";

// What a script says, and with which sources.
const contentOf = ({ scenes }: Script) =>
    JSON.stringify(
        scenes
            .flatMap(({ blocks }) => blocks)
            .filter(({ kind }) => kind !== "NOTE")
            .map(({ text, source_ids: sources }) => [text, sources]),
    );

// What was made of the script, with what it said then.
export type Made<Value> = { value: Value; from: string };

// By this it is known whether something was made of what the script says now: a corrected dose must not come back.
export function useSaid() {
    const { script, sheet } = useDesk();
    return {
        // As it was saved last.
        said: useMemo(() => contentOf(script), [script]),
        // With every letter.
        newest: () => contentOf(sheet.current?.write(script) ?? script),
    };
}
