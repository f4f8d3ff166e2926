import type { GuardianAlert, GuardianCheckSummary, GuardianOverview } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { resultOf } from "../../../hooks/jobs";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { moreOf } from "../../../hooks/useFirst";
import { useIsRunning } from "../../../hooks/useJob";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Combobox } from "../../../kit/Combobox";
import { count, formatDate } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { oneStop } from "../../../kit/listStops";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { Switch } from "../../../kit/Toggle";
import { AlertCard } from "./AlertCard";
import { useOverview, useWatches } from "./overview";
import { Watches } from "./Watches";
import "./guardian.css";

const frequencies = [
    { value: "6", label: "Cada 6 horas" },
    { value: "24", label: "Cada día" },
    { value: "168", label: "Cada semana" },
];

const gapsOf = ({ partial, offline, refused, not_found: unknown }: GuardianCheckSummary) =>
    [
        partial > 0 && `${partial} sin respuesta de PubMed o Crossref, que informan de las retractaciones`,
        offline > 0 && `${offline} sin conexión`,
        unknown > 0 && `${count(unknown, "número", "números")} que ningún servicio conoce`,
        refused > 0 && `${count(refused, "consulta", "consultas")} que PubMed no acepta`,
    ].filter((gap) => gap !== false);

function tellSummary(summary: GuardianCheckSummary) {
    const { checked, partial, offline, refused, not_found: unknown, new_alerts: alerts } = summary;
    const known = checked - unknown;
    const missing = gapsOf(summary);
    if (checked + partial + offline + refused === 0)
        notify.info("No había nada que comprobar", "Todas las vigilancias están desactivadas.");
    else if (known + partial + alerts === 0)
        notify.warn(
            "No se ha podido comprobar nada",
            offline > 0
                ? "Sin conexión con los proveedores. Cada vigilancia conserva la fecha de su última comprobación."
                : "Revisa cómo están escritas tus vigilancias: los servicios no las conocen o no las aceptan.",
        );
    else
        (missing.length > 0 ? notify.warn : notify.ok)(
            alerts > 0
                ? count(alerts, "alerta nueva", "alertas nuevas")
                : `Sin novedades en ${count(known, "vigilancia comprobada", "vigilancias comprobadas")}`,
            missing.length > 0 ? `No se han comprobado del todo: ${missing.join(", ")}.` : undefined,
        );
}

// As many reviewed alerts come at a time.
const MORE = 500;

type Props = { overview: GuardianOverview; refresh: () => unknown };

function CheckNow({ overview: { last_run: last }, refresh }: Props) {
    const watches = useWatches();
    const isChecking = useIsRunning("evidence.guardian_check");
    const check = useAction(async () => {
        try {
            const job = await rpc("evidence.guardian_check", {});
            tellSummary(await resultOf<GuardianCheckSummary>(job));
        } finally {
            refresh();
        }
    });
    return (
        <div className="vm-row">
            <Button
                variant="primary"
                icon="refresh"
                busy={check.busy || isChecking}
                disabled={watches.data?.length === 0}
                onClick={check.run}
            >
                Comprobar ahora
            </Button>
            <span className="muted">
                {last
                    ? `Último control: ${formatDate(last.checked_at, { time: true })} · ${[count(last.checked - last.not_found, "comprobada", "comprobadas"), ...gapsOf(last)].join(", ")}`
                    : "Todavía no se ha hecho ningún control."}
            </span>
        </div>
    );
}

function Automatic({ overview: { settings }, refresh }: Props) {
    const change = useAction(async (wanted: Partial<GuardianOverview["settings"]>) => {
        await rpc("evidence.guardian_settings_set", { ...settings, ...wanted });
        await refresh();
    });
    return (
        <Panel title="Control automático">
            <div className="vm-stack">
                <Switch
                    label="Comprobar al abrir Vellamor y periódicamente mientras esté abierto"
                    description="Opcional y local. Solo consulta PubMed, Crossref y OpenAlex por los identificadores y consultas que has registrado."
                    checked={settings.auto_check}
                    onCheckedChange={(checked) => change.run({ auto_check: checked })}
                />
                <div className="guardian-frequency">
                    <Combobox
                        label="Frecuencia"
                        options={frequencies}
                        disabled={!settings.auto_check}
                        value={String(settings.interval_hours)}
                        onChange={(hours) => change.run({ interval_hours: Number(hours) })}
                    />
                </div>
            </div>
        </Panel>
    );
}

// The backend gives some hundreds at a time.
function Shown({ shown, all, rest }: { shown: number; all: number; rest: string }) {
    return (
        all > shown && (
            <p className="muted">
                Se muestran {shown} de {all}. {rest}
            </p>
        )
    );
}

type ReviewedProps = { first: GuardianAlert[]; all: number };

// The overview has the first ones, and the others come when they are asked for.
function Reviewed({ first, all }: ReviewedProps) {
    const [most, setMost] = useKept("alertas revisadas", 0);
    const more = useMethod("evidence.guardian_reviewed", most > 0 ? { most } : null, {
        changes: ["guardian_alert"],
    });
    const shown = more.data ?? first;
    const rest = all - shown.length;
    return (
        <Panel title={`Alertas revisadas (${all})`}>
            <ul ref={oneStop} className="guardian-alerts">
                {shown.map((alert) => (
                    <AlertCard key={alert.id} alert={alert} />
                ))}
            </ul>
            {more.error && <p role="alert">{more.error.message}</p>}
            {rest > 0 && (
                <Button busy={more.isFetching} onClick={() => setMost(shown.length + MORE)}>
                    {moreOf(rest)}
                </Button>
            )}
        </Panel>
    );
}

function Alerts({ overview: { alerts, counts, last_run: last } }: Props) {
    const pending = alerts.filter(({ acknowledged }) => !acknowledged);
    const reviewed = alerts.filter(({ acknowledged }) => acknowledged);
    return (
        <>
            <Panel title={`Alertas pendientes (${counts.pending})`}>
                {pending.length === 0 ? (
                    <p className="muted">
                        {!last
                            ? "No hay alertas pendientes, pero todavía no se ha hecho ningún control."
                            : last.checked - last.not_found === 0
                              ? `No hay alertas pendientes, pero en el control del ${formatDate(last.checked_at)} no se pudo comprobar nada.`
                              : `No hay alertas pendientes desde el control del ${formatDate(last.checked_at)}. Esto solo refleja lo comprobado en esa fecha.`}
                    </p>
                ) : (
                    <ul ref={oneStop} className="guardian-alerts">
                        {pending.map((alert) => (
                            <AlertCard key={alert.id} alert={alert} />
                        ))}
                    </ul>
                )}
                <Shown
                    shown={pending.length}
                    all={counts.pending}
                    rest="Las demás aparecen a medida que revisas estas."
                />
            </Panel>
            {counts.reviewed > 0 && <Reviewed first={reviewed} all={counts.reviewed} />}
        </>
    );
}

export function Guardian() {
    const from = useOverview();
    return (
        <div className="guardian vm-stack">
            <Loaded from={from} label="Cargando el Guardian…">
                {(overview) => {
                    const props = { overview, refresh: from.refetch };
                    return (
                        <>
                            <Notice
                                role="none"
                                title="El Guardian advierte; nunca cambia tus piezas"
                                body={`${overview.offline_notice} Un artículo nuevo es solo eso: un resultado que leer, no un cambio de consenso.`}
                            />
                            <CheckNow {...props} />
                            <Automatic {...props} />
                            <Alerts {...props} />
                            <Watches alerts={overview.alerts} />
                        </>
                    );
                }}
            </Loaded>
        </div>
    );
}
