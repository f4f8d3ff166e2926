import { useState } from "react";
import type { AiTask, ProviderEntry, TaskRoute } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { CLOUD, isReady, useProviderState, useProviders, useTaskRoutes } from "../../features/ai/providers";
import { notify } from "../../hooks/notify";
import { useShell } from "../../hooks/program";
import { holdForm } from "../../hooks/unsaved";
import { useAction } from "../../hooks/useAction";
import { useKept } from "../../hooks/useKept";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Combobox } from "../../kit/Combobox";
import { ConfirmDialog } from "../../kit/Dialog";
import { takeFocus } from "../../kit/focus";
import { count } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { Panel } from "../../kit/Page";
import { Table } from "../../kit/Table";
import { forgetUnread } from "../../kit/unread";
import { aiProviderKinds, aiTasks, aiTiers, isUsedTask } from "../../labels/ai";
import { labelOf } from "../../labels/codes";
import { ProviderAccess } from "./ProviderAccess";
import { ProviderEditor } from "./ProviderEditor";
import { formOf, newForm, PROVIDER_FORM, type ProviderForm } from "./providerForm";

function StateBadge({ provider }: { provider: ProviderEntry }) {
    const { label, tone } = useProviderState(provider);
    if (isReady(provider)) return <Badge tone={tone}>{label}</Badge>;
    return (
        <Badge tone={provider.config.enabled ? "warn" : "outline"}>
            {provider.config.enabled ? "Falta la clave" : "Desactivado"}
        </Badge>
    );
}

function tasksOf(amount: number) {
    return amount === 0 ? "sin tareas asignadas" : count(amount, "tarea asignada", "tareas asignadas");
}

type CardProps = { provider: ProviderEntry; onEdit: () => void };

