import type { ElementContent } from "../../api/contracts";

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

// A place in a deck. Nothing for what belongs to no slide, or to no element of it.
export type DeckPlace = { slide?: { id: string }; elementId?: string };
