import type { CaptureIncident, TimeRange } from "../../api/contracts";
import { formatDuration } from "../../kit/format";
import { withoutPauses } from "../../kit/pauses";

type Props = { incidents: CaptureIncident[]; pauses: TimeRange[] };

export function IncidentList({ incidents, pauses }: Props) {
    const without = pauses.map(({ start_ns: start, end_ns: end }) => ({ start, end }));
    return (
        <ol className="plato-incidents">
            {incidents.toReversed().map(({ at_ns: at, wallclock, message, outcome }) => (
                <li key={`${wallclock} ${at} ${message}`}>
                    <span className="mono muted">{formatDuration(withoutPauses(at, without))}</span>
                    <p>{message}</p>
                    <p className="muted">{outcome}</p>
                </li>
            ))}
        </ol>
    );
}

export function Incidents(props: Props) {
    if (props.incidents.length === 0)
        return (
            <p className="muted">
                Sin incidentes. Si se desconecta un dispositivo, falta espacio o falla la captura, aquí verás
                qué pasó y qué hizo la aplicación.
            </p>
        );
    return <IncidentList {...props} />;
}
