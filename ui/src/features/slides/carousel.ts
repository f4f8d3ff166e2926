import type {
    DeckCreateArgs,
    ElementContent,
    PublicationUnit,
    Slide,
    SlideElement,
    SlideFormat,
    TextStyle,
} from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { applyBrandToTheme, loadSlideBrand } from "../brand/deckTheme";
import { isEmpty, joinSources, trimmed } from "../writing/units";

// The part of the safe area that the footer leaves.
const ABOVE_FOOTER = 0.93;

type Closing = { references: boolean; disclosure: boolean };

// A slide for each part of a carousel's text, and one for what backs it.
export function slidesOf(all: PublicationUnit[], closing: Closing, format: SlideFormat): Slide[] {
    const { top, right, bottom, left } = format.safe;
    const scale = Math.min(format.width, format.height) / 1080;
    const style = (size: number, bold = false): TextStyle => ({
        size: Math.round(size * scale),
        bold,
        align: "LEFT",
        color: null,
        shrink: true,
    });
    const place = (from: number, part: number, content: ElementContent): SlideElement => {
        const height = (1 - top - bottom) * ABOVE_FOOTER;
        const frame = { x: left, y: top + height * from, w: 1 - left - right, h: height * part };
        return { id: crypto.randomUUID(), frame, content, locked: false };
    };
    const slide = (name: string, elements: SlideElement[]): Slide => ({
        id: crypto.randomUUID(),
        name,
        background: null,
        elements,
        notes: "",
        hidden: false,
    });

    const units = all.filter((unit) => !isEmpty(unit));
    const slides = units.map((unit, index) => {
        const [heading, text] = [trimmed(unit.heading ?? ""), trimmed(unit.text)];
        const elements: SlideElement[] = [];
        if (index === 0) {
            elements.push(
                place(0.28, 0.34, { type: "TITLE", text: heading || text, style: style(84, true) }),
            );
            if (heading && text) elements.push(place(0.66, 0.2, { type: "TEXT", text, style: style(36) }));
            return slide("Portada", elements);
        }
        if (heading) elements.push(place(0, 0.2, { type: "TITLE", text: heading, style: style(64, true) }));
        if (text && heading) elements.push(place(0.24, 0.72, { type: "TEXT", text, style: style(36) }));
        if (text && !heading) elements.push(place(0.08, 0.84, { type: "TEXT", text, style: style(44) }));
        return slide(heading || `Lámina ${index + 1}`, elements);
    });

    const cited = closing.references ? joinSources(...units.map((unit) => unit.source_ids)) : [];
    const last: SlideElement[] = [];
    if (cited.length > 0)
        last.push(
            place(0, closing.disclosure ? 0.62 : 0.98, {
                type: "BIBLIOGRAPHY",
                title: "Referencias",
                source_ids: cited,
                style: style(24),
            }),
        );
    if (closing.disclosure)
        last.push(
            place(cited.length > 0 ? 0.66 : 0, cited.length > 0 ? 0.32 : 0.8, {
                type: "COI",
                title: "Conflictos de intereses",
                include_all: true,
                conflict_ids: [],
                style: style(26),
            }),
        );
    const names = [cited.length > 0 && "Referencias", closing.disclosure && "conflictos de intereses"];
    const name = names.filter(Boolean).join(" y ");
    return last.length > 0 ? [...slides, slide(name[0].toUpperCase() + name.slice(1), last)] : slides;
}

// A deck of a carousel's text, which it belongs to. What is said of its look comes along.
export async function makeCarouselDeck(
    pieceId: string,
    // Tells the text of its deck.
    link: (deckId: string) => Promise<unknown>,
    look: Partial<DeckCreateArgs> = {},
) {
    const text = await rpc("editorial.publication_get", { piece_id: pieceId });
    const check = text.include_coi && (await rpc("editorial.publication_check", { piece_id: pieceId }));
    const made = await rpc("slides.deck_create", {
        title: text.piece.title.trim() || "Carrusel",
        format_id: "CAROUSEL_4X5",
        project_id: text.piece.project_id,
        piece_id: pieceId,
        ...look,
    });
    const closing = {
        references: text.include_references,
        disclosure: Boolean(check && check.coi_statements.length > 0),
    };
    try {
        const brand = look.theme_id ? null : await loadSlideBrand();
        const { theme, notes } = brand?.derived
            ? await applyBrandToTheme(made, made.theme, brand)
            : { theme: made.theme, notes: [] };
        const deck = await rpc("slides.deck_save", {
            deck: { ...made, theme, slides: slidesOf(text.units, closing, made.format) },
            snapshot: true,
            summary: "Generado desde el texto de carrusel (Publicaciones)",
        });
        await link(deck.id);
        return { deck, notes };
    } catch (failure) {
        // Half made, nobody would know what it is, and whoever tries again has it twice.
        await rpc("slides.deck_delete", { id: made.id }).catch(() => {});
        throw failure;
    }
}
