import { useState } from "react";
import type { TrashedProject } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { FormDialog } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { formatDate, formatSize } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";

const PHRASE = "BORRAR ORIGINALES";

function Purge({ project, onClose }: { project: TrashedProject; onClose: () => void }) {
    const { id, name, recordings_elsewhere: elsewhere } = project;
    const [typedName, setTypedName] = useState("");
    const [phrase, setPhrase] = useState("");
    const purge = useAction(async () => {
        const { files_removed: files, bytes_freed: bytes } = await rpc("library.project_purge", {
            id,
            confirm_name: typedName,
            confirm_phrase: phrase,
        });
        notify.ok(
            "Proyecto eliminado definitivamente",
            `${files} archivos, ${formatSize(bytes)}. Queda registrado en la auditoría local.`,
        );
        onClose();
    });
    return (
        <FormDialog
            open
            danger
            title="Eliminar definitivamente"
            confirmLabel="Eliminar proyecto y originales"
            disabled={typedName.trim() !== name || phrase.trim() !== PHRASE}
            busy={purge.busy}
            onSubmit={purge.run}
            onClose={onClose}
        >
            <Notice
                tone="block"
                title="Esta acción borra las grabaciones originales y no se puede deshacer"
                body={`Se eliminará de disco la carpeta completa del proyecto «${name}»: originales, derivados y exportaciones. Si quieres conservarlos, haz antes una copia completa con medios.`}
            />
            {elsewhere.length > 0 && (
                <div>
                    <p>
                        Estas grabaciones se hicieron en otra carpeta. Sus archivos se quedan en el disco; si
                        tampoco los quieres, bórralos tú:
                    </p>
                    <ul className="archive-broken">
                        {elsewhere.map((folder) => (
                            <li key={folder} className="mono muted">
                                {folder}
                            </li>
                        ))}
                    </ul>
                </div>
            )}
            <Input
                label={`Escribe el nombre del proyecto: ${name}`}
                spellCheck={false}
                value={typedName}
                onChange={({ target }) => setTypedName(target.value)}
            />
            <Input
                label={`Escribe ${PHRASE}`}
                spellCheck={false}
                value={phrase}
                onChange={({ target }) => setPhrase(target.value)}
            />
        </FormDialog>
    );
}

export function Trash() {
    const trash = useMethod("library.trash", {}, { changes: ["project"] });
    const [purged, setPurged] = useState<TrashedProject | null>(null);
    const restore = useAction(async (id: string) => {
        await rpc("library.project_undelete", { id });
        notify.ok("Proyecto restaurado");
    });
    return (
        <Panel title="Papelera" flush>
            <Loaded from={trash} label="Cargando…">
                {(projects) => (
                    <>
                        {projects.length === 0 && (
                            <p className="archive-note muted">
                                La papelera está vacía. Mover un proyecto a la papelera no borra ningún
                                archivo.
                            </p>
                        )}
                        <ul className="vm-list">
                            {projects.map((project) => (
                                <li key={project.id} className="vm-list__item archive-trashed">
                                    <div>
                                        <p>{project.name}</p>
                                        <p className="mono muted">{project.root_dir}</p>
                                        <p className="muted">
                                            En la papelera desde el{" "}
                                            {formatDate(project.deleted_at, { time: true })} ·{" "}
                                            {project.root_present
                                                ? "archivos intactos en disco"
                                                : "la carpeta ya no está en disco"}
                                        </p>
                                    </div>
                                    <div className="vm-row">
                                        <Button
                                            size="sm"
                                            icon="history"
                                            aria-label={`Restaurar «${project.name}»`}
                                            disabled={restore.busy}
                                            onClick={() => restore.run(project.id)}
                                        >
                                            Restaurar
                                        </Button>
                                        <Button
                                            size="sm"
                                            icon="trash"
                                            aria-label={`Eliminar con sus originales… («${project.name}»)`}
                                            onClick={() => setPurged(project)}
                                        >
                                            Eliminar con sus originales…
                                        </Button>
                                    </div>
                                </li>
                            ))}
                        </ul>
                    </>
                )}
            </Loaded>
            {purged && <Purge project={purged} onClose={() => setPurged(null)} />}
        </Panel>
    );
}
