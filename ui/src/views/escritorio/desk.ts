import { createContext, type RefObject, useContext, useRef } from "react";
import { type StoreApi, useStore } from "zustand";
import type { Script, ScriptComment } from "../../api/contracts";
import type { RpcError } from "../../api/rpc";
import { isSame } from "../../hooks/merge";
import type { SheetHandle, SheetSelection } from "./sheet/types";
import type { Rewriting } from "./useRewriting";

export type TabName =
    "bloque" | "analisis" | "ganchos" | "preguntas" | "salidas" | "versiones" | "comentarios";

// The open script, for all that stands around its sheet.
export type Desk = {
    // Its text is the one that was saved last; the sheet has the newest.
    script: Script;
    isReadOnly: boolean;
    sheet: RefObject<SheetHandle | null>;
    // Changes with every letter, so each place takes only what it shows.
    selection: StoreApi<SheetSelection | null>;
    comments: ScriptComment[];
    // Why they couldn't be read.
    commentsError: RpcError | null;
    change: (fields: Partial<Pick<Script, "title" | "audience" | "line_id" | "project_id">>) => void;
    // Before anything reads the stored script. Fails if what was typed can't be saved.
    flush: () => Promise<void>;
    // For a method that changes the stored script and answers with it.
    replace: (label: string, call: () => Promise<Script>) => Promise<unknown>;
    duplicate: (audience?: Script["audience"]) => Promise<unknown>;
    linkSource: () => void;
    rewriting: Rewriting;
};

export const DeskContext = createContext<Desk | null>(null);

export function useDesk() {
    const desk = useContext(DeskContext);
    if (!desk) throw new Error("There is no open script here.");
    return desk;
}

// Draws anew only when that part has changed, since typing changes the selection with every letter.
export function useSelection<Part>(part: (selection: SheetSelection | null) => Part) {
    const last = useRef<Part>(undefined);
    return useStore(useDesk().selection, (selection) => {
        const next = part(selection);
        if (!isSame(last.current, next)) last.current = next;
        return last.current as Part;
    });
}
