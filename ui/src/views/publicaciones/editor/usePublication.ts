import { type RefObject, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { Publication, PublicationUnit } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useAppEvent } from "../../../hooks/useAppEvent";
import { useDocument } from "../../../hooks/useDocument";
import type { Edited } from "../text/units";
import { type Draft, toDraft, toSaved } from "./draft";

export const textFieldOf = (id: string) => document.getElementById(`texto-${id}`) as Field | null;

type Field = HTMLTextAreaElement | HTMLInputElement;
type Place = { id: string; at?: number };

// Where two versions of a text differ last.
function changedPlace(before: PublicationUnit[], after: PublicationUnit[]): Place | null {
    for (const unit of after) {
        const last = before.find(({ id }) => id === unit.id);
        if (last?.text === unit.text) continue;
        let same = 0;
        const text = last?.text ?? "";
        while (
            same < Math.min(text.length, unit.text.length) &&
            text.at(-1 - same) === unit.text.at(-1 - same)
        )
            same++;
        return { id: unit.id, at: unit.text.length - same };
    }
    return null;
}

// Puts the caret where it belongs as soon as the text is there.
function useCaret() {
    const wanted = useRef<Place>(null);
    useLayoutEffect(() => {
        const place = wanted.current;
        const field = place && textFieldOf(place.id);
        if (!place || !field) return;
        wanted.current = null;
        field.focus();
        const at = place.at ?? field.value.length;
        field.setSelectionRange(at, at);
        field.scrollIntoView({ block: "nearest" });
    });
    return wanted as RefObject<Place | null>;
}

// A publication is a piece and a script, and either may be changed elsewhere.
export function usePublication(id: string) {
    const document = useDocument<Draft>("piece", `${id} texto`, {
        load: async () => toDraft(await rpc("editorial.publication_get", { piece_id: id })),
        save: async (draft) => toDraft(await rpc("editorial.publication_save", toSaved(draft))),
        isStored: (reply): reply is Draft => reply !== null,
        stamps: ["stored"],
    });
    const current = useRef(document);
    useLayoutEffect(() => {
        current.current = document;
    });
    useAppEvent("ENTITY_CHANGED", (change) => {
        const script = document.data?.stored.script_id;
        if (change.id === (change.entity === "piece" ? id : change.entity === "script" && script))
            void document.refetch();
    });

    const caret = useCaret();
    // Of what stands in the fields: another one once something was taken back.
    const [edition, setEdition] = useState(0);

    // The same for as long as the publication is open, so that no unit is drawn again for another's letters.
    const editing = useMemo(() => {
        // What the document holds now, which the last drawing may not know yet.
        const units = () => current.current.change("", (draft) => draft)?.units ?? [];
        const stepThrough = (step: "undo" | "redo") => () => {
            const before = units();
            current.current[step]?.();
            setEdition((last) => last + 1);
            caret.current = changedPlace(before, units());
        };
        return {
            units,
            undo: stepThrough("undo"),
            redo: stepThrough("redo"),
            goTo: (place: Place) => {
                caret.current = place;
                setEdition((last) => last + 1);
            },
            set: (fields: Partial<Omit<Draft, "stored">>, label = "Cambiar la publicación") =>
                void current.current.change(
                    label,
                    (draft) => ({ ...draft, ...fields }),
                    Object.keys(fields).join(),
                ),
            write: (unit: string, fields: Partial<PublicationUnit>, label = "Escribir") =>
                void current.current.change(
                    label,
                    (draft) => ({
                        ...draft,
                        units: draft.units.map((one) => (one.id === unit ? { ...one, ...fields } : one)),
                    }),
                    `${unit} ${Object.keys(fields)}`,
                ),
            // One step, whatever it does to the units.
            edit(label: string, change: (units: PublicationUnit[]) => Edited) {
                const edited = change(units());
                if (!edited) return false;
                current.current.change(
                    label,
                    (draft) => ({ ...draft, units: edited.units }),
                    crypto.randomUUID(),
                );
                caret.current = edited;
                return true;
            },
        };
    }, [caret]);

    // For methods that change the stored publication and answer with it.
    const replace = (label: string, call: () => Promise<Publication>) =>
        document.replace(label, async () => toDraft(await call()));

    return { document, editing, edition, replace };
}

export type OpenPublication = ReturnType<typeof usePublication>;
export type Editing = OpenPublication["editing"];
