import { useState } from "react";
import type { ContentPiece, ScriptSummary } from "../../../api/contracts";
import { StatusChip } from "../../../features/review/StatusChip";
import { useAddress } from "../../../hooks/useAddress";
import { formatDate } from "../../../kit/format";
import { SearchField } from "../../../kit/SearchField";
import { plainText } from "../../../kit/text";
import { VirtualList } from "../../../kit/VirtualList";
import { pieceKinds, tellApart } from "../../../labels/pieces";

type Entry = { id: string; title: string; note: string; piece?: ContentPiece };
type Row = { id: string; heading: string } | Entry;

// The text of a publication is reviewed with it, and is no script.
function entriesOf({ pieces, scripts }: Props) {
    const notes = tellApart(pieces);
    const published = new Set(
        pieces.filter(({ kind }) => pieceKinds[kind].medium === "text").map((piece) => piece.script_id),
    );
    return {
        Piezas: pieces.map((piece): Entry => {
            const { id, title } = piece;
            return { id, title, note: notes.get(id) ?? "", piece };
        }),
        Guiones: scripts
            .filter(({ id }) => !published.has(id))
            .map(
                ({ id, title, updated_at: changed }): Entry => ({
                    id,
                    title: title || "Guion sin título",
                    note: `Guion · ${formatDate(changed)}`,
                }),
            ),
    };
}

type Props = { pieces: ContentPiece[]; scripts: ScriptSummary[] };

// Everything that can be reviewed.
export function Choice(props: Props) {
    const { get, put } = useAddress("revision");
    const [search, setSearch] = useState("");
    const open = get("pieza") ?? get("guion");
    const choose = ({ id, piece }: Entry) =>
        put(
            {
                vista: "revision",
                pieza: null,
                guion: null,
                afirmacion: null,
                [piece ? "pieza" : "guion"]: id,
            },
            { replace: true },
        );
    const wanted = plainText(search.trim());
    const rows = Object.entries(entriesOf(props)).flatMap(([heading, entries]): Row[] => {
        const found = entries.filter(({ title, note }) => plainText(`${title} ${note}`).includes(wanted));
        return found.length > 0 ? [{ id: heading, heading }, ...found] : [];
    });
    return (
        <div className="piezas-choice">
            <SearchField
                label="Buscar una pieza o un guion"
                placeholder="Buscar por título o tipo…"
                value={search}
                onChange={setSearch}
            />
            {rows.length === 0 ? (
                <p className="muted">Nada coincide con «{search.trim()}».</p>
            ) : (
                <VirtualList
                    label="Qué revisar"
                    items={rows}
                    height={52}
                    keyOf={({ id }) => id}
                    steady={open}
                >
                    {(row) =>
                        "heading" in row ? (
                            <h2 className="piezas-heading">{row.heading}</h2>
                        ) : (
                            <button
                                type="button"
                                className="piezas-row"
                                aria-current={row.id === open || undefined}
                                onClick={() => choose(row)}
                            >
                                <span>
                                    {row.title}
                                    <small>{row.note}</small>
                                </span>
                                {row.piece && <StatusChip compact status={row.piece.review_status} />}
                            </button>
                        )
                    }
                </VirtualList>
            )}
        </div>
    );
}
