import { useState } from "react";
import type { ProjectFetchResult } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { FolderField } from "../../../features/files/FolderField";
import { resultOf } from "../../../hooks/jobs";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { FormDialog } from "../../../kit/Dialog";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";

// Copies what the project lacks and the folder has.
async function fetchFrom(id: string, folder: string) {
    const job = await rpc("library.project_fetch", { id, folder });
    const { copied, conflicts, incomplete } = await resultOf<ProjectFetchResult>(job);
    const told = [`${count(copied, "archivo copiado", "archivos copiados")} a la carpeta del proyecto.`];
    if (conflicts.length > 0)
        told.push(
            `${count(conflicts.length, "ya existía con otro contenido y no se ha", "ya existían con otro contenido y no se han")} sobrescrito.`,
        );
    if (incomplete > 0)
        told.push(
            `A ${count(incomplete, "grabación", "grabaciones")} le${incomplete === 1 ? "" : "s"} siguen faltando archivos.`,
        );
    if (told.length === 1 && copied === 0)
        notify.info(
            "No se ha copiado nada",
            "En esa carpeta no hay ningún archivo que le falte al proyecto.",
        );
    else if (told.length === 1) notify.ok("Archivos recuperados", told[0]);
    else
        notify.warn(
            copied > 0 ? "Archivos recuperados en parte" : "No se ha recuperado nada",
            told.join(" "),
        );
}

export function MissingFolder({ id }: { id: string }) {
    const [folder, setFolder] = useState("");
    const [inCopy, setInCopy] = useState("");
    const fetching = useAction(async () => {
        await fetchFrom(id, inCopy);
        setInCopy("");
    });
    const [foreign, setForeign] = useState("");
    async function link(chosen: string, takesOver: boolean) {
        await rpc("library.project_relocate", { id, new_root: chosen, takes_over: takesOver });
        notify.ok("Proyecto enlazado con su nueva carpeta");
    }
    const takingOver = useAction(async () => {
        await link(foreign, true);
        setForeign("");
    });
    async function relocate(chosen: string) {
        if (await rpc("library.copy_around", { dir: chosen })) setInCopy(chosen);
        else if (await rpc("library.is_of_other_library", { dir: chosen })) setForeign(chosen);
        else await link(chosen, false);
    }
    return (
        <>
            <Notice
                tone="warn"
                title="La carpeta del proyecto no está en disco"
                body="Si está en un disco externo, conéctalo. Si la has movido o renombrado, enlázala de nuevo. Los datos del proyecto siguen en la biblioteca."
                action={
                    <FolderField
                        label="Ruta de la carpeta movida"
                        placeholder="/ruta/a/la/carpeta"
                        choose="Elegir la carpeta nueva…"
                        value={folder}
                        onChange={setFolder}
                        action={{ label: "Enlazar", run: relocate }}
                    />
                }
            />
            {inCopy && (
                <FormDialog
                    open
                    title="Esa carpeta es parte de una copia de seguridad"
                    confirmLabel="Restaurar desde ahí"
                    busy={fetching.busy}
                    onSubmit={fetching.run}
                    onClose={() => setInCopy("")}
                >
                    <p>
                        Si el proyecto trabajara en ella, la copia dejaría de serlo. En su lugar, Vellamor
                        puede copiar sus archivos a una carpeta nueva del proyecto; la copia queda como está.
                    </p>
                </FormDialog>
            )}
            {foreign && (
                <FormDialog
                    open
                    title="Esa carpeta es de un proyecto que esta biblioteca no conoce"
                    confirmLabel="Enlazarla con este proyecto"
                    busy={takingOver.busy}
                    onSubmit={takingOver.run}
                    onClose={() => setForeign("")}
                >
                    <p>
                        Puede ser de otro equipo, o de un proyecto que borraste. Si la enlazas, pasa a ser la
                        carpeta de este proyecto, y la otra biblioteca dejará de encontrar en ella el suyo.
                    </p>
                </FormDialog>
            )}
        </>
    );
}

// After a copy without media, or when somebody has deleted them.
export function MissingRecordings({ id, missing }: { id: string; missing: number }) {
    const [folder, setFolder] = useState("");
    return (
        <Notice
            tone="warn"
            title={count(missing, "grabación no está en disco", "grabaciones no están en disco")}
            body="Si conservas la carpeta antigua del proyecto, o una copia completa, Vellamor copia de ella los archivos que faltan."
            action={
                <FolderField
                    label="Carpeta en la que están"
                    placeholder="/ruta/a/la/carpeta"
                    choose="Elegir la carpeta en la que están…"
                    value={folder}
                    onChange={setFolder}
                    action={{ label: "Copiar lo que falta", run: (chosen) => fetchFrom(id, chosen) }}
                />
            }
        />
    );
}
