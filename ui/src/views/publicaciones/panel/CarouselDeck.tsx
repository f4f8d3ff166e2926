import { Link } from "react-router";
import { rpc } from "../../../api/rpc";
import { applyBrandToTheme, loadSlideBrand } from "../../../features/brand/deckTheme";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { useOnward } from "../../../hooks/useOnward";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Section } from "../../../kit/Section";
import { addresses } from "../../../labels/addresses";
import { useDesk } from "../editor/desk";
import { slidesOf } from "../text/slides";
import { isEmpty } from "../text/units";

// Makes slides of a carousel's text. Their look is finished where slides are made.
export function CarouselDeck() {
    const { draft, check, flush, replace } = useDesk();
    const goOn = useOnward();
    const { piece, deck_id: deckId } = draft.stored;
    // Gone once it was deleted.
    const deck = useMethod("slides.deck_get", deckId ? { id: deckId } : null, { changes: ["deck"] }).data;

    const create = useAction(async () => {
        await flush();
        // With the last letters, which what is shown here may still lack.
        const text = await rpc("editorial.publication_get", { piece_id: piece.id });
        const made = await rpc("slides.deck_create", {
            title: text.piece.title.trim() || "Carrusel",
            format_id: "CAROUSEL_4X5",
            project_id: piece.project_id,
            piece_id: piece.id,
        });
        const closing = {
            references: text.include_references,
            disclosure: text.include_coi && (check?.coi_statements.length ?? 0) > 0,
        };
        try {
            const brand = await loadSlideBrand();
            const { theme, notes } = brand?.derived
                ? await applyBrandToTheme(made, made.theme, brand)
                : { theme: made.theme, notes: [] };
            const { slides } = await rpc("slides.deck_save", {
                deck: { ...made, theme, slides: slidesOf(text.units, closing, made.format) },
                snapshot: true,
                summary: "Generado desde el copy de carrusel (Publicaciones)",
            });
            await replace("Crear mazo", () =>
                rpc("editorial.publication_set_deck", { piece_id: piece.id, deck_id: made.id }),
            );
            notify.ok(
                "Mazo creado en Láminas",
                [`${count(slides.length, "lámina editable", "láminas editables")}.`, ...notes].join(" "),
            );
        } catch (failure) {
            // Without its slides nobody would know what it is.
            await rpc("slides.deck_delete", { id: made.id }).catch(() => {});
            throw failure;
        }
        goOn(addresses.deck(made.id));
    });

    if (piece.kind !== "CAROUSEL") return null;
    return (
        <Section
            title="Láminas"
            help="Convierte este copy en un mazo editable: una lámina por unidad con su titular y su texto, y una lámina final con las referencias vinculadas. El diseño lo terminas en Láminas."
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
