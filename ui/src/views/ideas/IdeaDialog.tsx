import { type ReactNode, useState } from "react";
import type { Audience, PieceKind, SourceSummary } from "../../api/contracts";
import { AddSource } from "../../features/sources/adding/AddSource";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button, IconButton } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
import { Input, Select, TextArea } from "../../kit/Field";
import { Notice } from "../../kit/Notice";
import { audiences } from "../../labels/audiences";
import { optionsOf } from "../../labels/codes";
import { kindOptions, useLines } from "./shared";

type LinkedSource = Pick<SourceSummary, "id" | "title">;

export type IdeaFields = {
    title: string;
    summary: string;
    line: string;
    audience: Audience | "";
    kind: PieceKind | "";
    sources: LinkedSource[];
};

type Changes = Partial<IdeaFields> | ((last: IdeaFields) => Partial<IdeaFields>);

type Props = {
    title: string;
    confirmLabel: string;
    // What is asked before and after title and summary.
    origin?: ReactNode;
    reference?: ReactNode;
    fields: IdeaFields;
    // Audience and format can be taken back as long as they weren't stored.
    isNew?: boolean;
    onChange: (changes: Changes) => void;
    onSave: () => Promise<unknown>;
    onCancel: () => void;
    onClose: () => void;
};

function LinkedSource({ source: { id, title }, onRemove }: { source: LinkedSource; onRemove: () => void }) {
    const isGone = useMethod("store.source", { id }, { changes: ["source"] }).error?.isGone;
    return (
        <li>
            {title}
            {isGone && <span className="muted"> · Ya no está en tu biblioteca: quítala para guardar.</span>}
            <IconButton decides size="sm" icon="x" label={`Quitar ${title}`} onClick={onRemove} />
        </li>
    );
}

// What an idea is about, for a new one and for one to be corrected.
export function IdeaDialog({
    title,
    confirmLabel,
    origin,
    reference,
    fields,
    isNew = false,
    onChange,
    onSave,
    onCancel,
    onClose,
}: Props) {
    const lines = useLines(isNew ? undefined : fields.line) ?? [];
    const [isLinking, setIsLinking] = useState(false);
    const [error, setError] = useState("");
    const save = useAction(onSave, { quiet: true });
    const { sources } = fields;

    function submit(event: React.FormEvent) {
        event.preventDefault();
        const isNamed = fields.title.trim() !== "";
        setError(isNamed ? "" : "Escribe un título para la idea.");
        if (isNamed) void save.run();
    }

    const placeholder = isNew ? undefined : "Sin decidir";
    const undecided = isNew ? [{ value: "", label: "Sin decidir" }] : [];
    return (
        <Dialog
            open
            wide
            title={title}
            onClose={onClose}
            footer={
                <>
                    <Button onClick={onCancel}>Cancelar</Button>
                    <Button variant="primary" type="submit" form="idea" busy={save.busy}>
                        {confirmLabel}
                    </Button>
                </>
            }
        >
            <form id="idea" className="ideas-form" onSubmit={submit}>
                {save.error && (
                    <Notice
                        tone="warn"
                        title={
                            [save.error.message, save.error.recovery].filter(Boolean).join(" ") ||
                            "No se ha podido guardar la idea."
                        }
                    />
                )}
                {origin}
                <Input
                    label="Título"
                    data-first-focus
                    error={error}
                    value={fields.title}
                    onChange={({ target }) => onChange({ title: target.value })}
                />
                <TextArea
                    label="Resumen o notas"
                    rows={3}
                    value={fields.summary}
                    onChange={({ target }) => onChange({ summary: target.value })}
                />
                {reference}
                <div className="vm-fields">
                    <Select
                        label="Línea editorial"
                        options={[{ value: "", label: "Sin línea" }, ...lines]}
                        value={fields.line}
                        onChange={({ target }) => onChange({ line: target.value })}
                    />
                    <Select
                        label="Público"
                        placeholder={placeholder}
                        options={[...undecided, ...optionsOf(audiences)]}
                        value={fields.audience}
                        onChange={({ target }) => onChange({ audience: target.value as Audience | "" })}
                    />
                    <Select
                        label="Formato"
                        placeholder={placeholder}
                        options={[...undecided, ...kindOptions]}
                        value={fields.kind}
                        onChange={({ target }) => onChange({ kind: target.value as PieceKind | "" })}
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
                            <LinkedSource
                                key={source.id}
                                source={source}
                                onRemove={() =>
                                    onChange({ sources: sources.filter(({ id }) => id !== source.id) })
                                }
                            />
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
                        onChange(({ sources: last }) =>
                            last.some((source) => source.id === id)
                                ? {}
                                : { sources: [...last, { id, title: name }] },
                        )
                    }
                    onClose={() => setIsLinking(false)}
                />
            )}
        </Dialog>
    );
}
