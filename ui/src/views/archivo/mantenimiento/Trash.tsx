import { useState } from "react";
import type { TrashedPiece, TrashedProject } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { FormDialog } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { sameOfNextEntry } from "../../../kit/focus";
import { count, formatDate, formatSize } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { oneStop } from "../../../kit/listStops";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { pieceKinds } from "../../../labels/pieces";
import { describeContents, isSameName } from "../projects";

const PHRASE = "BORRAR ORIGINALES";

function Purge({ project, onClose }: { project: TrashedProject; onClose: () => void }) {
    const {
        id,
        name,
        recordings_elsewhere: elsewhere,
        used_elsewhere: used,
        root_present: isThere,
    } = project;
    const contents = describeContents({
        ...project.contents,
        scripts: project.contents.scripts - used.scripts,
        decks: project.contents.decks - used.decks,
    });
    const staying = describeContents({ pieces: 0, sessions: 0, ...used });
    const [typedName, setTypedName] = useState("");
    const [phrase, setPhrase] = useState("");
    const purge = useAction(async () => {
        const { files_removed: files, bytes_freed: bytes } = await rpc("library.project_purge", {
            id,
            confirm_name: typedName,
            confirm_phrase: phrase,
            root_present: isThere,
        });
        notify.ok(
            "Proyecto eliminado definitivamente",
            isThere
                ? `${count(files, "archivo", "archivos")}, ${formatSize(bytes)}. Queda registrado en la auditoría local.`
                : "No se ha borrado ningún archivo. Queda registrado en la auditoría local.",
        );
        onClose();
    });
    return (
        <FormDialog
            open
            danger
            title="Eliminar definitivamente"
            confirmLabel={isThere ? "Eliminar proyecto y originales" : "Eliminar proyecto"}
            disabled={!isSameName(typedName, name) || (isThere && phrase.trim() !== PHRASE)}
            busy={purge.busy}
            onSubmit={purge.run}
            onClose={onClose}
        >
            <Notice
                tone="block"
                title={
                    isThere
                        ? "Esta acción borra las grabaciones originales y no se puede deshacer"
                        : "Esta acción no se puede deshacer, y no borra los archivos"
                }
                body={
                    isThere
                        ? `Se eliminará de disco la carpeta completa del proyecto «${name}»: originales, derivados y exportaciones. Si quieres conservarlos, haz antes una copia completa con medios.`
                        : `La carpeta del proyecto «${name}» no está ahora en el disco. Si existe en un disco que no está conectado, sus originales se quedan en ${project.root_dir}, y Vellamor ya no sabrá de ellos. Para borrarlos también, conecta antes ese disco.`
                }
            />
            {contents && <p>Con él se borra lo que contiene: {contents}.</p>}
            {staying && (
                <p>No se borra lo que usan piezas de otros proyectos, que pasa a ellos: {staying}.</p>
            )}
            {used.films.length > 0 && (
                <div>
                    <p>
                        Estas piezas de otros proyectos están hechas con sus grabaciones, y no se podrán
                        volver a ver ni exportar:
                    </p>
                    <ul className="archive-broken">
                        {used.films.map((title) => (
                            <li key={title}>{title}</li>
                        ))}
                    </ul>
                </div>
            )}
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
            {isThere && (
                <Input
                    label={`Escribe ${PHRASE}`}
                    spellCheck={false}
                    value={phrase}
                    onChange={({ target }) => setPhrase(target.value)}
                />
            )}
        </FormDialog>
    );
}

function PurgePiece({ piece, onClose }: { piece: TrashedPiece; onClose: () => void }) {
    const purge = useAction(async () => {
        await rpc("library.piece_purge", { id: piece.id });
        notify.ok("Pieza eliminada definitivamente");
        onClose();
    });
    return (
        <FormDialog
            open
            danger
            title={`Eliminar «${piece.title}» definitivamente`}
            confirmLabel="Eliminar pieza"
            busy={purge.busy}
            onSubmit={purge.run}
            onClose={onClose}
        >
            <Notice
                tone="block"
                title="Esta acción no se puede deshacer"
                body={
                    pieceKinds[piece.kind].medium === "text"
                        ? "Se eliminan su texto con todas sus versiones, su revisión y su historial."
                        : "Se eliminan su montaje con todas sus versiones, su revisión y su historial. La grabación original, el guion y los archivos exportados se conservan."
                }
            />
        </FormDialog>
    );
}

