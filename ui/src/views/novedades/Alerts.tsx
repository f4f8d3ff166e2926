import { Link } from "react-router";
import type { NoveltiesView } from "../../api/contracts";
import { Button } from "../../kit/Button";
import { count, formatDate } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";
import { providerOutcomes } from "../../labels/areas";
import { labelOf } from "../../labels/codes";

type Props = { view: NoveltiesView; onUseKey: () => void };

// What keeps the searches from telling all that is new.
export function Alerts({ view: { offline_mode: isOffline, alerts, areas }, onUseKey }: Props) {
    const pending = areas.filter(({ mesh_status: status }) => status === "PENDING");
    if (!isOffline && alerts.length === 0 && pending.length === 0) return null;
    return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: in a small window it scrolls, with the keys too
        <section className="novedades-alerts" aria-label="Estado de las consultas" tabIndex={0}>
            {isOffline && (
                <Notice
                    tone="warn"
                    title="Modo sin conexión activado"
                    body={
                        <>
                            No se consulta ninguna fuente externa. Lo que ves es lo último guardado en este
                            equipo: que no aparezcan novedades no significa que no haya nueva evidencia.
                            Puedes desactivarlo en <Link to={addresses.settings("privacidad")}>Ajustes</Link>.
                        </>
                    }
                />
            )}
            {alerts.map((alert) => (
                <Notice
                    key={`${alert.provider} ${alert.outcome} ${alert.message}`}
                    tone="warn"
                    title={`${alert.provider_label}: ${labelOf(providerOutcomes, alert.outcome).toLocaleLowerCase("es")} (${count(alert.strategies, "estrategia", "estrategias")})`}
                    body={`${alert.message}${alert.next_attempt_at ? ` Se volverá a intentar sola a partir del ${formatDate(alert.next_attempt_at, { time: true })}; «Buscar ahora» lo intenta ya.` : ""}`}
                    action={
                        alert.outcome === "RATE_LIMITED" &&
                        alert.provider === "openalex" && (
                            <Button size="sm" icon="lock" onClick={onUseKey}>
                                Usar mi clave de OpenAlex
                            </Button>
                        )
                    }
                />
            ))}
            {pending.length > 0 && (
                <Notice
                    title="Áreas con MeSH pendiente"
                    body={`${pending.map(({ label }) => `«${label}»`).join(", ")}: se busca solo por palabras clave. Elige sus descriptores en la pestaña «Mis áreas», con «Resolver MeSH». Si no aparece ninguno, prueba con el término en inglés.`}
                />
            )}
        </section>
    );
}
