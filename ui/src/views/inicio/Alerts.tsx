import { useNavigate } from "react-router";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { formatDuration } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";
import type { BlockProps } from "./block";

// Recordings that were cut off. Nothing should be recorded before they are saved.
export function Alerts({ home }: BlockProps) {
    const navigate = useNavigate();
    const recoverable = useMethod("capture.recoverable", {}, { changes: ["session", "project"] });
    return recoverable.data?.map(({ id, title, has_files: hasFiles }) => {
        // After a sudden end, nobody has counted yet.
        const duration = home.recoverable.find((session) => session.id === id)?.duration_ns ?? 0;
        const recorded = duration > 0 ? ` (${formatDuration(duration)} registrados)` : "";
        return (
            <Notice
                key={id}
                tone="warn"
                title={`Hay una grabación interrumpida: «${title}»`}
                body={
                    hasFiles
                        ? `Los tramos ya escritos están a salvo en disco${recorded}. Recupérala antes de grabar otra sesión.`
                        : "Lo grabado no está en disco ahora. Si se grabó en un disco externo, conéctalo antes de recuperarla."
                }
                action={
                    <Button size="sm" onClick={() => navigate(addresses.runningRecording(id))}>
                        Recuperar
                    </Button>
                }
            />
        );
    });
}
