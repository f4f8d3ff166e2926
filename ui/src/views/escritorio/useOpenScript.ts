import { useEffect, useRef, useState } from "react";
import { createStore } from "zustand/vanilla";
import type { Script } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import type { SheetHandle, SheetPlace, SheetSelection } from "../../features/sheet/types";
import { isSame } from "../../hooks/merge";
import { useDocument } from "../../hooks/useDocument";

// The stored script together with the sheet, which holds its text while it is open.
export function useOpenScript(id: string) {
    const sheet = useRef<SheetHandle>(null);
    const [selection] = useState(() => createStore<SheetSelection | null>(() => null));
    // A text that was changed elsewhere, or restored, gets a new sheet.
    const [edition, setEdition] = useState(0);
    const caret = useRef<SheetPlace>(null);

    const document = useDocument("script", id, {
        load: () => rpc("store.script", { id }),
        save: (script) => rpc("editorial.script_save", { script }),
        isStored: (reply): reply is Script => reply !== null,
        onTaken(before, now) {
            if (isSame(before.scenes, now.scenes)) return;
            const isWriting = window.document.activeElement?.matches("[contenteditable]");
            caret.current = (isWriting && sheet.current?.place()) || null;
            setEdition((last) => last + 1);
        },
    });

    // biome-ignore lint/correctness/useExhaustiveDependencies: each new sheet is told where the user was writing
    useEffect(() => {
        if (caret.current) sheet.current?.select(caret.current);
        caret.current = null;
    }, [edition]);

    return { document, sheet, selection, edition };
}

export type OpenScriptState = ReturnType<typeof useOpenScript>;
