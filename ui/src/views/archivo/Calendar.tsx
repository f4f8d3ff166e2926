import { useState } from "react";
import { Link } from "react-router";
import type { CalendarEntry } from "../../api/contracts";
import { useAddress } from "../../hooks/useAddress";
import { useMethod } from "../../hooks/useMethod";
import { useToday } from "../../hooks/useToday";
import { Button, IconButton } from "../../kit/Button";
import { addMonths, toDate, weeksAround } from "../../kit/days";
import { count, formatLongDay, formatMonth } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Loaded } from "../../kit/Loaded";
import { oneStop } from "../../kit/listStops";
import { addresses } from "../../labels/addresses";
import { calendarIcon, pieceKinds, pieceStatusLabel } from "../../labels/pieces";

function Entry({ entry }: { entry: CalendarEntry }) {
    const { entry_type: type, id, title, kind, status, source_url: source } = entry;
    const address = useAddress("archivo");
    if (type === "piece")
        return (
            <button
                type="button"
                title={
                    kind && status
                        ? `${pieceKinds[kind].label} · ${pieceStatusLabel({ kind, status })}`
                        : undefined
                }
                onClick={() => address.put({ pieza: id }, { replace: true })}
            >
                <Icon name={calendarIcon(entry)} size={14} />
                {title}
            </button>
        );
    if (type === "idea")
        return (
            <Link to={addresses.idea(id)} title="Idea pospuesta hasta hoy">
                <Icon name={calendarIcon(entry)} size={14} />
                {title}
            </Link>
        );
    return (
        <span title={`Efeméride oficial. Origen: ${source ?? ""}`}>
            <Icon name={calendarIcon(entry)} size={14} />
            {title}
        </span>
    );
}

const longDay = (day: string) => formatLongDay(toDate(day));
const weekdays = ["lun", "mar", "mié", "jue", "vie", "sáb", "dom"];

type DayProps = { day: string; isToday: boolean; isOutside: boolean; entries: CalendarEntry[] };

function Day({ day, isToday, isOutside, entries }: DayProps) {
    const told = entries.length > 0 ? `: ${count(entries.length, "entrada", "entradas")}` : "";
    return (
        <td data-outside={isOutside || undefined} aria-label={longDay(day) + told}>
            <time dateTime={day} aria-current={isToday ? "date" : undefined}>
                {Number(day.slice(8))}
            </time>
            <ul>
                {entries.map((entry) => (
                    <li key={`${entry.entry_type} ${entry.id}`} data-row>
                        <Entry entry={entry} />
                    </li>
                ))}
            </ul>
        </td>
    );
}

export function Calendar() {
    const today = useToday();
    const [month, setMonth] = useState(`${today.slice(0, 8)}01`);
    const weeks = weeksAround(month);
    const calendar = useMethod(
        "library.calendar",
        { from: weeks[0][0], to: weeks[5][6] },
        { changes: ["piece", "idea", "project"] },
    );
    const name = formatMonth(toDate(month));
    return (
        <div className="archive-calendar">
            <p>Para planificar una pieza, ábrela y fija su fecha.</p>
            <Loaded from={calendar} label="Cargando calendario…">
                {(entries) => (
                    <>
                        <header className="vm-row">
                            <IconButton
                                icon="chevronLeft"
                                label="Mes anterior"
                                onClick={() => setMonth(addMonths(month, -1))}
                            />
                            <h2 aria-live="polite">{name[0].toUpperCase() + name.slice(1)}</h2>
                            <IconButton
                                icon="chevronRight"
                                label="Mes siguiente"
                                onClick={() => setMonth(addMonths(month, 1))}
                            />
                            <Button size="sm" onClick={() => setMonth(`${today.slice(0, 8)}01`)}>
                                Hoy
                            </Button>
                            <span className="muted">
                                {count(
                                    entries.filter(({ entry_type: type }) => type === "piece").length,
                                    "pieza planificada",
                                    "piezas planificadas",
                                )}{" "}
                                a la vista. Las fechas son tu agenda local: Vellamor no publica por ti.
                            </span>
                        </header>
                        <table aria-label="Calendario editorial">
                            <thead>
                                <tr>
                                    {weekdays.map((weekday) => (
                                        <th key={weekday}>{weekday}</th>
                                    ))}
                                </tr>
                            </thead>
                            <tbody ref={oneStop}>
                                {weeks.map((week) => (
                                    <tr key={week[0]}>
                                        {week.map((day) => (
                                            <Day
                                                isToday={day === today}
                                                key={day}
                                                day={day}
                                                isOutside={day.slice(0, 7) !== month.slice(0, 7)}
                                                entries={entries.filter(({ date }) => date === day)}
                                            />
                                        ))}
                                    </tr>
                                ))}
                            </tbody>
                        </table>
                    </>
                )}
            </Loaded>
            <p className="muted">
                Las efemérides proceden de la página oficial de campañas de la OMS (detalle en Ideas › Fuentes
                y actualización).
            </p>
        </div>
    );
}
