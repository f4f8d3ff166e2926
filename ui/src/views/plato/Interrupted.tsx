import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { formatDate } from "../../kit/format";
import { Notice } from "../../kit/Notice";

type Props = { busy: boolean; onRecover: (id: string) => void };

// The recordings that ended without a stop.
export function Interrupted({ busy, onRecover }: Props) {
    const { data = [] } = useMethod("capture.recoverable", {}, { changes: ["session"] });
    if (data.length === 0) return null;
    return (
        <div className="plato-interrupted">
            {data.map(({ id, title, started_at: startedAt }) => (
                <Notice
                    key={id}
                    tone="warn"
                    role="status"
                    title={`La sesión «${title}» se interrumpió y se puede recuperar`}
                    body={`Empezó el ${formatDate(startedAt, { time: true })}. Lo grabado se conserva, y al recuperarla se comprueba.`}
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
