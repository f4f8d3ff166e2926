import { createContext, useContext, useMemo } from "react";
import type { TimeRange } from "../../api/contracts";
import { formatDuration } from "../../kit/format";
import { withoutPauses } from "../../kit/pauses";
import type { Range } from "../../kit/playerControl";

// Those of the recording that is open.
export const Pauses = createContext<Range[]>([]);

export function usePausesOf(pauses: TimeRange[]) {
    return useMemo(() => pauses.map(({ start_ns: start, end_ns: end }) => ({ start, end })), [pauses]);
}

// Writes a moment of the recording as its player does.
export function useClock() {
    const pauses = useContext(Pauses);
    return (time: number, options?: { tenths?: boolean }) =>
        formatDuration(withoutPauses(time, pauses), options);
}
