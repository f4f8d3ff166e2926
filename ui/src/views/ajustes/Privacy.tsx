import { type ReactNode, useState } from "react";
import type { EgressCategory, EgressLogEntry, EgressVerdict } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { shellStore, useShell } from "../../hooks/program";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { formatDate, formatSize } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import type { IconName } from "../../kit/icons";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { ScrollArea, Table } from "../../kit/Table";
import { Switch } from "../../kit/Toggle";
import { Detector } from "./Detector";
import { Permissions } from "./Permissions";

const purposes: Record<EgressCategory, string> = {
    BIBLIOGRAPHY: "Consultas bibliográficas",
    AI_TEXT: "Texto a servicios de IA en la nube",
    MODEL_DOWNLOAD: "Descarga de modelos locales",
    AUDIO_TRANSCRIPTION: "Audio al servicio de transcripción de Vellamor",
};

const verdicts: Record<EgressVerdict, { label: string; icon: IconName; tone: string }> = {
    ALLOWED: { label: "Permitida", icon: "check", tone: "ok" },
    BLOCKED_HOST: { label: "Bloqueada: destino no permitido", icon: "octagon", tone: "review" },
    BLOCKED_CONTENT_TYPE: { label: "Bloqueada: no era texto", icon: "octagon", tone: "review" },
    BLOCKED_PRIVACY: { label: "Detenida: posibles datos de pacientes", icon: "octagon", tone: "review" },
    BLOCKED_NO_CONSENT: { label: "Bloqueada: sin autorización", icon: "octagon", tone: "review" },
    BLOCKED_OFFLINE_MODE: { label: "Bloqueada: modo sin conexión", icon: "wifiOff", tone: "muted" },
    BLOCKED_SCHEME: { label: "Bloqueada: no iba cifrada", icon: "octagon", tone: "review" },
};

const useEgressStatus = () =>
    useMethod("egress.status", {}, { changes: ["connection", "ai_provider"], isFleeting: true });

function Connection() {
    const offlineMode = useShell((state) => state.offlineMode);
    const [wanted, setWanted] = useState(offlineMode);
    const change = useAction(async (offline: boolean) => {
        setWanted(offline);
        await rpc("egress.set_offline", { offline });
        shellStore.setState({ offlineMode: offline });
    });
    return (
        <Panel title="Conexión">
            <Switch
                label="Modo sin conexión"
                description="Con el modo activado Vellamor no se conecta a nada: ni Vellamor Cloud, ni bibliografía, ni descargas. Siguen funcionando la grabación, el montaje, las plantillas y las reglas. Ojo: sin conexión no verás retractaciones ni novedades posteriores a la última comprobación."
                checked={change.busy ? wanted : offlineMode}
                disabled={change.busy}
                onCheckedChange={change.run}
            />
        </Panel>
    );
}

function AllowedHosts() {
    return (
        <Panel
            flush
            title="Destinos permitidos"
            description="Cualquier otra dirección se bloquea. Vellamor Cloud viene configurado; los demás destinos de IA aparecen al añadir un proveedor propio y desaparecen al eliminarlo."
        >
            <Loaded from={useEgressStatus()} label="Cargando destinos…">
                {({ allowed_hosts: hosts }) => (
                    <Table columns={["Destino", "Para qué se usa"]}>
                        {hosts.map(({ host, category }) => (
                            <tr key={`${host} ${category}`}>
                                <td className="mono">{host.startsWith(".") ? `*${host}` : host}</td>
                                <td>{purposes[category]}</td>
                            </tr>
                        ))}
                    </Table>
                )}
            </Loaded>
        </Panel>
    );
}

// Lets a long text without blanks go on in the next line after a slash or a point.
function breakable(text: string) {
    return text.split(/(?<=[/.])/).reduce<ReactNode>(
        (before, part) => (
            <>
                {before}
                <wbr />
                {part}
            </>
        ),
        null,
    );
}

// The words of a search are part of its address, which is never stored whole.
const SEARCH = /(?:search[^/]*|\/works)\/?$/;

function sentBy({ category, path, request_bytes: bytes, verdict }: EgressLogEntry) {
    if (bytes > 0) return `${formatSize(bytes)} de ${category === "AUDIO_TRANSCRIPTION" ? "audio" : "texto"}`;
    if (category !== "BIBLIOGRAPHY" || verdict !== "ALLOWED") return "Nada";
    return SEARCH.test(path) ? "Las palabras de la búsqueda" : "De qué artículo o autor se trata";
}

// What the other side has answered, where it gave nothing.
function failureOf(status: number) {
    if (status === 404 || status === 410) return "pero la página no existe";
    if (status === 429) return "pero el servicio pide esperar";
    return status >= 500 ? "pero el servicio ha fallado" : "pero el servicio la ha rechazado";
}

function LogRow({ record }: { record: EgressLogEntry }) {
    const { label, icon, tone } = verdicts[record.verdict];
    return (
        <tr className="ajustes-log">
            <td>{formatDate(record.at, { time: true })}</td>
            <td>
                <span
                    className="ajustes-verdict"
                    style={{ "--tone": `var(--${tone})` } as React.CSSProperties}
                >
                    <Icon name={icon} size={14} />
                    {label}
                    {record.status !== null && record.status >= 400 && `, ${failureOf(record.status)}`}
                </span>
            </td>
            <td className="mono">{breakable(record.host)}</td>
            <td className="mono">{breakable(record.path)}</td>
            <td>{sentBy(record)}</td>
            <td>{purposes[record.category]}</td>
        </tr>
    );
}

function Log() {
    const status = useEgressStatus();
    const refresh = useAction(() => status.refetch());
    return (
        <Panel
            flush
            title="Registro de salida"
            description="Últimas conexiones y bloqueos. No guarda contenidos, parámetros ni claves: solo destino, ruta, tamaño y resultado."
            actions={
                <Button size="sm" icon="refresh" busy={refresh.busy} onClick={refresh.run}>
                    Actualizar
                </Button>
            }
        >
            <Loaded from={status} label="Cargando registro…">
                {({ recent }) =>
                    recent.length === 0 ? (
                        <Notice title="Vellamor todavía no se ha conectado a nada desde este equipo" />
                    ) : (
                        <ScrollArea label="Registro de salida" maxHeight="26rem">
                            <Table
                                columns={["Cuándo", "Resultado", "Destino", "Ruta", "Enviado", "Para qué"]}
                            >
                                {recent.map((record) => (
                                    <LogRow key={record.id} record={record} />
                                ))}
                            </Table>
                        </ScrollArea>
                    )
                }
            </Loaded>
        </Panel>
    );
}

export function Privacy() {
    return (
        <>
            <Connection />
            <AllowedHosts />
            <Permissions />
            <Log />
            <Detector />
        </>
    );
}
