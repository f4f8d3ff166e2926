import { useState } from "react";
import type { Script, ScriptExportFormat } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { toBase64 } from "../../../features/files/base64";
import { SavedFile } from "../../../features/files/SavedFile";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { Section } from "../../../kit/Section";
import { useDesk } from "../desk";

type Format = { label: string; format: ScriptExportFormat; rename?: [RegExp, string]; isWord?: boolean };

// Word files are written here, with the name and the references of the Markdown.
const formats: Format[] = [
    { label: "Markdown (.md)", format: "MARKDOWN" },
    { label: "Texto (.txt)", format: "TEXT" },
    { label: "Word (.docx)", format: "MARKDOWN", rename: [/\.md$/, ".docx"], isWord: true },
    {
        label: "Locución (.txt)",
        format: "TELEPROMPTER",
        rename: [/\.teleprompter\.txt$/, " (locución).txt"],
    },
];

// All that a file may hold of the script.
const textOf = ({ title, scenes }: Script) =>
    JSON.stringify([
        title,
        ...scenes.flatMap((scene) => [
            scene.title,
            scene.notes,
            ...scene.blocks.map(({ kind, text, source_ids: sources }) => [kind, text, sources]),
        ]),
    ]);

export function ExportFiles() {
    const { script, flush } = useDesk();
    const [running, setRunning] = useState<string>();
    const text = textOf(script);
    const [saved, setSaved] = useKept<{ path: string; text: string } | null>(`exportado ${script.id}`, null);

    const save = useAction(async ({ label, format, rename, isWord }: Format) => {
        setRunning(label);
        await flush();
        const { id } = script;
        const exported = await rpc("editorial.script_export", { id, format });
        let content = new Blob([exported.content]);
        if (isWord) {
            const { writeScript } = await import("../word");
            content = await writeScript(await rpc("store.script", { id }), exported);
        }
        const path = await rpc("editorial.export_save", {
            script_id: id,
            file_name: rename ? exported.file_name.replace(...rename) : exported.file_name,
            content_b64: await toBase64(content),
        });
        setSaved({ path, text });
        notify.ok("Guion exportado", path);
    });

    return (
        <Section
            title="Exportar el guion"
            help="Se guarda en la carpeta «documentos» del proyecto (o en exportaciones si el guion no tiene proyecto). Nunca sobrescribe un archivo existente."
        >
            <div className="desk-formats">
                {formats.map((format) => (
                    <Button
                        key={format.label}
                        icon="download"
                        disabled={save.busy}
                        busy={save.busy && running === format.label}
                        onClick={() => save.run(format)}
                    >
                        {format.label}
                    </Button>
                ))}
            </div>
            {saved && (
                <SavedFile title="Archivo guardado" paths={[saved.path]} isCurrent={saved.text === text} />
            )}
        </Section>
    );
}
