import type { Ref } from "react";
import type { Scene, Script, ScriptBlock, ScriptBlockKind } from "../../../api/contracts";

// A stretch of a block's text, counted as JavaScript does. Without its ends, the whole block, or a scene's title.
export type SheetPlace = { id: string; start?: number; end?: number };

// What the caret stands in. In a scene's title there is no block.
export type SheetSelection = {
    scene: Pick<Scene, "id" | "title" | "notes">;
    block: ScriptBlock | null;
    isBold: boolean;
    isItalic: boolean;
    canUndo: boolean;
    canRedo: boolean;
};

export type SheetProps = {
    // Read once. To show another script, give the sheet another key; what others have changed since, take() brings.
    script: Script;
    isReadOnly?: boolean;
    // How many open comments each block has, by its id.
    comments?: Record<string, number>;
    // Something has changed that is stored, formatting included. The function puts it into a script and can be called
    // later, even when the sheet has gone: it gives what was there at this moment.
    onChange: (write: (script: Script) => Script) => void;
    // After each change too, since the block may be another now.
    onSelect: (selection: SheetSelection) => void;
    // A click on "2 fuentes · 1 comentario" under a block, which is selected then.
    onOpenMark?: (mark: "sources" | "comments", blockId: string) => void;
    ref?: Ref<SheetHandle>;
};

// What names a block or scene that has gone does nothing. Each call is a step for undo.
export type SheetHandle = {
    // The script with all that stands in the sheet now.
    write: (script: Script) => Script;
    // Brings what was changed elsewhere between the two, of which the first says what stands in the sheet. Whoever writes
    // in another line notices nothing.
    take: (before: Script, now: Script) => void;
    // Kind, sources, claims, pause, pronunciation or text.
    changeBlock: (id: string, change: Partial<Omit<ScriptBlock, "id">>) => void;
    changeScene: (id: string, change: Partial<Pick<Scene, "title" | "notes">>) => void;
    // After the given block, or at the end. Gives the new block's id.
    insertBlock: (
        after: string | null,
        block: { kind: ScriptBlockKind } & Partial<Omit<ScriptBlock, "id">>,
    ) => string;
    // Before all others, under the first title.
    insertFirst: (block: { kind: ScriptBlockKind; text: string }) => void;
    insertScene: (after: string | null, title: string) => void;
    removeBlock: (id: string) => void;
    // Of the selected text.
    format: (format: "bold" | "italic") => void;
    undo: () => void;
    redo: () => void;
    focus: () => void;
    // Selects the place, brings it into view and lets the user write there.
    select: (place: SheetPlace) => void;
    // Where the caret is, for a later select().
    place: () => SheetPlace | null;
};
