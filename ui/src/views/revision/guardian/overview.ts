import { useAppEvent } from "../../../hooks/useAppEvent";
import { useMethod } from "../../../hooks/useMethod";

export function useOverview() {
    const overview = useMethod(
        "evidence.guardian_overview",
        {},
        { changes: ["guardian_watch", "guardian_alert"] },
    );
    useAppEvent("GUARDIAN_ALERT_RAISED", () => void overview.refetch());
    return overview;
}
