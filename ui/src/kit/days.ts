// Days are written 2026-03-01 everywhere but on the screen.
export const toDate = (day: string) => new Date(`${day}T12:00`);
export const toDay = (date: Date) =>
    [date.getFullYear(), date.getMonth() + 1, date.getDate()]
        .map((part) => String(part).padStart(2, "0"))
        .join("-");

export function addDays(day: string, days: number) {
    const date = toDate(day);
    date.setDate(date.getDate() + days);
    return toDay(date);
}

export function addMonths(day: string, months: number) {
    const date = toDate(day);
    const wanted = date.getDate();
    date.setDate(1);
    date.setMonth(date.getMonth() + months);
    const last = new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate();
    date.setDate(Math.min(wanted, last));
    return toDay(date);
}

export const today = () => toDay(new Date());

// The six weeks, from Monday on, that show the month of the day.
export function weeksAround(day: string) {
    const first = `${day.slice(0, 8)}01`;
    const start = addDays(first, -((toDate(first).getDay() + 6) % 7));
    return [0, 1, 2, 3, 4, 5].map((week) =>
        [0, 1, 2, 3, 4, 5, 6].map((weekday) => addDays(start, 7 * week + weekday)),
    );
}
