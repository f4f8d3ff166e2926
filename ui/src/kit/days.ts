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

const MONTHS = [
    "enero",
    "febrero",
    "marzo",
    "abril",
    "mayo",
    "junio",
    "julio",
    "agosto",
    "septiembre",
    "octubre",
    "noviembre",
    "diciembre",
];
// What may stand around a day where the program writes it: "lun, 2 mar", "2 mar 2026, 09:05".
const AROUND = /^\p{L}+,\s*|,?\s+\d{1,2}:\d{2}$/gu;
const NUMBERS = /^(\d{1,2})[/.-](\d{1,2})(?:[/.-](\d{2}|\d{4}))?$/;
const BACKWARDS = /^(\d{4})[/.-](\d{1,2})[/.-](\d{1,2})$/;
const WORDS = /^(\d{1,2})(?: de)? (\p{L}{3,})\.?(?:(?: de|,)? (\d{4}))?$/u;

function partsOf(text: string) {
    const backwards = BACKWARDS.exec(text);
    if (backwards) return backwards.slice(1);
    const [, day, month, year = String(new Date().getFullYear())] =
        NUMBERS.exec(text) ?? WORDS.exec(text) ?? [];
    if (!day) return null;
    const named = MONTHS.findIndex((name) => name.startsWith(month)) + 1;
    return [year.length === 2 ? `20${year}` : year, named ? String(named) : month, day];
}

// A day in any form in which people, or the program itself, write one. Without a year it is one of this year. Nothing
// when there is no such day.
export function readDay(text: string) {
    const parts = partsOf(text.trim().toLowerCase().replace(AROUND, ""));
    const day = parts?.map((part) => part.padStart(2, "0")).join("-");
    return day && toDay(toDate(day)) === day ? day : null;
}
