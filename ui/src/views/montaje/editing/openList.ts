import { useEffect, useMemo, useRef } from "react";
import type { EditDecisionList, Word } from "../../../api/contracts";
import { type RpcError, rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { documentOf, type Source } from "../../../hooks/openDocument";
import { useDocument } from "../../../hooks/useDocument";
import { useMethod } from "../../../hooks/useMethod";
import type { SaveState } from "../../../kit/SaveMark";
import { hasMaterial } from "../list/arrange";
import { withReturned } from "../list/returned";
import { markUnseenMasks } from "../list/review";
import { openCursor } from "./cursor";

// What is ten seconds old is stored, also if the program is killed.
const PACE = { pause: 1_500, longest: 9_500 };

// The list of a piece while it is edited. Whoever changes it does so here.
export type OpenList = {
    list: EditDecisionList;
    // One step that can be undone, under a name such as "Dividir". Quick changes of one field are one step. The
    // change is a pure function, and gives back the same list where there is nothing to do. The answer is the list as
    // it is then: the old one if the change was refused.
    edit: (
        label: string,
        change: (list: EditDecisionList) => EditDecisionList,
        field?: string,
    ) => EditDecisionList;
    // Saves at once what isn't saved yet. Fails if anything stays so.
    save: () => Promise<void>;
    // Null while there is nothing to undo or redo.
    undo: (() => void) | null;
    redo: (() => void) | null;
    undoLabel: string | null;
    redoLabel: string | null;
    // The step that undo would take back, by a number of its own.
    lastStep: number | null;
    // The field of the step that undo would take back, and whether that of another was taken back.
    lastField: string | null;
    isUndone: (field: string) => boolean;
    // For methods that change the stored list and answer with it: saves first, and takes the answer as one step. Gives
    // the number of that step, if there is one. Fails as they do.
    replace: (label: string, call: () => Promise<EditDecisionList>) => Promise<number | null>;
    // For methods that are given the list as it is on the screen and answer with a changed one, which they don't store.
    // The answer is one step; there may be none. Fails as they do.
    rework: (
        call: (list: EditDecisionList) => Promise<{ label: string; value: EditDecisionList } | null>,
        field?: string,
    ) => Promise<void>;
    // Such a method is running. Until it ends, edits have no effect.
    busy: boolean;
    // For SaveMark.
    progress: { state: SaveState; error: RpcError | null };
};

// Without any picture or sound a piece can't be stored.
function withMaterial(before: EditDecisionList, after: EditDecisionList) {
    if (hasMaterial(after) || !hasMaterial(before)) return after;
    notify.warn(
        "Es el último material de la pieza",
        "Una pieza necesita al menos una imagen o un sonido activos.",
    );
    return before;
}

// What is known to have been said, for speech that comes back.
const sourceOf = (id: string, said: () => Word[] = () => []): Source<EditDecisionList> => ({
    load: () => rpc("media.edl_get", { edl_id: id }),
    save: (edl, summary) => rpc("media.edl_save", { edl, summary }),
    isStored: (reply): reply is EditDecisionList => reply !== null,
    stamps: ["revision", "updated_at"],
    review: (before, after) => withReturned(before, markUnseenMasks(before, after), said()),
});

// For a method that changes a stored list, whether anybody has it open or not. There it is one step, as with replace.
export async function changeStored(id: string, label: string, call: () => Promise<EditDecisionList>) {
    const document = documentOf(`edl ${id}`, sourceOf(id));
    if (document.value === undefined || document.isLocked) await call();
    else await document.replace(label, call);
}

// Opens the list. The view does so once, and hands it on:
//
//     <Loaded from={useOpenList(id)} label="Abriendo la pieza…">{(open) => <Editor open={open} … />}</Loaded>
export function useOpenList(id: string) {
    const said = useRef<Word[]>([]);
    const document = useDocument<EditDecisionList>(
        "edl",
        id,
        sourceOf(id, () => said.current),
        PACE,
    );
    const session = document.data?.session_id;
    const { data: transcript } = useMethod("analysis.transcript", session ? { session_id: session } : null, {
        changes: ["transcript"],
    });
    useEffect(() => {
        said.current = transcript?.segments.flatMap(({ words }) => words) ?? [];
    }, [transcript]);
    useEffect(() => openCursor(id), [id]);
    return useMemo(() => {
        const { data: list, error, refetch } = document;
        const open: OpenList | undefined = list && {
            list,
            // Steps without a field are never put together.
            edit: (label, change, field = crypto.randomUUID()) =>
                document.change(label, (edl) => withMaterial(edl, change(edl)), field) ?? list,
            save: document.flush,
            undo: document.undo,
            redo: document.redo,
            undoLabel: document.undoLabel,
            redoLabel: document.redoLabel,
            lastStep: document.lastStep,
            lastField: document.lastPlace,
            isUndone: document.isUndone,
            replace: document.replace,
            rework: document.rework,
            busy: document.isLocked,
            progress: document.save,
        };
        return { data: open, error, refetch };
    }, [document]);
}
