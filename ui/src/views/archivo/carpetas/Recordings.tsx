import { Link } from "react-router";
import type { MissingOnDisk, SessionSummary } from "../../../api/contracts";
import { formatDate, formatDuration } from "../../../kit/format";
import { oneStop } from "../../../kit/listStops";
import { Panel } from "../../../kit/Page";
import { addresses } from "../../../labels/addresses";
import { sessionStateOf } from "../../../labels/recording";

type Props = { sessions: SessionSummary[]; missing: MissingOnDisk };

export function Recordings({ sessions, missing }: Props) {
    return (
        <Panel title={`Sesiones de grabación (${sessions.length})`} flush>
            {sessions.length === 0 && <p className="archive-note muted">Sin grabaciones en este proyecto.</p>}
            <ul ref={oneStop} className="vm-list archive-list">
                {sessions.map(
                    ({
                        id,
                        title,
                        state,
                        duration_ns: length,
                        has_transcript: isHeard,
                        started_at: start,
                    }) => (
                        <li key={id} className="vm-list__item">
                            <Link to={addresses.recording(id)}>{title}</Link>
                            <span className="muted">{sessionStateOf({ id, state }, missing)}</span>
                            <span className="muted">{formatDuration(length)}</span>
                            <span className="muted">
                                {isHeard ? "Con transcripción" : "Sin transcripción"}
                            </span>
                            <span className="muted">{formatDate(start)}</span>
                        </li>
                    ),
                )}
            </ul>
        </Panel>
    );
}
