import { useState } from "react";
import { Link } from "react-router";
import type { Deck, DeckClearance } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { Clearance } from "../../../features/review/Clearance";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Select } from "../../../kit/Field";
import { catchFocus } from "../../../kit/focus";
import { addresses } from "../../../labels/addresses";
import { tellApart } from "../../../labels/pieces";

type Props = { deck: Deck; clearance: DeckClearance; onLinked: () => void };

// The piece that answers for the deck.
export function PieceReview({ deck, clearance, onLinked }: Props) {
    const pieces = useMethod(
        "store.pieces",
        clearance.linked ? null : { key: "project_id", value: deck.project_id },
        { changes: ["piece"] },
    );
    const [chosen, setChosen] = useState("");
    const link = useAction(async (piece?: string) => {
        await rpc("slides.deck_link_piece", { id: deck.id, piece_id: piece });
        if (piece)
            notify.ok(
                "Mazo vinculado a la pieza",
                "Su contenido entra en la revisión de la pieza: una firma anterior deja de valer.",
            );
        else
            notify.ok(
                "Mazo desvinculado",
                "La pieza ya no incluye este mazo: su firma anterior deja de valer.",
            );
        onLinked();
    });

    if (!clearance.linked) {
        const open = (pieces.data ?? []).filter(({ status }) => status !== "ARCHIVED");
        const notes = tellApart(open);
        return (
            <section className="vm-stack" aria-labelledby="revision-titulo">
                <h3 id="revision-titulo">Revisión</h3>
                <p className="muted">
                    Este mazo no pertenece a ninguna pieza: se exporta sin firma de revisión, y así consta
                    junto a los archivos. Si forma parte de una pieza (por ejemplo, de un carrusel), vincúlalo
                    para que su contenido entre en la revisión firmada.
                </p>
                {open.length > 0 && (
                    <Select
                        label="Pieza a la que pertenece"
                        ref={catchFocus}
                        placeholder="Ninguna (mazo suelto)"
                        options={open.map(({ id, title }) => ({
                            value: id,
                            label: `${title} (${notes.get(id)})`,
                        }))}
                        value={chosen}
                        onChange={({ target }) => setChosen(target.value)}
                    />
                )}
                {/* With the keys, one passes over other pieces, whose signatures a link would end. */}
                {chosen && (
                    <div className="vm-row">
                        <Button busy={link.busy} onClick={() => link.run(chosen)}>
                            Vincular a la pieza
                        </Button>
                    </div>
                )}
            </section>
        );
    }
    const { piece_id: piece, piece_title: title } = clearance;
    return (
        <section className="vm-stack" aria-labelledby="revision-titulo">
            <h3 id="revision-titulo">Revisión de la pieza «{title ?? "pieza eliminada"}»</h3>
            <Clearance clearance={clearance} piece={null} />
            <div className="vm-row">
                {piece && title !== null && (
                    <Link ref={catchFocus} to={addresses.pieceReview(piece)}>
                        Abrir la revisión de la pieza
                    </Link>
                )}
                <Button decides size="sm" busy={link.busy} onClick={() => link.run()}>
                    Desvincular de la pieza
                </Button>
            </div>
        </section>
    );
}
