import { useAppEvent } from "../../../hooks/useAppEvent";
import { useMethod } from "../../../hooks/useMethod";

export function useOverview() {
    const overview = useMethod(
        "evidence.guardian_overview",
        { without_watches: true },
        { changes: ["guardian_alert"] },
    );
    useAppEvent("GUARDIAN_ALERT_RAISED", () => void overview.refetch());
    return overview;
}

// There may be thousands, of which a check changes one after the other.
export function useWatches() {
    return useMethod(
        "evidence.guardian_watches",
        {},
        { changes: ["guardian_watch"], some: (ids) => ({ ids }) },
    );
}
