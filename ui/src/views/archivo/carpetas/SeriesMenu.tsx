import { useState } from "react";
import type { Series } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { IconButton } from "../../../kit/Button";
import { ConfirmDialog, FormDialog } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { Menu } from "../../../kit/Menu";

function Rename({ series, onClose }: { series: Series; onClose: () => void }) {
    const [name, setName] = useState(series.name);
    const rename = useAction(async () => {
        await rpc("library.series_update", { id: series.id, name, description: series.description });
        onClose();
    });
    return (
        <FormDialog
            open
            title="Renombrar la serie"
            confirmLabel="Renombrar"
            disabled={!name.trim()}
            busy={rename.busy}
            onSubmit={rename.run}
            onClose={onClose}
        >
            <Input label="Nombre" value={name} onChange={({ target }) => setName(target.value)} />
        </FormDialog>
    );
}

export function SeriesMenu({ series }: { series: Series }) {
    const [dialog, setDialog] = useState<"rename" | "remove" | null>(null);
    const close = () => setDialog(null);
    const remove = useAction(async () => {
        await rpc("library.series_delete", { id: series.id });
        notify.ok("Serie eliminada", "Sus proyectos siguen en la línea editorial.");
        close();
    });
    const label = `Acciones de la serie «${series.name}»`;
    return (
        <>
            <Menu
                label={label}
                button={<IconButton size="sm" icon="more" label={label} />}
                items={[
                    { label: "Renombrar…", icon: "pen", run: () => setDialog("rename") },
                    { label: "Eliminar…", icon: "trash", danger: true, run: () => setDialog("remove") },
                ]}
            />
            {dialog === "rename" && <Rename series={series} onClose={close} />}
            <ConfirmDialog
                open={dialog === "remove"}
                danger
                title={`Eliminar la serie «${series.name}»`}
                confirmLabel="Eliminar serie"
                busy={remove.busy}
                onConfirm={remove.run}
                onClose={close}
            >
                <p>Sus proyectos no se borran: se quedan en la línea editorial, sin serie.</p>
            </ConfirmDialog>
        </>
    );
}
