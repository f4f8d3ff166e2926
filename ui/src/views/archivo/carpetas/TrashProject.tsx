import { useState } from "react";
import type { Project } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { FormDialog } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";
import { allProjects, describeContents, isSameName } from "../projects";

type Props = { project: Project; onClose: () => void; onTrashed: () => void };

export function TrashProject({ project: { id, name }, onClose, onTrashed }: Props) {
    const [typed, setTyped] = useState("");
    const { data: tree } = useMethod("library.tree", { include_archived: true }, { changes: [] });
    const node = tree && allProjects(tree).find(({ project }) => project.id === id);
    const contents = node && describeContents(node);
    const trash = useAction(async () => {
        const { note } = await rpc("library.project_delete", { id, confirm_name: typed });
        notify.ok("Proyecto en la papelera", note);
        onTrashed();
    });
    return (
        <FormDialog
            open
            danger
            title="Mover el proyecto a la papelera"
            confirmLabel="Mover a la papelera"
            disabled={!isSameName(typed, name)}
            busy={trash.busy}
            onSubmit={trash.run}
            onClose={onClose}
        >
            <Notice
                title="Tus grabaciones originales no se borran"
                body="El proyecto deja de aparecer en la biblioteca, pero Vellamor no toca su carpeta ni sus archivos. Podrás restaurarlo desde «Mantenimiento › Papelera». Eliminar los originales es otra acción, aparte y con doble confirmación."
            />
            {contents && <p>Se lleva consigo {contents}.</p>}
            <Input
                label={`Escribe «${name}» para confirmar`}
                spellCheck={false}
                value={typed}
                onChange={({ target }) => setTyped(target.value)}
            />
        </FormDialog>
    );
}
