import type { Vocabulary } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useForm } from "../../hooks/useForm";
import { useMethod } from "../../hooks/useMethod";
import { Button, IconButton } from "../../kit/Button";
import { Input, TextArea } from "../../kit/Field";
import { Icon } from "../../kit/Icon";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";

// Each has a name, so that what others add meanwhile stays.
type Line = { id: string };
type Correction = Line & Vocabulary["replacements"][number];
type Draft = { terms: Line[]; replacements: Correction[] };

const toLines = (terms: string[]) => terms.map((id) => ({ id }));
const readLines = (text: string) => toLines(text ? text.split("\n") : []);

const toDraft = ({ terms, replacements }: Vocabulary): Draft => ({
    terms: toLines(terms),
    replacements: replacements.map((one) => ({ ...one, id: one.from })),
});

const isHalf = ({ from, to }: Correction) => (from.trim() === "") !== (to.trim() === "");

const toVocabulary = ({ terms, replacements }: Draft): Vocabulary => ({
    terms: terms.map(({ id }) => id.trim()).filter(Boolean),
    replacements: replacements
        .map(({ from, to }) => ({ from: from.trim(), to: to.trim() }))
        .filter(({ from, to }) => from && to),
});

type CorrectionsProps = {
    rows: Correction[];
    onChange: (rows: Correction[]) => void;
};

function Corrections({ rows, onChange }: CorrectionsProps) {
    const set = (index: number, change: Partial<Correction>) =>
        onChange(rows.map((row, other) => (other === index ? { ...row, ...change } : row)));
    return (
        <fieldset className="ajustes-corrections" aria-describedby="correcciones-ayuda">
            <legend>Correcciones automáticas tras transcribir</legend>
            <p className="vm-field__hint" id="correcciones-ayuda">
                Sustituyen una palabra mal reconocida por la correcta, sin mover sus tiempos. Solo palabras
                sueltas.
            </p>
            {rows.length === 0 && <p className="muted">Aún no hay correcciones.</p>}
            {rows.map(({ from, to }, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a correction is known by its place only
                <div className="ajustes-correction" key={index}>
                    <Input
                        hideLabel
                        label={`Palabra reconocida ${index + 1}`}
                        placeholder="como la escribe el motor"
                        value={from}
                        onChange={(event) => set(index, { id: event.target.value, from: event.target.value })}
                    />
                    <Icon name="arrowRight" />
                    <Input
                        hideLabel
                        label={`Corrección ${index + 1}`}
                        placeholder="como debe quedar"
                        value={to}
                        onChange={(event) => set(index, { to: event.target.value })}
                    />
                    <IconButton
                        decides
                        icon="x"
                        label={`Quitar la corrección ${index + 1}`}
                        onClick={() => onChange(rows.filter((_, other) => other !== index))}
                    />
                </div>
            ))}
            {rows.some(({ from }) => /\s/.test(from.trim())) && (
                <Notice
                    tone="warn"
                    title="Las correcciones de varias palabras no se guardan"
                    body="Escribe una sola palabra en «palabra reconocida»."
                />
            )}
            <Button size="sm" icon="plus" onClick={() => onChange([...rows, { id: "", from: "", to: "" }])}>
                Añadir corrección
            </Button>
        </fieldset>
    );
}

function Editor({ stored, refetch }: { stored: Vocabulary; refetch: () => Promise<unknown> }) {
    const form = useForm("vocabulario", { data: toDraft(stored), refetch }, (draft) =>
        rpc("analysis.vocabulary_set", toVocabulary(draft)),
    );
    const save = useAction(async () => {
        if (form.value?.replacements.some(isHalf))
            return notify.warn(
                "A una corrección le falta una de las dos palabras",
                "Escríbela, o quita la corrección, y vuelve a guardar.",
            );
        await form.save();
        notify.ok("Vocabulario guardado", "Se aplicará en las próximas transcripciones.");
    });
    const { terms, replacements } = form.value ?? toDraft(stored);
    return (
        <div className="vm-stack">
            <TextArea
                className="ajustes-terms"
                label="Términos que el reconocimiento debe esperar"
                hint="Uno por línea: fármacos, siglas, apellidos. Sesgan el reconocimiento sin conexión; no garantizan que se transcriban bien."
                placeholder={"apixabán\nFEVI\nGarcía-Peñalver"}
                rows={6}
                value={terms.map(({ id }) => id).join("\n")}
                onChange={(event) => form.set({ terms: readLines(event.target.value) })}
            />
            <Corrections rows={replacements} onChange={(replacements) => form.set({ replacements })} />
            <div className="vm-row">
                <Button variant="primary" disabled={!form.isChanged} busy={save.busy} onClick={save.run}>
                    Guardar vocabulario
                </Button>
                {form.isChanged && <span className="muted">Hay cambios sin guardar.</span>}
            </div>
        </div>
    );
}

export function VocabularyEditor() {
    const vocabulary = useMethod("analysis.vocabulary", {}, { changes: ["vocabulary"] });
    return (
        <Panel title="Vocabulario médico y correcciones">
            <Loaded from={vocabulary} label="Cargando vocabulario…">
                {(stored) => <Editor stored={stored} refetch={vocabulary.refetch} />}
            </Loaded>
        </Panel>
    );
}
