import type { Range } from "./playerControl";

// A recording's times go on counting while it is paused. Whoever watches it sees them without the pauses, as the clock
// showed them while it was made.
export function withoutPauses(time: number, pauses: Range[]) {
    return pauses.reduce((rest, { start, end }) => rest - Math.max(0, Math.min(end, time) - start), time);
}

// The other way round. Where a pause was, it leads behind it.
export function withPauses(shown: number, pauses: Range[]) {
    return [...pauses]
        .sort((one, other) => one.start - other.start)
        .reduce((time, { start, end }) => (time >= start ? time + end - start : time), shown);
}
