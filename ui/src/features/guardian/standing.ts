import { rpc } from "../../api/rpc";
import { tellWhile } from "../../hooks/tellWhile";
import { useAppEvent } from "../../hooks/useAppEvent";
import { useMethod } from "../../hooks/useMethod";
import { tellApart } from "../../labels/pieces";

// What the guardian has found and nobody has answered yet.
export function useGuardianStanding() {
    const standing = useMethod(
        "evidence.guardian_standing",
        {},
        { changes: ["guardian_alert", "guardian_watch", "piece"] },
    );
    useAppEvent("GUARDIAN_ALERT_RAISED", () => void standing.refetch());
    return standing;
}

const isOpen = async (id: string) =>
    (await rpc("evidence.guardian_standing")).urgent.some((alert) => alert.id === id);

// A retraction is told wherever the user is.
export function useRetractionNotices(onShow: () => void) {
    useAppEvent("GUARDIAN_ALERT_RAISED", async ({ alert_id: id }) => {
        const { urgent } = await rpc("evidence.guardian_standing");
        const alert = urgent.find((one) => one.id === id);
        if (alert?.kind !== "RETRACTION") return;
        const notes = tellApart(alert.pieces);
        const titles = alert.pieces.map(({ id, title }) => `«${title}» (${notes.get(id)})`).join(", ");
        tellWhile(
            `alerta ${id}`,
            {
                tone: "block",
                title: alert.title,
                body: titles
                    ? `La citan: ${titles}.`
                    : "Ninguna pieza la cita. Puede que lo haga algún guion.",
                action: { label: "Ver la alerta", run: onShow },
            },
            { changes: ["guardian_alert", "guardian_watch"], isTrue: () => isOpen(id) },
        );
    });
}
