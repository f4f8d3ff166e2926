// The first formatter takes ten milliseconds, which a start without any can do without.
function once<T>(make: () => T) {
    let made: T | undefined;
    return () => {
        made ??= make();
        return made;
    };
}

const twoDigits = (value: number) => String(value).padStart(2, "0");

// A media time: "mm:ss", or "hh:mm:ss" from one hour on.
export function formatDuration(nanoseconds: number, options: { hours?: boolean; tenths?: boolean } = {}) {
    const milliseconds = Math.max(0, Math.round(nanoseconds / 1_000_000));
    const seconds = Math.floor(milliseconds / 1000);
    const hours = Math.floor(seconds / 3600);
    const parts = [Math.floor(seconds / 60) % 60, seconds % 60];
    if (hours > 0 || options.hours) parts.unshift(hours);
    const tenths = options.tenths ? `,${Math.floor((milliseconds % 1000) / 100)}` : "";
    return parts.map(twoDigits).join(":") + tenths;
}

// To the millisecond, for places where a cut is set: "01:05,240".
export function formatTimecode(nanoseconds: number) {
    const milliseconds = Math.max(0, Math.round(nanoseconds / 1_000_000));
    const fraction = String(milliseconds % 1000).padStart(3, "0");
    return `${formatDuration((milliseconds - (milliseconds % 1000)) * 1_000_000)},${fraction}`;
}

// Reads "1:02:03,5", "62,5" and what lies between. Nothing when it is none.
export function parseTimecode(text: string) {
    const match = /^(?:(?:(\d+):)?(\d+):)?(\d+(?:[.,]\d*)?)$/.exec(text.trim());
    if (!match) return null;
    const [, hours = "0", minutes = "0", seconds] = match;
    return (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds.replace(",", "."))) * 1_000_000_000;
}

const units = ["B", "KB", "MB", "GB", "TB"];
const whole = once(() => new Intl.NumberFormat("es-ES", { maximumFractionDigits: 0 }));
const oneDecimal = once(() => new Intl.NumberFormat("es-ES", { maximumFractionDigits: 1 }));

export function formatSize(bytes: number) {
    let size = Math.max(0, bytes);
    let unit = 0;
    while (size >= 1024 && unit < units.length - 1) {
        size /= 1024;
        unit++;
    }
    return `${(size >= 100 || unit === 0 ? whole : oneDecimal)().format(size)} ${units[unit]}`;
}

// For the measures in the backend's sentences: "29.970 fps" would read as thousands.
export const withCommas = (sentence: string) =>
    sentence.replace(/(\d)\.(?=\d+(?:×| (?:s|fps|dBTP)\b))/g, "$1,");

const day = { day: "numeric", month: "short", year: "numeric" } as const;
// Each one takes 40 KB in the program's window, which come back late if at all: they are made once.
const dateOnly = once(() => new Intl.DateTimeFormat("es-ES", day));
const dateAndTime = once(
    () => new Intl.DateTimeFormat("es-ES", { ...day, hour: "2-digit", minute: "2-digit" }),
);

// A day without a time, "2026-03-01", is that day wherever the user is.
function parseDate(text: string) {
    return new Date(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00` : text);
}

export function formatDate(text: string | null | undefined, options: { time?: boolean } = {}) {
    const date = parseDate(text ?? "");
    if (Number.isNaN(date.getTime())) return "—";
    return (options.time ? dateAndTime : dateOnly)().format(date);
}

const DATES = /\b\d{4}-\d{2}-\d{2}(T\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:\d{2})?)?(?![\d-])/g;

// A text of the backend with its dates as the user reads them.
export function formatDatesIn(text: string) {
    return text.replace(DATES, (date, time) => formatDate(date, { time: Boolean(time) }));
}

const weekday = once(
    () => new Intl.DateTimeFormat("es-ES", { weekday: "short", day: "numeric", month: "short" }),
);

const longWeekday = once(
    () => new Intl.DateTimeFormat("es-ES", { weekday: "long", day: "numeric", month: "long" }),
);
const month = once(() => new Intl.DateTimeFormat("es-ES", { month: "long", year: "numeric" }));
const weekdayLetter = once(() => new Intl.DateTimeFormat("es-ES", { weekday: "narrow" }));
const moment = once(
    () =>
        new Intl.DateTimeFormat("es-ES", {
            day: "numeric",
            month: "long",
            hour: "2-digit",
            minute: "2-digit",
        }),
);

// "lunes, 2 de marzo"
export const formatLongDay = (date: Date) => longWeekday().format(date);
// "marzo de 2026"
export const formatMonth = (date: Date) => month().format(date);
// "L"
export const formatWeekdayLetter = (date: Date) => weekdayLetter().format(date);
// "2 de marzo, 10:14"
export const formatMoment = (date: Date) => moment().format(date);

// The day of a calendar: "lun, 2 mar".
export function formatDay(text: string) {
    const date = parseDate(text);
    return /^\d+-\d+-\d+$/.test(text) && !Number.isNaN(date.getTime()) ? weekday().format(date) : text;
}

// How long a text or a clip takes. Columns keep the seconds aligned: "2 min 05 s".
export function formatLength(seconds: number, options: { aligned?: boolean } = {}) {
    if (!Number.isFinite(seconds) || seconds <= 0) return options.aligned ? "—" : "0 s";
    const total = Math.round(seconds);
    const rest = total % 60;
    if (total < 60) return `${total} s`;
    const minutes = `${Math.floor(total / 60)} min`;
    if (options.aligned) return `${minutes} ${twoDigits(rest)} s`;
    return rest ? `${minutes} ${rest} s` : minutes;
}

// "1 tarea", "3 tareas".
export function count(amount: number, one: string, several: string) {
    return `${whole().format(amount)} ${amount === 1 ? one : several}`;
}
