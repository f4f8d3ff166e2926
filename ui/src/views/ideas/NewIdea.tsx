import { useState } from "react";
import type { Audience, IdeaOrigin, IdeaView, PieceKind, SourceSummary } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { AddSource } from "../../features/sources/adding/AddSource";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { Button, IconButton } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
import { Input, Select, TextArea } from "../../kit/Field";
import { Notice } from "../../kit/Notice";
import { audiences } from "../../labels/audiences";
import { optionsOf } from "../../labels/codes";
import { pieceKinds } from "../../labels/pieces";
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

type Draft = {
    origin: OwnOrigin;
    title: string;
    summary: string;
    reference: string;
    line: string;
    audience: Audience | "";
    kind: PieceKind | "";
    sources: Pick<SourceSummary, "id" | "title">[];
};

const kinds = (Object.entries(pieceKinds) as [PieceKind, { label: string }][]).map(([value, { label }]) => ({
    value,
    label,
}));

type Props = {
    // To be corrected. Its origin stays.
    view?: IdeaView;
    onSaved: (view: IdeaView) => void;
    onClose: () => void;
};

export function NewIdea({ view, onSaved, onClose }: Props) {
    const [{ line }] = useFilters();
    const lines = useLines();
    const blank: Draft = {
        origin: "MANUAL",
        title: view?.idea.title ?? "",
        summary: view?.idea.summary ?? "",
        reference: "",
        line: view ? (view.idea.line_id ?? "") : line,
        audience: view?.idea.audience ?? "",
        kind: view?.idea.suggested_kind ?? "",
        sources: view?.sources ?? [],
    };
    const [draft, setDraft] = useKept<Draft>(`idea ${view?.idea.id ?? "nueva"}`, blank);
    const [isLinking, setIsLinking] = useState(false);
    const [error, setError] = useState("");
    const set = (changes: Partial<Draft>) => setDraft((last) => ({ ...last, ...changes }));
    const { origin, title, summary, reference, audience, kind, sources } = draft;

    const save = useAction(
        async () => {
            const common = {
                title,
                summary,
                audience: audience || undefined,
                suggested_kind: kind || undefined,
                source_ids: sources.map(({ id }) => id),
            };
            const saved = view
                ? await rpc("library.idea_update", {
                      id: view.idea.id,
                      patch: { ...common, line_id: draft.line },
                  })
                : await rpc("library.idea_create", {
                      ...common,
                      origin,
                      origin_ref: reference,
                      line_id: draft.line || undefined,
                      tags: [],
                  });
            setDraft({ ...blank, title: "", summary: "", reference: "", sources: [], line: draft.line });
            notify.ok(view ? "Idea corregida" : "Idea añadida al tablón");
            onSaved(saved);
        },
        { quiet: true },
    );

    function submit(event: React.FormEvent) {
        event.preventDefault();
        setError(title.trim() ? "" : "Escribe un título para la idea.");
        if (title.trim()) void save.run();
    }

    const failure = save.error && [save.error.message, save.error.recovery].filter(Boolean).join(" ");
    return (
        <Dialog
            open
            wide
            title={view ? "Corregir la idea" : "Nueva idea"}
            onClose={onClose}
            footer={
                <>
                    <Button onClick={onClose}>Cancelar</Button>
                    <Button variant="primary" type="submit" form="idea" busy={save.busy}>
                        {view ? "Guardar" : "Añadir al tablón"}
                    </Button>
                </>
            }
        >
            <form id="idea" className="ideas-form" onSubmit={submit}>
                {failure && <Notice tone="warn" title={failure || "No se ha podido guardar la idea."} />}
                {!view && (
                    <Select
                        label="De dónde sale"
                        options={(Object.keys(origins) as OwnOrigin[]).map((value) => ({
                            value,
                            label: origins[value].label,
                        }))}
                        value={origin}
                        onChange={({ target }) => set({ origin: target.value as OwnOrigin })}
                    />
                )}
                <Input
                    label="Título"
                    data-first-focus
                    error={error}
                    value={title}
                    onChange={({ target }) => set({ title: target.value })}
                />
                <TextArea
                    label="Resumen o notas"
                    rows={3}
                    value={summary}
                    onChange={({ target }) => set({ summary: target.value })}
                />
                {!view && (
                    <Input
                        label={origins[origin].reference}
                        hint={origins[origin].hint}
                        value={reference}
                        onChange={({ target }) => set({ reference: target.value })}
                    />
                )}
                <div className="vm-fields">
                    <Select
                        label="Línea editorial"
                        options={[{ value: "", label: "Sin línea" }, ...lines]}
                        value={draft.line}
                        onChange={({ target }) => set({ line: target.value })}
                    />
                    <Select
                        label="Público"
                        options={[{ value: "", label: "Sin decidir" }, ...optionsOf(audiences)]}
                        value={audience}
                        onChange={({ target }) => set({ audience: target.value as Audience | "" })}
                    />
                    <Select
                        label="Formato"
                        options={[{ value: "", label: "Sin decidir" }, ...kinds]}
                        value={kind}
                        onChange={({ target }) => set({ kind: target.value as PieceKind | "" })}
                    />
                </div>
                <fieldset className="ideas-linked">
                    <legend>Evidencia enlazada</legend>
                    {sources.length === 0 && (
                        <p className="muted">
                            Opcional. Las fuentes se buscan en PubMed, Crossref y OpenAlex y se guardan como
                            registros reales.
                        </p>
                    )}
                    <ul>
                        {sources.map((source) => (
                            <li key={source.id}>
                                {source.title}
                                <IconButton
                                    size="sm"
                                    icon="x"
                                    label={`Quitar ${source.title}`}
                                    onClick={() =>
                                        set({ sources: sources.filter((other) => other !== source) })
                                    }
                                />
                            </li>
                        ))}
                    </ul>
                    <Button size="sm" icon="book" onClick={() => setIsLinking(true)}>
                        Enlazar una fuente
                    </Button>
                </fieldset>
            </form>
            {isLinking && (
                <AddSource
                    tab="biblioteca"
                    linked={sources.map(({ id }) => id)}
                    onPick={({ id, title: name }) =>
                        setDraft((last) =>
                            last.sources.some((source) => source.id === id)
                                ? last
                                : { ...last, sources: [...last.sources, { id, title: name }] },
                        )
                    }
                    onClose={() => setIsLinking(false)}
                />
            )}
        </Dialog>
    );
}
