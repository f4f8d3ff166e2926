import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { formatDate } from "../../kit/format";
import { Notice } from "../../kit/Notice";

type Props = { busy: boolean; onRecover: (id: string) => void };

// The recordings that ended without a stop.
export function Interrupted({ busy, onRecover }: Props) {
    const { data = [] } = useMethod("capture.recoverable", {}, { changes: ["session", "project"] });
    if (data.length === 0) return null;
    return (
        <div className="plato-interrupted">
            {data.map(({ id, title, started_at: startedAt, has_files: hasFiles }) => (
                <Notice
                    key={id}
                    tone="warn"
                    role="status"
                    title={
                        hasFiles
                            ? `La sesión «${title}» se interrumpió y se puede recuperar`
                            : `La sesión «${title}» se interrumpió, y lo grabado no está en disco ahora`
                    }
                    body={`Empezó el ${formatDate(startedAt, { time: true })}. ${
                        hasFiles
                            ? "Lo grabado se conserva, y al recuperarla se comprueba."
                            : "Si se grabó en un disco externo, conéctalo antes de recuperarla."
                    }`}
                    action={
                        <Button size="sm" icon="refresh" busy={busy} onClick={() => onRecover(id)}>
                            Recuperar
                        </Button>
                    }
                />
            ))}
        </div>
    );
}
