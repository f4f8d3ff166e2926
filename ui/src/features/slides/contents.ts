import type { Deck, ElementContent } from "../../api/contracts";
import { visible } from "./text";

// What an element says, in the order in which it is read.
export function textsOf(content: ElementContent): string[] {
    switch (content.type) {
        case "TITLE":
        case "TEXT":
            return [content.text];
        case "BULLETS":
            return content.items;
        case "FIGURE":
            return [content.alt, content.caption];
        case "TABLE":
            return [...content.rows.flat(), content.caption];
        case "QUOTE":
            return [content.text, content.attribution];
        case "CHART":
            return [
                content.title,
                ...content.categories,
                ...content.series.map(({ name }) => name),
                content.unit,
                content.data_source_note,
            ];
        case "CALLOUT":
            return [content.label, content.text];
        case "BIBLIOGRAPHY":
        case "COI":
            return [content.title];
        case "SHAPE":
            return [];
    }
}

// Unicode's white space, as the backend knows it: JavaScript's own trim() takes other characters for it.
const trimmed = (text: string) => text.replace(/^\p{White_Space}+|\p{White_Space}+$/gu, "");

// Where a text of a deck stands. Nothing for what belongs to no slide, or to no element of it.
export type DeckPlace = { slide?: { id: string }; elementId?: string };

type Part = DeckPlace & { text: string };

function partsToScan({ title, theme, slides }: Deck) {
    const parts: Part[] = [
        { text: title },
        { text: theme.footer_text },
        ...slides.flatMap((slide) => [
            { text: slide.notes, slide },
            ...slide.elements.flatMap(({ id, content }) =>
                textsOf(content).map((text) => ({ text, slide, elementId: id })),
            ),
        ]),
        ...slides.map((slide) => ({ text: slide.name, slide })),
    ];
    return parts.flatMap((part) => {
        const text = trimmed(part.text);
        // On a slide, a number reads the same with and without what has no width.
        return text ? { ...part, text: visible(text) } : [];
    });
}

// All that may name a patient, put together as the backend does (src/slides/decks/contents.h, whose text_case.json holds
// both to it): what the user decides about one of the findings must hold when the deck is exported.
export const textToScan = (deck: Deck) =>
    partsToScan(deck)
        .map(({ text }) => text)
        .join("\n");

// Of a character of that text.
export function placeInDeck(deck: Deck, position: number): DeckPlace | undefined {
    let end = 0;
    return partsToScan(deck).find(({ text }) => {
        end += [...text].length + 1;
        return position < end;
    });
}