type RowProps = {
    title: string;
    place: string;
    note: string;
    purgeLabel: string;
    onRestore: () => Promise<unknown>;
    onPurge: () => void;
};

function Row({ title, place, note, purgeLabel, onRestore, onPurge }: RowProps) {
    // What stands beside it deletes, so the focus must not go there by itself.
    const restore = useAction(async (button: HTMLElement) => {
        const next = sameOfNextEntry(button) ?? button.closest("ul");
        await onRestore();
        next?.focus();
    });
    return (
        <li className="vm-list__item archive-trashed">
            <div>
                <p>{title}</p>
                <p className="mono muted">{place}</p>
                <p className="muted">{note}</p>
            </div>
            <div className="vm-row">
                <Button
                    size="sm"
                    icon="history"
                    aria-label={`Restaurar «${title}»`}
                    busy={restore.busy}
                    onClick={({ currentTarget }) => restore.run(currentTarget)}
                >
                    Restaurar
                </Button>
                <Button size="sm" icon="trash" aria-label={`${purgeLabel} («${title}»)`} onClick={onPurge}>
                    {purgeLabel}
                </Button>
            </div>
        </li>
    );
}

const since = (moment: string) => `En la papelera desde el ${formatDate(moment, { time: true })}`;

export function Trash() {
    const projects = useMethod("library.trash", {}, { changes: ["project"] });
    const pieces = useMethod("library.trashed_pieces", {}, { changes: ["piece", "project"] });
    const [project, setProject] = useState<TrashedProject | null>(null);
    const [piece, setPiece] = useState<TrashedPiece | null>(null);
    async function restoreProject(id: string) {
        await rpc("library.project_undelete", { id });
        notify.ok("Proyecto restaurado");
    }
    async function restorePiece(id: string) {
        await rpc("library.piece_undelete", { id });
        notify.ok("Pieza restaurada");
    }
    return (
        <Panel title="Papelera" flush>
            <Loaded from={projects} label="Cargando…">
                {(trashed) => (
                    <Loaded from={pieces} label="Cargando…">
                        {(trashedPieces) => (
                            <>
                                {trashed.length + trashedPieces.length === 0 && (
                                    <p className="archive-note muted">
                                        La papelera está vacía. Mover un proyecto a la papelera no borra
                                        ningún archivo.
                                    </p>
                                )}
                                <ul ref={oneStop} tabIndex={-1} aria-label="Papelera" className="vm-list">
                                    {trashed.map((item) => (
                                        <Row
                                            key={item.id}
                                            title={item.name}
                                            place={item.root_dir}
                                            note={`${since(item.deleted_at)} · ${
                                                !item.root_present
                                                    ? "la carpeta ya no está en disco"
                                                    : item.incomplete_recordings > 0
                                                      ? `${count(item.incomplete_recordings, "grabación incompleta", "grabaciones incompletas")} en disco`
                                                      : "archivos intactos en disco"
                                            }`}
                                            purgeLabel={
                                                item.root_present
                                                    ? "Eliminar con sus originales…"
                                                    : "Eliminar sin sus archivos…"
                                            }
                                            onRestore={() => restoreProject(item.id)}
                                            onPurge={() => setProject(item)}
                                        />
                                    ))}
                                    {trashedPieces.map((item) => (
                                        <Row
                                            key={item.id}
                                            title={item.title}
                                            place={`${pieceKinds[item.kind].label} · ${item.project_name}`}
                                            note={since(item.deleted_at)}
                                            purgeLabel="Eliminar definitivamente…"
                                            onRestore={() => restorePiece(item.id)}
                                            onPurge={() => setPiece(item)}
                                        />
                                    ))}
                                </ul>
                            </>
                        )}
                    </Loaded>
                )}
            </Loaded>
            {project && <Purge project={project} onClose={() => setProject(null)} />}
            {piece && <PurgePiece piece={piece} onClose={() => setPiece(null)} />}
        </Panel>
    );
}