function ProviderCard({ provider, onEdit }: CardProps) {
    const { config, capabilities, host, loopback } = provider;
    const [isRemoving, setIsRemoving] = useState(false);
    const remove = useAction(async () => {
        await rpc("ai.provider_delete", { provider_id: config.id });
        setIsRemoving(false);
        notify.ok("Proveedor eliminado", "Su clave también se ha eliminado.");
    });
    return (
        <li className="ajustes-provider">
            <h3 className="vm-row">
                {config.label}
                <Badge>{aiProviderKinds[config.kind]}</Badge>
                <StateBadge provider={provider} />
            </h3>
            <p>
                <span className="mono">{host}</span> · modelo general {config.model} ·{" "}
                {tasksOf(config.tasks.length)}
            </p>
            <p className="ajustes-note">
                {capabilities.data_handling_note}
                {capabilities.data_policy_url && ` Política del proveedor: ${capabilities.data_policy_url}`}
            </p>
            {loopback && (
                <p className="ajustes-note">
                    Destino local (http://localhost): solo funciona en el modo de desarrollo.
                </p>
            )}
            <ProviderAccess provider={provider}>
                <Button onClick={onEdit}>Editar</Button>
                <Button variant="danger" onClick={() => setIsRemoving(true)}>
                    Eliminar
                </Button>
            </ProviderAccess>
            <ConfirmDialog
                danger
                open={isRemoving}
                title={`¿Eliminar «${config.label}»?`}
                confirmLabel="Eliminar proveedor"
                busy={remove.busy}
                onConfirm={remove.run}
                onClose={() => setIsRemoving(false)}
            >
                Se eliminarán su configuración, su clave y, si ningún otro proveedor lo usa, su destino de
                red. Las tareas que atendía pasarán a funcionar sin conexión, con plantillas y reglas. No
                afecta a tus proyectos.
            </ConfirmDialog>
        </li>
    );
}

function OwnProviders() {
    const given = useProviders();
    const keychain = useShell(({ boot }) => boot?.platform.capabilities.find(({ id }) => id === "keychain"));
    const [form, setForm] = useKept<ProviderForm | null>(PROVIDER_FORM, null);
    const [wasOpen, setWasOpen] = useState(false);
    const add = useAction(async () => setForm(await newForm("MISTRAL")));
    function close() {
        holdForm(PROVIDER_FORM, false);
        forgetUnread(PROVIDER_FORM);
        setForm(null);
        setWasOpen(true);
    }
    function change(changes: Partial<ProviderForm>) {
        holdForm(PROVIDER_FORM, true);
        setForm((last) => last && { ...last, ...changes });
    }
    if (form) return <ProviderEditor form={form} change={change} onClose={close} />;
    return (
        <Panel
            flush
            title="Proveedores con clave propia"
            description={keychain?.note}
            actions={
                <Button ref={wasOpen ? takeFocus : undefined} icon="plus" busy={add.busy} onClick={add.run}>
                    Añadir proveedor
                </Button>
            }
        >
            <Loaded from={given} label="Cargando proveedores…">
                {(providers) => {
                    const own = providers.filter(({ config }) => config.id !== CLOUD);
                    if (own.length === 0)
                        return (
                            <Notice
                                title="No has añadido ningún proveedor propio"
                                body="No lo necesitas para usar Vellamor. Añade uno solo si quieres trabajar con tu cuenta en un proveedor de modelos."
                            />
                        );
                    return (
                        <ul>
                            {own.map((provider) => (
                                <ProviderCard
                                    key={provider.config.id}
                                    provider={provider}
                                    onEdit={() => setForm(formOf(provider))}
                                />
                            ))}
                        </ul>
                    );
                }}
            </Loaded>
        </Panel>
    );
}

const states = {
    none: "Sin conexión",
    ready: "En la nube",
    unready: "Sin conectar o desactivado: plantillas y reglas",
    refused: "Ha rechazado la clave: no responderá",
};

function stateOf({ provider_id: id, ready }: TaskRoute, providers: ProviderEntry[]) {
    if (!id) return states.none;
    if (providers.some(({ config, key_refused: isRefused }) => config.id === id && isRefused))
        return states.refused;
    return ready ? states.ready : states.unready;
}

function Route({ route, providers }: { route: TaskRoute; providers: ProviderEntry[] }) {
    const assign = useAction((task: AiTask, id: string) =>
        rpc("ai.task_assign", { task, provider_id: id || undefined }),
    );
    const options = providers.map(({ config }) => ({ value: config.id, label: config.label }));
    return (
        <tr>
            <td>{aiTasks[route.task]}</td>
            <td>
                <Combobox
                    hideLabel
                    label={`Proveedor para ${aiTasks[route.task]}`}
                    options={[{ value: "", label: "Sin conexión (plantillas y reglas)" }, ...options]}
                    value={route.provider_id ?? ""}
                    disabled={assign.busy}
                    onChange={(id) => assign.run(route.task, id)}
                />
            </td>
            <td>{route.model ? labelOf(aiTiers, route.model) : "—"}</td>
            <td className="muted">{stateOf(route, providers)}</td>
        </tr>
    );
}

function Routes() {
    const { data: providers = [] } = useProviders();
    const routes = useTaskRoutes();
    if (providers.length === 0) return null;
    return (
        <Panel
            flush
            title="Qué hace cada tarea"
            description="Por defecto todas las tareas usan Vellamor Cloud. Aquí puedes asignar una tarea a otro proveedor o dejarla sin conexión: entonces usa las plantillas y reglas de Vellamor."
        >
            <Loaded from={routes} label="Cargando reparto de tareas…">
                {(routes) => (
                    <Table columns={["Tarea", "Proveedor", "Modelo", "Estado"]}>
                        {routes
                            .filter(({ task }) => isUsedTask(task))
                            .map((route) => (
                                <Route key={route.task} route={route} providers={providers} />
                            ))}
                    </Table>
                )}
            </Loaded>
        </Panel>
    );
}

export function Providers() {
    return (
        <>
            <OwnProviders />
            <Routes />
        </>
    );
}
