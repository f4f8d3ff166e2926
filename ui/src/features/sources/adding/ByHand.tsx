import { useState } from "react";
import { rpc } from "../../../api/rpc";
import { insteadOf } from "../../../hooks/merge";
import { useAction } from "../../../hooks/useAction";
import { useDraft } from "../../../hooks/useDraft";
import { Button } from "../../../kit/Button";
import { Input } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";
import { NumberField } from "../../../kit/NumberField";
import { FieldsOf } from "../../../kit/unread";
import type { AddingProps } from "./AddSource";
import { Failure } from "./Failure";

const DRAFT = "referencia manual";
const empty = { title: "", authors: "", year: 0, journal: "", url: "", identifier: "" };

const filled = (text: string) => text.trim() || undefined;

export function ByHand({ onPick }: AddingProps) {
    const [draft, setDraft] = useDraft(DRAFT, empty, ({ title }) => title);
    const [warning, setWarning] = useState("");
    const save = useAction(
        async () => {
            setWarning("");
            const { source, outcome, message } = await rpc("evidence.source_add_declared", {
                title: draft.title,
                authors: draft.authors
                    .split(";")
                    .map((name) => name.trim())
                    .filter(Boolean),
                journal: filled(draft.journal),
                year: draft.year || undefined,
                url: filled(draft.url),
                identifier: filled(draft.identifier),
            });
            setDraft(insteadOf(draft, empty));
            if (outcome !== "VALIDATED") setWarning(message);
            onPick(source, outcome !== "VALIDATED");
        },
        { quiet: true },
    );
    const field = (name: Exclude<keyof typeof empty, "year">) => ({
        value: draft[name],
        onChange: ({ target }: React.ChangeEvent<HTMLInputElement>) =>
            setDraft((last) => ({ ...last, [name]: target.value })),
    });
    function submit(event: React.FormEvent) {
        event.preventDefault();
        if (draft.title.trim()) void save.run();
    }
    return (
        <form className="vm-stack" noValidate onSubmit={submit}>
            <Notice
                title="Úsala solo si la fuente no tiene DOI ni PMID"
                body="Una referencia manual queda marcada como no verificada. Si indicas un DOI o PMID, se contrasta con el proveedor: si no existe o corresponde a otro artículo, quedará bloqueada."
            />
            <Failure error={save.error} />
            {warning && <Notice tone="warn" title="Referencia guardada con avisos" body={warning} />}
            <Input label="Título" required {...field("title")} />
            <Input
                label="Autores"
                hint="«Apellido, Nombre» separados por punto y coma"
                {...field("authors")}
            />
            <div className="vm-fields">
                <FieldsOf value={DRAFT}>
                    <NumberField
                        label="Año"
                        min={1000}
                        max={2100}
                        isWhole
                        emptyIs={0}
                        value={draft.year}
                        onChange={(year) => setDraft((last) => ({ ...last, year }))}
                    />
                </FieldsOf>
                <Input label="Revista u organismo" {...field("journal")} />
            </div>
            <Input label="URL" type="url" placeholder="https://…" {...field("url")} />
            <Input label="DOI o PMID declarado (opcional)" spellCheck={false} {...field("identifier")} />
            <div className="vm-row">
                <Button type="submit" variant="primary" busy={save.busy} disabled={!draft.title.trim()}>
                    Guardar referencia
                </Button>
            </div>
        </form>
    );
}
