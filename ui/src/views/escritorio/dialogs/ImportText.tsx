import { useState } from "react";
import type { DocumentImportFormat, ImportDocumentResult } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { toBase64 } from "../../../features/files/base64";
import { ProjectField, useProjectChoice } from "../../../features/projects/ProjectField";
import { paragraphsOf } from "../../../features/writing/pastedText";
import { useShell } from "../../../hooks/program";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { Dialog, FormDialog } from "../../../kit/Dialog";
import { Input, TextArea } from "../../../kit/Field";
import { FileField } from "../../../kit/FileField";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { Segmented } from "../../../kit/Segmented";

const formats: Record<string, DocumentImportFormat> = {
    txt: "TEXT",
    md: "MARKDOWN",
    markdown: "MARKDOWN",
    docx: "DOCX",
    pdf: "PDF",
};

const ways = [
    { value: "text", label: "Pegar texto" },
    { value: "file", label: "Elegir archivo" },
];

const empty = { way: "text", title: "", text: "", file: null as File | null };

const formatOf = ({ name }: File) => formats[name.split(".").at(-1)?.toLowerCase() ?? ""];

// What is still missing.
function problemOf({ way, text, file }: typeof empty) {
    if (way === "text") return text.trim() ? null : "Pega el texto que quieres importar.";
    if (!file) return "Elige un archivo .txt, .md, .docx o .pdf.";
    return formatOf(file) ? null : "Formato no admitido. Usa .txt, .md, .docx o .pdf.";
}

// As the user sees them, each stands for itself.
const linesOf = (text: string) => paragraphsOf(text).flatMap((paragraph) => paragraph.split("\n"));

async function documentOf({ way, text, file }: typeof empty) {
    if (way === "file" && file)
        return { format: formatOf(file), file_name: file.name, content_b64: await toBase64(file) };
    return {
        format: "TEXT" as const,
        file_name: "texto pegado.txt",
        content_b64: await toBase64(new Blob([linesOf(text).join("\n\n")])),
    };
}

type ResultProps = { result: ImportDocumentResult; onOpen: () => void };

function Imported({ result: { script, warnings, serious }, onOpen }: ResultProps) {
    return (
        <Dialog
            open
            title="Importar texto"
            onClose={onOpen}
            footer={
                <Button variant="primary" onClick={onOpen}>
                    Abrir el guion importado
                </Button>
            }
        >
            <div className="vm-stack">
                <Notice
                    tone="ok"
                    title={`Importado como «${script.title}»`}
                    body={`${count(script.scenes.length, "escena", "escenas")} · ${count(script.word_count, "palabra", "palabras")}.`}
                />
                {warnings.map((warning) => (
                    <Notice
                        key={warning}
                        tone={serious.includes(warning) ? "warn" : "info"}
                        title={warning}
                    />
                ))}
            </div>
        </Dialog>
    );
}

type Props = { onCreated: (id: string) => void; onClose: () => void };

export function ImportText({ onCreated, onClose }: Props) {
    const [draft, setDraft] = useKept("importación", empty);
    const [result, setResult] = useState<ImportDocumentResult | null>(null);
    const pdf = useShell((state) =>
        state.boot?.platform.capabilities.find(({ id }) => id === "editorial.import.pdf"),
    );
    const [problem, setProblem] = useState<string | null>(null);
    function set(fields: Partial<typeof empty>) {
        setDraft((last) => ({ ...last, ...fields }));
        setProblem(null);
    }

    const project = useProjectChoice("guion");
    const read = useAction(
        async () => {
            const imported = await rpc("editorial.import_document", {
                ...(await documentOf(draft)),
                title: draft.title.trim() || undefined,
                project_id: project.id,
            });
            setDraft(empty);
            setResult(imported);
        },
        { quiet: true },
    );

    function submit() {
        const missing = problemOf(draft);
        setProblem(missing);
        if (!missing) void read.run();
    }

    if (result) return <Imported result={result} onOpen={() => onCreated(result.script.id)} />;
    return (
        <FormDialog
            open
            title="Importar texto"
            confirmLabel="Importar"
            busy={read.busy}
            onSubmit={submit}
            onCancel={() => {
                setDraft(empty);
                onClose();
            }}
            onClose={onClose}
        >
            <p className="muted">
                El documento se lee en este equipo. Su contenido se trata como texto sin verificar: no se abre
                ningún enlace ni se ejecuta nada de lo que contenga.
            </p>
            <Segmented
                label="De dónde viene el texto"
                options={ways}
                value={draft.way}
                onChange={(way) => set({ way })}
            />
            <Input
                label="Título (opcional)"
                maxLength={200}
                hint="Si lo dejas vacío se usa el título del documento o el nombre del archivo."
                value={draft.title}
                onChange={({ target }) => set({ title: target.value })}
            />
            <ProjectField {...project.field} />
            {draft.way === "text" ? (
                <TextArea
                    label="Texto"
                    rows={9}
                    placeholder="Pega aquí el texto. Cada párrafo será un bloque."
                    value={draft.text}
                    onChange={({ target }) => set({ text: target.value })}
                />
            ) : (
                <>
                    <FileField
                        label="Archivo (.txt, .md, .docx, .pdf)"
                        accept=".txt,.md,.markdown,.docx,.pdf"
                        file={draft.file}
                        onChange={(file) => set({ file })}
                    />
                    {pdf && pdf.availability !== "AVAILABLE" && (
                        <p className="vm-field__hint">PDF: {pdf.note}</p>
                    )}
                </>
            )}
            {(problem || read.error) && (
                <Notice
                    tone="warn"
                    title="No se ha podido importar"
                    body={problem ?? read.error?.message}
                    recovery={!problem && read.error?.recovery}
                />
            )}
        </FormDialog>
    );
}
