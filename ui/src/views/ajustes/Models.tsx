import { useState } from "react";
import { rpc } from "../../api/rpc";
import { DownloadState, downloadModel, type Model, useDownload } from "../../features/models/download";
import { isActive } from "../../hooks/jobs";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { ConfirmDialog, FormDialog } from "../../kit/Dialog";
import { formatSize } from "../../kit/format";
import { Terms } from "../../kit/Terms";
import { Checkbox } from "../../kit/Toggle";

const MEBIBYTE = 1024 * 1024;

type Closing = { model: Model; onClose: () => void };

function DownloadDialog({ model, onClose }: Closing) {
    const [agreed, setAgreed] = useState(false);
    const download = useAction(async () => {
        await downloadModel(model.id);
        onClose();
    });
    return (
        <FormDialog
            open
            wide
            title={`Descargar ${model.label}`}
            confirmLabel="Descargar"
            disabled={!agreed}
            busy={download.busy}
            onSubmit={download.run}
            onClose={onClose}
        >
            <p>
                Vellamor va a conectarse a <strong>{model.origin_host}</strong> para descargar este archivo.
                No se envía ningún dato tuyo, y la descarga queda anotada en el registro de salida.
            </p>
            <dl className="ajustes-source">
                <dt>Dirección exacta</dt>
                <dd className="mono">{model.url}</dd>
                <dt>Tamaño</dt>
                <dd>{formatSize(model.size_bytes)}</dd>
                <dt>Licencia</dt>
                <dd>{model.license}</dd>
                <dt>Huella esperada (SHA-256)</dt>
                <dd className="mono">{model.sha256}</dd>
            </dl>
            <p className="muted">
                Si el archivo descargado no coincide con esa huella, se descarta y no se instala.
            </p>
            <Checkbox
                label="He revisado el origen, el tamaño, la licencia y la huella, y autorizo la descarga."
                checked={agreed}
                onCheckedChange={setAgreed}
            />
        </FormDialog>
    );
}

function DeleteDialog({ model, onClose }: Closing) {
    const remove = useAction(async () => {
        await rpc("analysis.model_delete", { id: model.id });
        onClose();
        notify.ok(`${model.label} eliminado`, "Puedes volver a descargarlo cuando quieras.");
    });
    return (
        <ConfirmDialog
            open
            danger
            title={`Eliminar ${model.label}`}
            confirmLabel="Eliminar modelo"
            busy={remove.busy}
            onConfirm={remove.run}
            onClose={onClose}
        >
            <p>
                Se borrará el archivo del modelo ({formatSize(model.size_bytes)}) de este equipo. Tus
                grabaciones y transcripciones no se tocan.
                {model.is_default &&
                    " Es el modelo predeterminado: si no queda otro instalado, no podrás transcribir hasta descargar uno."}
            </p>
        </ConfirmDialog>
    );
}

function ModelActions({ model }: { model: Model }) {
    const [dialog, setDialog] = useState<"download" | "delete" | null>(null);
    const close = () => setDialog(null);
    const verify = useAction(async () => {
        if (await rpc("analysis.model_verify", { id: model.id }))
            notify.ok(`${model.label}: archivo íntegro`, "Su huella coincide con la del catálogo.");
        else
            notify.block(
                `${model.label}: el archivo no coincide con su huella`,
                "Elimínalo y vuelve a descargarlo.",
            );
    });
    const choose = useAction(async () => {
        await rpc("analysis.model_set_default", { id: model.id });
        notify.ok(`${model.label} es ahora el modelo predeterminado`);
    });
    const busy = verify.busy || choose.busy;
    return (
        <div className="vm-row">
            {!model.installed && (
                <Button
                    icon="download"
                    variant={model.recommended ? "primary" : "secondary"}
                    aria-label={`Descargar ${model.label}…`}
                    onClick={() => setDialog("download")}
                >
                    Descargar…
                </Button>
            )}
            {model.installed && (
                <>
                    {model.purpose === "ASR" && !model.is_default && (
                        <Button disabled={busy} busy={choose.busy} onClick={choose.run}>
                            Usar por defecto
                        </Button>
                    )}
                    <Button disabled={busy} busy={verify.busy} onClick={verify.run}>
                        Verificar
                    </Button>
                    {!model.read_only && (
                        <Button icon="trash" disabled={busy} onClick={() => setDialog("delete")}>
                            Eliminar
                        </Button>
                    )}
                </>
            )}
            {dialog === "download" && <DownloadDialog model={model} onClose={close} />}
            {dialog === "delete" && <DeleteDialog model={model} onClose={close} />}
        </div>
    );
}

function ModelRow({ model }: { model: Model }) {
    const download = useDownload(model.id);
    return (
        <li className="vm-stack">
            <div>
                <div className="vm-row">
                    <h3>{model.label}</h3>
                    {model.installed && (
                        <Badge tone="accent" icon="check">
                            Instalado
                        </Badge>
                    )}
                    {model.is_default && <Badge tone="accent">Predeterminado</Badge>}
                    {model.recommended && <Badge tone="outline">Recomendado para este equipo</Badge>}
                    {model.read_only && <Badge tone="outline">Carpeta compartida</Badge>}
                </div>
                <p className="muted">{model.note}</p>
            </div>
            <Terms
                items={[
                    ["Tamaño", formatSize(model.size_bytes)],
                    ["Memoria aprox.", formatSize(model.ram_mib * MEBIBYTE)],
                    ["Origen", model.origin_host],
                ]}
            />
            <p className="muted ajustes-hash">
                Licencia {model.license}
                <br />
                SHA-256 <span className="mono">{model.sha256}</span>
            </p>
            <DownloadState model={model} download={download} />
            {!(download && isActive(download)) && <ModelActions model={model} />}
        </li>
    );
}

export function ModelRows({ models }: { models: Model[] }) {
    return (
        <ul className="ajustes-models">
            {models.map((model) => (
                <ModelRow key={model.id} model={model} />
            ))}
        </ul>
    );
}
