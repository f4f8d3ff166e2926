import { Link } from "react-router";
import type { TaskRoute } from "../../api/contracts";
import { CLOUD, findCloud, useProviderState, useProviders, useTaskRoutes } from "../../features/ai/providers";
import { Badge } from "../../kit/Badge";
import { buttonClass } from "../../kit/Button";
import { Icon } from "../../kit/Icon";
import { Loaded } from "../../kit/Loaded";
import { Panel } from "../../kit/Page";
import { Table } from "../../kit/Table";
import { addresses } from "../../labels/addresses";
import { aiTasks, aiTiers, isUsedTask } from "../../labels/ai";
import { labelOf } from "../../labels/codes";
import { ProviderAccess } from "./ProviderAccess";

function Connection() {
    const providers = useProviders();
    const cloud = findCloud(providers.data ?? []);
    const state = useProviderState(cloud);
    return (
        <Panel
            title={
                <span className="vm-row">
                    Conexión
                    {cloud && <Badge tone={state.tone}>{state.label}</Badge>}
                </span>
            }
            description="Con tu clave, Vellamor Cloud transcribe tus grabaciones, y redacta y contrasta textos contigo. Sin ella sigues trabajando con plantillas y reglas."
        >
            <Loaded from={providers} label="Comprobando la conexión…">
                {() => cloud && <ProviderAccess provider={cloud} />}
            </Loaded>
        </Panel>
    );
}

function serverOf({ provider_id: id, provider_label: label, ready }: TaskRoute) {
    if (!id) return "Sin conexión (plantillas y reglas)";
    if (id !== CLOUD) return `${label || "Otro proveedor"} (configuración avanzada)`;
    return ready ? "Vellamor Cloud" : "Vellamor Cloud (sin conectar: plantillas y reglas)";
}

function levelOf({ provider_id: id, model }: TaskRoute) {
    return (id === CLOUD ? labelOf(aiTiers, model ?? "") : model) || "—";
}

function Tasks() {
    return (
        <Panel
            flush
            title="Qué hace Vellamor Cloud"
            description="Cada tarea usa un nivel de modelo según lo que necesita: rápido para extraer y clasificar, equilibrado para redactar y máxima calidad para contrastar afirmaciones. Modelos servidos por el proveedor configurado por Vellamor."
        >
            <Loaded from={useTaskRoutes()} label="Cargando tareas…">
                {(routes) => (
                    <Table columns={["Tarea", "Quién la atiende", "Nivel"]}>
                        {routes
                            .filter(({ task }) => isUsedTask(task))
                            .map((route) => (
                                <tr key={route.task}>
                                    <td>{aiTasks[route.task]}</td>
                                    <td>{serverOf(route)}</td>
                                    <td>{levelOf(route)}</td>
                                </tr>
                            ))}
                    </Table>
                )}
            </Loaded>
        </Panel>
    );
}

function WhatIsSent() {
    const host = findCloud(useProviders().data ?? [])?.host;
    return (
        <Panel title="Qué se envía">
            <ul className="ajustes-facts">
                <li>
                    <Icon name="text" />
                    <span>
                        El texto con el que trabajas va al servidor de Vellamor Cloud
                        {host && (
                            <>
                                {" ("}
                                <span className="mono">{host}</span>)
                            </>
                        )}
                        , que lo pasa a su proveedor de modelos y no guarda el contenido.
                    </span>
                </li>
                <li>
                    <Icon name="mic" />
                    <span>
                        Si transcribes en la nube se envía el audio, nunca el vídeo. La transcripción en este
                        equipo se elige en{" "}
                        <Link to={addresses.settings("modelos")}>Ajustes › Transcripción</Link>.
                    </span>
                </li>
                <li>
                    <Icon name="shieldCheck" />
                    <span>
                        Antes de cada envío se buscan en el texto datos que identifiquen a un paciente y se te
                        avisa. Es una ayuda, no una garantía.
                    </span>
                </li>
            </ul>
        </Panel>
    );
}

export function Cloud() {
    return (
        <>
            <Connection />
            <Tasks />
            <WhatIsSent />
            <Panel
                title="Configuración avanzada"
                description="Si prefieres usar tu propia clave de un proveedor de modelos, o cambiar qué atiende cada tarea, hazlo en «Otros proveedores» (ajuste avanzado)."
            >
                <Link className={buttonClass()} to={addresses.settings("proveedores")}>
                    Abrir «Otros proveedores»
                </Link>
            </Panel>
        </>
    );
}
