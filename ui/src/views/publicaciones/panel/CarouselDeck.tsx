import { Link } from "react-router";
import { rpc } from "../../../api/rpc";
import { makeCarouselDeck } from "../../../features/slides/carousel";
import { isEmpty } from "../../../features/writing/units";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { useOnward } from "../../../hooks/useOnward";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Section } from "../../../kit/Section";
import { addresses } from "../../../labels/addresses";
import { useDesk } from "../editor/desk";

// Makes slides of a carousel's text. Their look is finished where slides are made.
export function CarouselDeck() {
    const { draft, flush, replace } = useDesk();
    const goOn = useOnward();
    const { piece, deck_id: deckId } = draft.stored;
    // Gone once it was deleted.
    const deck = useMethod("slides.deck_get", deckId ? { id: deckId } : null, { changes: ["deck"] }).data;

    const create = useAction(async () => {
        // With the last letters, which what is shown here may still lack.
        await flush();
        const { deck: made, notes } = await makeCarouselDeck(piece.id, (id) =>
            replace("Crear mazo", () =>
                rpc("editorial.publication_set_deck", { piece_id: piece.id, deck_id: id }),
            ),
        );
        notify.ok(
            "Mazo creado en Láminas",
            [`${count(made.slides.length, "lámina editable", "láminas editables")}.`, ...notes].join(" "),
        );
        goOn(addresses.deck(made.id));
    });

    if (piece.kind !== "CAROUSEL") return null;
    return (
        <Section
            title="Láminas"
            help="Convierte este texto en un mazo editable: una lámina por unidad con su titular y su texto, y una lámina final con las referencias vinculadas. El diseño lo terminas en Láminas."
        >
            <Button
                icon="slides"
                busy={create.busy}
                disabled={draft.units.every(isEmpty)}
                onClick={() => create.run()}
            >
                {deck ? "Crear otro mazo" : "Crear mazo en Láminas"}
            </Button>
            {deck && <Link to={addresses.deck(deck.id)}>Abrir el mazo creado</Link>}
        </Section>
    );
}
