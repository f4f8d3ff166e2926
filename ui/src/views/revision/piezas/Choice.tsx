import type { ContentPiece, ScriptSummary } from "../../../api/contracts";
import { StatusChip } from "../../../features/review/StatusChip";
import { useAddress } from "../../../hooks/useAddress";
import { formatDate } from "../../../kit/format";
import { VirtualList } from "../../../kit/VirtualList";

type Row =
    | { id: string; heading: string }
    | { id: string; piece: ContentPiece }
    | { id: string; script: ScriptSummary };

function rowsOf(pieces: ContentPiece[], scripts: ScriptSummary[]): Row[] {
    const all: Row[] = [];
    if (pieces.length > 0) all.push({ id: "pieces", heading: "Piezas" });
    for (const piece of pieces) all.push({ id: piece.id, piece });
    if (scripts.length > 0) all.push({ id: "scripts", heading: "Guiones" });
    for (const script of scripts) all.push({ id: script.id, script });
    return all;
}

type Props = { pieces: ContentPiece[]; scripts: ScriptSummary[] };

// Everything that can be reviewed.
export function Choice({ pieces, scripts }: Props) {
    const { get, put } = useAddress("revision");
    const open = get("pieza") ?? get("guion");
    const choose = (item: { pieza?: string; guion?: string }) =>
        put({ vista: "revision", pieza: null, guion: null, afirmacion: null, ...item }, { replace: true });
    return (
        <VirtualList label="Qué revisar" items={rowsOf(pieces, scripts)} height={40} keyOf={({ id }) => id}>
            {(row) => {
                if ("heading" in row) return <h2 className="piezas-heading">{row.heading}</h2>;
                const isPiece = "piece" in row;
                return (
                    <button
                        type="button"
                        className="piezas-row"
                        aria-current={row.id === open || undefined}
                        onClick={() => choose(isPiece ? { pieza: row.id } : { guion: row.id })}
                    >
                        <span>{isPiece ? row.piece.title : row.script.title || "Guion sin título"}</span>
                        {isPiece ? (
                            <StatusChip compact status={row.piece.review_status} />
                        ) : (
                            <small>{formatDate(row.script.updated_at)}</small>
                        )}
                    </button>
                );
            }}
        </VirtualList>
    );
}
