import { useState } from "react";
import type { BackupRestoreResult, BackupSummary } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { FormDialog } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";
import { Checkbox } from "../../../kit/Toggle";

const WORD = "RESTAURAR";

type Props = { copy: BackupSummary; onClose: () => void; onRestored: (result: BackupRestoreResult) => void };

export function RestoreCopy({ copy, onClose, onRestored }: Props) {
    const [typed, setTyped] = useState("");
    const [withMedia, setWithMedia] = useState(copy.include_media);
    const restore = useAction(async () => {
        const result = await rpc("library.backup_restore", {
            dir: copy.dir,
            restore_media: withMedia,
            confirm: typed,
        });
        notify.ok(
            "Biblioteca restaurada",
            `Se guardó antes una copia del estado anterior en ${result.safety_backup_dir}`,
        );
        onRestored(result);
    });
    return (
        <FormDialog
            open
            danger
            title="Restaurar copia de seguridad"
            confirmLabel="Restaurar"
            disabled={typed.trim() !== WORD}
            busy={restore.busy}
            onSubmit={restore.run}
            onClose={onClose}
        >
            <Notice
                tone="warn"
                title="Se sustituirán los datos actuales de la biblioteca"
                body="Antes se comprueba que la copia está intacta y se guarda otra de lo que tienes ahora. El registro de auditoría y el de red de esta instalación no se sustituyen. Ningún archivo de medios existente se sobrescribe."
            />
            {copy.include_media ? (
                <Checkbox
                    label="Copiar también las carpetas de proyecto que falten"
                    checked={withMedia}
                    onCheckedChange={setWithMedia}
                />
            ) : (
                <p className="muted">
                    Esta copia no incluye medios. Los proyectos que no estén en este equipo reciben una
                    carpeta nueva, en la que puedes seguir grabando; sus grabaciones antiguas aparecerán como
                    referencias rotas hasta que copies sus archivos.
                </p>
            )}
            <Input
                label={`Escribe ${WORD} para confirmar`}
                spellCheck={false}
                value={typed}
                onChange={({ target }) => setTyped(target.value)}
            />
        </FormDialog>
    );
}
