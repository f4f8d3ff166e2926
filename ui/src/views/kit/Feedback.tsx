import type { ReviewStatus } from "../../api/contracts";
import { StatusChip } from "../../features/review/StatusChip";
import { notify } from "../../hooks/notify";
import { Away } from "../../kit/Away";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Checked } from "../../kit/Checked";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Progress, Spinner } from "../../kit/Progress";
import { SaveMark } from "../../kit/SaveMark";
import { reviewStatuses } from "../../labels/review";

const statuses = Object.keys(reviewStatuses) as ReviewStatus[];

export function Feedback() {
    return (
        <>
            <Panel title="Estados de revisión y etiquetas">
                <div className="vm-stack">
                    <div className="vm-row">
                        {statuses.map((status) => (
                            <StatusChip key={status} status={status} />
                        ))}
                        {statuses.map((status) => (
                            <StatusChip key={status} status={status} compact />
                        ))}
                    </div>
                    <div className="vm-row">
                        <Badge>Neutra</Badge>
                        <Badge tone="accent" icon="bulb">
                            Nueva
                        </Badge>
                        <Badge tone="outline">Preprint</Badge>
                    </div>
                </div>
            </Panel>
            <Panel title="Avisos en su sitio">
                <div className="vm-stack">
                    <Notice
                        title="No hay permisos permanentes"
                        body="Vellamor te pedirá permiso antes de cada envío, mostrando el texto."
                    />
                    <Checked title="No se han detectado datos personales" unseen={[]} />
                    <Checked
                        title="No se han detectado datos personales"
                        unseen={["la imagen de la grabación"]}
                    />
                    <Notice
                        tone="warn"
                        role="status"
                        title="No se ha podido consultar la fuente"
                        body="El servicio no responde."
                        recovery="Vuelve a intentarlo dentro de unos minutos."
                        action={<Button size="sm">Reintentar</Button>}
                    />
                    <Away
                        title="La grabación no está en su sitio"
                        place="/media/marta/Vídeos"
                        look={() => Promise.resolve()}
                    />
                    <Notice
                        tone="block"
                        role="status"
                        title="1 posible dato personal en este contenido"
                        body="Corrige el texto o indica qué es."
                    />
                </div>
            </Panel>
            <Panel title="Avisos que pasan">
                <div className="vm-row">
                    <Button onClick={() => notify.info("Copiado al portapapeles")}>Información</Button>
                    <Button onClick={() => notify.ok("Clave guardada", "No se volverá a mostrar.")}>
                        Hecho
                    </Button>
                    <Button
                        onClick={() =>
                            notify.warn("No se ha podido guardar", "Queda poco espacio en el disco.")
                        }
                    >
                        Atención
                    </Button>
                    <Button
                        onClick={() =>
                            notify.block("Envío detenido", "El texto parece identificar a un paciente.")
                        }
                    >
                        Bloqueo
                    </Button>
                </div>
            </Panel>
            <Panel title="Progreso">
                <div className="vm-stack">
                    <Progress label="Transcripción" value={0.62} />
                    <Progress label="En cola" />
                    <Spinner label="Cargando…" />
                    <div className="vm-row">
                        {(["waiting", "saving", "saved", "failed"] as const).map((state) => (
                            <SaveMark key={state} state={state} onRetry={() => {}} />
                        ))}
                    </div>
                </div>
            </Panel>
        </>
    );
}
