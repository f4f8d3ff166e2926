import { useNavigate } from "react-router";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { formatDuration } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";
import type { BlockProps } from "./block";

// Recordings that were cut off. Nothing is lost yet, and nothing should be recorded before they are saved.
export function Alerts({ home }: BlockProps) {
    const navigate = useNavigate();
    const recoverable = useMethod("capture.recoverable", {}, { changes: ["session"] });
    const known = home.recoverable.map(({ id, title, duration_ns: duration }) => ({
        id,
        title,
        // After a sudden end, nobody has counted yet.
        recorded: duration > 0 ? ` (${formatDuration(duration)} registrados)` : "",
    }));
    const others = (recoverable.data ?? [])
        .filter(({ id }) => known.every((session) => session.id !== id))
        .map(({ id, title }) => ({ id, title, recorded: "" }));
    return [...others, ...known].map(({ id, title, recorded }) => (
        <Notice
            key={id}
            tone="warn"
            title={`Hay una grabación interrumpida: «${title}»`}
            body={`Los tramos ya escritos están a salvo en disco${recorded}. Recupérala antes de grabar otra sesión.`}
            action={
                <Button size="sm" onClick={() => navigate(addresses.runningRecording(id))}>
                    Recuperar
                </Button>
            }
        />
    ));
}
