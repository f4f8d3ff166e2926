import { useEffect, useRef, useState } from "react";
import { createStore } from "zustand/vanilla";
import type { Script, ScriptComment } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { isSame } from "../../hooks/merge";
import { notify } from "../../hooks/notify";
import { useDocument } from "../../hooks/useDocument";
import { useMethod } from "../../hooks/useMethod";
import type { SheetHandle, SheetPlace, SheetSelection } from "./sheet/types";

const noComments: ScriptComment[] = [];

// Where the user was writing in each script.
const places = new Map<string, SheetPlace>();

// For a script that is about to be opened.
export function beginAt(script: string, block: string) {
    places.set(script, { id: block, start: 0, end: 0 });
}

function firstPlace({ scenes }: Script): SheetPlace | undefined {
    const block = scenes.flatMap(({ blocks }) => blocks)[0];
    return block && { id: block.id, start: 0, end: 0 };
}

// The stored script together with the sheet, which holds its text while it is open.
export function useOpenScript(id: string) {
    const sheet = useRef<SheetHandle>(null);
    const [selection] = useState(() => createStore<SheetSelection | null>(() => null));
    // A text that was changed elsewhere, or restored, gets a new sheet.
    const [edition, setEdition] = useState(0);

    const document = useDocument("script", id, {
        load: () => rpc("store.script", { id }),
        save: (script) => rpc("editorial.script_save", { script }),
        isStored: (reply): reply is Script => reply !== null,
        async onLost() {
            await rpc("editorial.script_snapshot", { id, summary: "Lo escrito en otra ventana" });
            notify.warn(
                "Otra ventana ha cambiado el mismo párrafo",
                "Se queda lo que has escrito aquí. Lo otro está en las versiones del guion.",
            );
        },
        onTaken(before, now) {
            if (!isSame(before.scenes, now.scenes)) setEdition((last) => last + 1);
        },
    });

    // Waited for, since their marks move the text.
    const comments = useMethod("editorial.comments", { id }, { changes: ["script_comment"] });
    const isReady = document.data !== undefined && !comments.isPending;

    // Whoever opens a script writes on where he was, and so does he whose text was changed meanwhile.
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each new sheet
    useEffect(() => {
        const handle = sheet.current;
        if (!handle || !document.data) return;
        // What was selected in the last one may have changed, or gone.
        selection.setState(null, true);
        const elsewhere = edition > 0 ? "body *" : "input, textarea, select, dialog *";
        const place = places.get(id) ?? firstPlace(document.data);
        if (place && !window.document.activeElement?.matches(elsewhere)) handle.select(place);
        return () => {
            const last = handle.place();
            if (last) places.set(id, last);
        };
    }, [id, edition, isReady]);

    return { document, comments: comments.data ?? noComments, isReady, sheet, selection, edition };
}

export type OpenScriptState = ReturnType<typeof useOpenScript>;
