import { Link } from "react-router";
import type { PieceDeckRow } from "../../../api/contracts";
import { Badge } from "../../../kit/Badge";
import { count } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Panel } from "../../../kit/Page";
import { addresses } from "../../../labels/addresses";

type Props = {
    decks: { data: PieceDeckRow[] | undefined; error: Error | null; refetch: () => unknown };
    // Undefined while nobody knows.
    isApproved: boolean | undefined;
};

// The slides that belong to the piece, and whether the signature covers them.
export function Decks({ decks, isApproved }: Props) {
    if (!decks.error && !decks.data?.length) return null;
    return (
        <Panel
            title="Láminas de esta pieza"
            description="Estos mazos forman parte de la pieza: su texto, sus afirmaciones y sus fuentes entran en la revisión, y tu firma cubre su contenido. Si cambias una lámina después de firmar, habrá que firmar de nuevo; sin firma vigente solo se pueden exportar como borrador."
        >
            <Loaded from={decks} label="Cargando los mazos…">
                {(rows) => (
                    <ul className="vm-stack" aria-label="Mazos de láminas vinculados">
                        {rows.map((deck) => (
                            <li key={deck.deck_id} className="vm-row">
                                <Link to={addresses.deck(deck.deck_id)}>{deck.title}</Link>
                                <span>
                                    · revisión {deck.revision} ·{" "}
                                    {count(
                                        deck.claim_ids.length,
                                        "afirmación propia",
                                        "afirmaciones propias",
                                    )}
                                </span>
                                {isApproved === undefined ? (
                                    <Badge tone="outline">No se sabe si una firma lo cubre</Badge>
                                ) : isApproved && deck.covered_by_signature ? (
                                    <Badge tone="ok" icon="check">
                                        Cubierto por la firma vigente
                                    </Badge>
                                ) : (
                                    <Badge tone="outline">Sin firma vigente que lo cubra</Badge>
                                )}
                            </li>
                        ))}
                    </ul>
                )}
            </Loaded>
        </Panel>
    );
}
