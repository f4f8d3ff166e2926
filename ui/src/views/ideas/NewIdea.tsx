import type { IdeaOrigin, IdeaView } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useDraft } from "../../hooks/useDraft";
import { Input, Select } from "../../kit/Field";
import { inForce } from "../../kit/inForce";
import { IdeaDialog, type IdeaFields } from "./IdeaDialog";
import { useFilters, useLines } from "./shared";

type OwnOrigin = Extract<
    IdeaOrigin,
    "MANUAL" | "AUDIENCE_QUESTION" | "VERIFIED_MISINFORMATION" | "GUIDELINE" | "REUSED_TALK"
>;

const origins: Record<OwnOrigin, { label: string; reference: string; hint: string }> = {
    MANUAL: {
        label: "Idea propia",
        reference: "Referencia (opcional)",
        hint: "Un enlace, un DOI o una nota sobre de dónde sale.",
    },
    AUDIENCE_QUESTION: {
        label: "Duda de la audiencia",
        reference: "Dónde te lo preguntaron (opcional)",
        hint: "Consulta, comentario, charla… sin datos que identifiquen a nadie.",
    },
    VERIFIED_MISINFORMATION: {
        label: "Desinformación ya contrastada",
        reference: "Enlace al verificador",
        hint: "Obligatorio: la dirección https:// de la verificación publicada. Vellamor no detecta ni inventa bulos.",
    },
    GUIDELINE: {
        label: "Guía de un organismo o sociedad",
        reference: "Enlace oficial de la guía",
        hint: "La dirección https:// en la web del organismo o sociedad que la publica.",
    },
    REUSED_TALK: {
        label: "Charla que quiero reutilizar",
        reference: "Charla de origen (opcional)",
        hint: "Título, congreso o fecha de la charla.",
    },
};

type Draft = IdeaFields & { origin: OwnOrigin; reference: string };

const untold = { title: "", summary: "", reference: "", sources: [] };

type Props = { onSaved: (view: IdeaView) => void; onClose: () => void };

export function NewIdea({ onSaved, onClose }: Props) {
    const [{ line }] = useFilters();
    const [draft, setDraft] = useDraft<Draft>(
        "idea nueva",
        { ...untold, origin: "MANUAL", line, audience: "", kind: "" },
        ({ summary, title }) => summary || title,
    );
    const { origin, reference, audience, kind } = draft;
    const fields = { ...draft, line: inForce(draft.line, useLines()) };

    async function save() {
        const saved = await rpc("library.idea_create", {
            title: draft.title,
            summary: draft.summary,
            origin,
            origin_ref: reference,
            line_id: fields.line || undefined,
            audience: audience || undefined,
            suggested_kind: kind || undefined,
            source_ids: draft.sources.map(({ id }) => id),
            tags: [],
        });
        setDraft((last) => ({ ...last, ...untold }));
        notify.ok("Idea añadida al tablón");
        onSaved(saved);
    }

    return (
        <IdeaDialog
            isNew
            title="Nueva idea"
            confirmLabel="Añadir al tablón"
            origin={
                <Select
                    label="De dónde sale"
                    options={(Object.keys(origins) as OwnOrigin[]).map((value) => ({
                        value,
                        label: origins[value].label,
                    }))}
                    value={origin}
                    onChange={({ target }) =>
                        setDraft((last) => ({ ...last, origin: target.value as OwnOrigin }))
                    }
                />
            }
            reference={
                <Input
                    label={origins[origin].reference}
                    hint={origins[origin].hint}
                    value={reference}
                    onChange={({ target }) => setDraft((last) => ({ ...last, reference: target.value }))}
                />
            }
            fields={fields}
            onChange={(changes) =>
                setDraft((last) => ({
                    ...last,
                    ...(typeof changes === "function" ? changes(last) : changes),
                }))
            }
            onSave={save}
            onCancel={() => {
                setDraft((last) => ({ ...last, ...untold }));
                onClose();
            }}
            onClose={onClose}
        />
    );
}
