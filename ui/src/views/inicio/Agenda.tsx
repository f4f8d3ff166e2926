import { Link } from "react-router";
import type { CalendarEntry } from "../../api/contracts";
import { formatDay } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Panel } from "../../kit/Page";
import { addresses } from "../../labels/addresses";
import { calendarIcon, pieceKinds } from "../../labels/pieces";
import type { BlockProps } from "./block";

function Title({ entry: { entry_type: type, id, title, kind } }: { entry: CalendarEntry }) {
    if (type === "piece")
        return (
            <span>
                <Link to={addresses.piece(id)}>{title}</Link>{" "}
                {kind && <small className="muted">· {pieceKinds[kind].label}</small>}
            </span>
        );
    if (type === "idea") return <Link to={addresses.idea(id)}>{title}</Link>;
    return (
        <span>
            {title} <small className="muted">· efeméride (OMS)</small>
        </span>
    );
}

export function Agenda({ home: { upcoming } }: BlockProps) {
    return (
        <Panel
            title="Próximas tres semanas"
            flush
            actions={<Link to={addresses.calendar()}>Ver calendario</Link>}
        >
            {upcoming.length === 0 && (
                <p className="home-empty">
                    Nada programado. Las fechas son tu agenda: Vellamor no publica por ti.
                </p>
            )}
            <ul className="vm-list">
                {upcoming.map((entry) => (
                    <li key={`${entry.date} ${entry.id}`} className="vm-list__item home-day">
                        <span className="muted">{formatDay(entry.date)}</span>
                        <Icon name={calendarIcon(entry)} />
                        <Title entry={entry} />
                    </li>
                ))}
            </ul>
        </Panel>
    );
}
