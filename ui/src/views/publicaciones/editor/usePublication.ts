import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { Publication, PublicationUnit } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { GivenWay } from "../../../features/writing/givenWay";
import { notify } from "../../../hooks/notify";
import { useAppEvent } from "../../../hooks/useAppEvent";
import { useDocument } from "../../../hooks/useDocument";
import type { Edited } from "../text/units";
import { type Draft, toDraft, toSaved } from "./draft";

export const textFieldOf = (id: string) => document.getElementById(`texto-${id}`) as Field | null;

type Field = HTMLTextAreaElement | HTMLInputElement;
// What a step was made in that isn't the text.
const BESIDE = "beside ";

type Place = { id: string; at?: number };

// Where the author writes now. What moves takes the focus from him.
function currentPlace(): Place | null {
    const field = document.activeElement as Field | null;
    const [, id] = field?.id.match(/^texto-(.+)/) ?? [];
    return field && id ? { id, at: field.selectionStart ?? 0 } : null;
}

// Where a text has changed: what came back, else the end of what is different.
function changedPlace(before: PublicationUnit[], after: PublicationUnit[]): Place | null {
    const isMissing = (units: PublicationUnit[]) => (unit: PublicationUnit) =>
        !units.some(({ id }) => id === unit.id);
    const returned = after.find(isMissing(before));
    if (returned) return { id: returned.id, at: 0 };
    const changed = after.find((unit) => before.find(({ id }) => id === unit.id)?.text !== unit.text);
    if (!changed) {
        const gone = before.findIndex(isMissing(after));
        return gone < 0 ? currentPlace() : { id: after[Math.max(0, gone - 1)].id };
    }
    const last = before.find(({ id }) => id === changed.id)?.text ?? "";
    const { id, text } = changed;
    let same = 0;
    while (same < Math.min(last.length, text.length) && last.at(-1 - same) === text.at(-1 - same)) same++;
    return { id, at: text.length - same };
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

const textsOf = ({ units }: Draft) =>
    new Map(units.map(({ id, heading = "", text }) => [id, `${heading}\n${text}`]));

// A publication is a piece and a script, and either may be changed elsewhere.
export function usePublication(id: string) {
    const [givenWay] = useState(() => new GivenWay());
    const document = useDocument<Draft>("piece", `${id} texto`, {
        load: async () => toDraft(await rpc("editorial.publication_get", { piece_id: id })),
        save: async (draft, _label, before) =>
            toDraft(await rpc("editorial.publication_save", toSaved(draft, before))),
        isStored: (reply): reply is Draft => reply !== null,
        stamps: ["stored"],
        onTaken: (before, now) =>
            givenWay.take(
                { kind: "script", id: now.stored.script_id, title: now.title },
                textsOf(before),
                textsOf(now),
            ),
        async onLost() {
            await rpc("editorial.publication_snapshot", {
                piece_id: id,
                summary: "Lo escrito en otra ventana",
            });
            notify.warn(
                "Otra ventana ha cambiado el mismo texto",
                "Se queda lo que has escrito aquí. Lo otro está en las versiones.",
            );
        },
    });
    useEffect(() => {
        if (document.data) givenWay.begin(textsOf(document.data));
    }, [givenWay, document.data]);
    const current = useRef(document);
    useLayoutEffect(() => {
        current.current = document;
    });
    useAppEvent("ENTITY_CHANGED", (change) => {
        const own = { piece: id, script: document.data?.stored.script_id } as Partial<Record<string, string>>;
        // A restored copy has taken the place of all of them.
        if (change.entity in own && [own[change.entity], "restore"].includes(change.id))
            void document.refetch();
    });

    const caret = useCaret();
    // Of what stands in the fields: another one once something was taken back.
    const [edition, setEdition] = useState(0);

    // The same for as long as the publication is open, so that no unit is drawn again for another's letters.
    const editing = useMemo(() => {
        // What the document holds now, which the last drawing may not know yet.
        const draft = () => current.current.change("", (draft) => draft);
        const units = () => draft()?.units ?? [];
        const stepThrough = (step: "undo" | "redo") => () => {
            const before = units();
            // Whoever writes in the text takes back what was done to that. The title has steps of its own.
            const isInText = window.document.activeElement?.closest("[data-unit]");
            current.current[step]?.(isInText ? (place) => !place?.startsWith(BESIDE) : undefined);
            setEdition((last) => last + 1);
            caret.current = changedPlace(before, units());
        };
        return {
            units,
            // All that the author writes.
            written: () => [draft()?.title, draft()?.brief, units()],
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
                    BESIDE + Object.keys(fields).join(),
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
                const here = currentPlace();
                caret.current = edited.at === undefined && here?.id === edited.id ? here : edited;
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
