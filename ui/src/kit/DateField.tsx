import { type KeyboardEvent, useState } from "react";
import { flushSync } from "react-dom";
import { IconButton } from "./Button";
import { addDays, addMonths, readDay, toDate, toDay, weeksAround } from "./days";
import type { FieldText } from "./Field";
import { formatDate, formatMonth, formatWeekdayLetter } from "./format";
import { ParsedField } from "./ParsedField";
import { usePopover } from "./Popover";

type Props = FieldText & {
    value: string | null;
    onChange: (value: string | null) => void;
    disabled?: boolean;
};

const written = (day: string | null) => (day ? day.split("-").reverse().join("/") : "");

const keys: Record<string, (day: string) => string> = {
    ArrowLeft: (day) => addDays(day, -1),
    ArrowRight: (day) => addDays(day, 1),
    ArrowUp: (day) => addDays(day, -7),
    ArrowDown: (day) => addDays(day, 7),
    PageUp: (day) => addMonths(day, -1),
    PageDown: (day) => addMonths(day, 1),
};

function Calendar({ value, onChoose }: { value: string | null; onChoose: (day: string) => void }) {
    const today = toDay(new Date());
    const [focused, setFocused] = useState(value ?? today);
    const first = `${focused.slice(0, 8)}01`;
    const weeks = weeksAround(focused);

    function onKeyDown(event: KeyboardEvent<HTMLElement>) {
        const move = keys[event.key];
        if (!move) return;
        event.preventDefault();
        // Drawn at once, so that the next key already meets the new day.
        flushSync(() => setFocused(move));
        event.currentTarget.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
    }

    return (
        <>
            <header>
                <IconButton
                    size="sm"
                    icon="chevronLeft"
                    label="Mes anterior"
                    onClick={() => setFocused(addMonths(focused, -1))}
                />
                <span aria-live="polite">{formatMonth(toDate(first))}</span>
                <IconButton
                    size="sm"
                    icon="chevronRight"
                    label="Mes siguiente"
                    onClick={() => setFocused(addMonths(focused, 1))}
                />
            </header>
            <div role="grid" aria-label="Días" onKeyDown={onKeyDown}>
                {/* biome-ignore lint/a11y/useFocusableInteractive: the days take the focus */}
                <div role="row">
                    {weeks[0].map((day) => (
                        // biome-ignore lint/a11y/useFocusableInteractive: a heading
                        <span key={day} role="columnheader">
                            {formatWeekdayLetter(toDate(day))}
                        </span>
                    ))}
                </div>
                {weeks.map((week) => (
                    // biome-ignore lint/a11y/useFocusableInteractive: the days take the focus
                    <div role="row" key={week[0]}>
                        {week.map((day) => (
                            <button
                                key={day}
                                type="button"
                                role="gridcell"
                                aria-label={formatDate(day)}
                                aria-selected={day === value}
                                aria-current={day === today ? "date" : undefined}
                                data-other-month={day.slice(0, 7) === first.slice(0, 7) ? undefined : ""}
                                tabIndex={day === focused ? 0 : -1}
                                onClick={() => onChoose(day)}
                            >
                                {Number(day.slice(8))}
                            </button>
                        ))}
                    </div>
                ))}
            </div>
        </>
    );
}

// A day, typed or chosen from a calendar.
export function DateField({ value, onChange, ...field }: Props) {
    const popover = usePopover({
        align: "end",
        onOpen: (panel) => panel.querySelector<HTMLElement>('[tabindex="0"]')?.focus(),
    });
    return (
        <ParsedField<{ day: string | null }>
            {...field}
            value={{ day: value }}
            onChange={({ day }) => onChange(day)}
            complaint="Escribe un día, como 1/3/2026."
            format={({ day }) => written(day)}
            parse={(text) => {
                const day = text ? readDay(text) : null;
                return day || !text ? { day } : null;
            }}
            step={({ day }, direction) => ({ day: day ? addDays(day, direction) : toDay(new Date()) })}
            after={(take) => (
                <>
                    <IconButton
                        {...popover.button}
                        size="sm"
                        icon="calendar"
                        // There may be several of them in one form.
                        label={`Elegir en el calendario${typeof field.label === "string" ? `: ${field.label}` : ""}`}
                        disabled={field.disabled}
                    />
                    <div
                        {...popover.panel}
                        className="vm-popover vm-calendar"
                        role="dialog"
                        aria-label="Calendario"
                    >
                        {popover.isOpen && (
                            <Calendar
                                value={value}
                                onChoose={(day) => {
                                    popover.close();
                                    take({ day });
                                }}
                            />
                        )}
                    </div>
                </>
            )}
        />
    );
}
