import { useState } from "react";
import type { Project } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { FormDialog } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";

type Props = { project: Project; onClose: () => void; onTrashed: () => void };

export function TrashProject({ project: { id, name }, onClose, onTrashed }: Props) {
    const [typed, setTyped] = useState("");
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
            disabled={typed.trim() !== name}
            busy={trash.busy}
            onSubmit={trash.run}
            onClose={onClose}
        >
            <Notice
                title="Tus grabaciones originales no se borran"
                body="El proyecto deja de aparecer en la biblioteca, pero su carpeta y todos sus archivos siguen intactos en disco. Podrás restaurarlo desde «Mantenimiento › Papelera». Eliminar los originales es otra acción, aparte y con doble confirmación."
            />
            <Input
                label={`Escribe «${name}» para confirmar`}
                spellCheck={false}
                value={typed}
                onChange={({ target }) => setTyped(target.value)}
            />
        </FormDialog>
    );
}
