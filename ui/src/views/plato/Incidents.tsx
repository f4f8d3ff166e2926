import type { CaptureIncident, TimeRange } from "../../api/contracts";
import { formatDuration } from "../../kit/format";

type Props = { incidents: CaptureIncident[]; pauses: TimeRange[] };

// As the clock shows it while one records: without the pauses.
function recordedTime(pauses: TimeRange[], time: number) {
    const paused = pauses.map(({ start_ns: start, end_ns: end }) => Math.max(0, Math.min(end, time) - start));
    return paused.reduce((rest, length) => rest - length, time);
}

export function IncidentList({ incidents, pauses }: Props) {
    return (
        <ol className="plato-incidents">
            {incidents.toReversed().map(({ at_ns: at, wallclock, message, outcome }) => (
                <li key={`${wallclock} ${at} ${message}`}>
                    <span className="mono muted">{formatDuration(recordedTime(pauses, at))}</span>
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
