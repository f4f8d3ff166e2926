import type { CaptureIncident } from "../../api/contracts";
import { formatDuration } from "../../kit/format";

export function Incidents({ incidents }: { incidents: CaptureIncident[] }) {
    if (incidents.length === 0)
        return (
            <p className="muted">
                Sin incidentes. Si se desconecta un dispositivo, falta espacio o falla la captura, aquí verás
                qué pasó y qué hizo la aplicación.
            </p>
        );
    return (
        <ol className="plato-incidents">
            {incidents.toReversed().map(({ at_ns: at, wallclock, message, outcome }) => (
                <li key={`${wallclock} ${at} ${message}`}>
                    <span className="mono muted">{formatDuration(at)}</span>
                    <p>{message}</p>
                    <p className="muted">{outcome}</p>
                </li>
            ))}
        </ol>
    );
}
