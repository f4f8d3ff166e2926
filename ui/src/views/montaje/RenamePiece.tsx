import { useState } from "react";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { IconButton } from "../../kit/Button";
import { FormDialog } from "../../kit/Dialog";
import { Input } from "../../kit/Field";
import type { OpenList } from "./editing/openList";

export function RenamePiece({ open }: { open: OpenList }) {
    const { piece_id: id, title } = open.list;
    const [name, setName] = useState<string | null>(null);
    const rename = useAction(async () => {
        await open.save();
        await rpc("library.piece_update", { id, patch: { title: name } });
        setName(null);
    });
    return (
        <>
            <IconButton size="sm" icon="pen" label="Cambiar el título" onClick={() => setName(title)} />
            <FormDialog
                open={name !== null}
                title="Cambiar el título de la pieza"
                confirmLabel="Cambiar"
                disabled={!name?.trim()}
                busy={rename.busy}
                onSubmit={rename.run}
                onClose={() => setName(null)}
            >
                <Input
                    label="Título"
                    hint="Así se llaman también sus archivos. Si está aprobada, habrá que volver a firmarla."
                    maxLength={200}
                    value={name ?? ""}
                    onChange={({ target }) => setName(target.value)}
                />
            </FormDialog>
        </>
    );
}
