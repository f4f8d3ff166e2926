import { useEffect, useMemo, useSyncExternalStore } from "react";
import type { EntityKind } from "../api/contracts";
import { say } from "../kit/say";
import { documentOf, type Source } from "./openDocument";
import type { Pace } from "./saver";
import { useAppEvent } from "./useAppEvent";

// Whoever doesn't see what has come back hears what it was.
function told(
    done: string,
    next: string | null,
    step: (isWanted?: (place?: string) => boolean) => string | null,
) {
    if (next === null) return null;
    return (isWanted?: (place?: string) => boolean) => {
        const label = step(isWanted);
        if (label !== null) say(`${done}: ${label}`);
    };
}

// A stored record that the user edits:
//
//     const script = useDocument("script", id, {
//         load: () => rpc("store.script", { id }),
//         save: (script) => rpc("editorial.script_save", { script }),
//     });
//     script.change("Escribir", (script) => ({ ...script, title }), "title");
//
// It saves itself after a pause, keeps its steps for undo and redo, and takes in what changes elsewhere. A method that
// changes the stored record goes through replace(). Give it to Loaded while it has no value.
export function useDocument<Value>(kind: EntityKind, id: string, source: Source<Value>, pace?: Pace) {
    const document = documentOf(`${kind} ${id}`, source);
    const version = useSyncExternalStore(document.subscribe, () => document.version);

    useEffect(() => {
        document.source = source;
        document.pace = pace;
    });
    useEffect(() => {
        void document.refresh();
        return () => {
            // Whoever comes next begins with the value.
            document.settle();
            void document.flush().catch(() => {});
        };
    }, [document]);
    useAppEvent("ENTITY_CHANGED", (change) => {
        // A restored copy has taken the place of all of them.
        if (change.entity === kind && (change.id === id || change.id === "restore")) void document.refresh();
    });

    // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for all that is read here
    return useMemo(
        () => ({
            data: document.value,
            error: document.error,
            refetch: () => document.refresh(),
            change: document.change.bind(document),
            write: document.write.bind(document),
            undo: told("Deshecho", document.undoLabel, (isWanted) => document.undo(isWanted)),
            redo: told("Rehecho", document.redoLabel, (isWanted) => document.redo(isWanted)),
            undoLabel: document.undoLabel,
            redoLabel: document.redoLabel,
            lastStep: document.lastStep,
            lastPlace: document.lastPlace,
            isUndone: document.isUndone.bind(document),
            flush: () => document.flush(),
            replace: document.replace.bind(document),
            rework: document.rework.bind(document),
            isLocked: document.isLocked,
            save: document.saver.progress,
        }),
        [document, version],
    );
}
