import { expect, test } from "vitest";
import cases from "../../../../src/slides/decks/text_case.json";
import type { Deck } from "../../api/contracts";
import { placeInDeck, textToScan } from "./contents";

const deck = cases.deck as unknown as Deck;

test("patient data is looked for in the text that the backend looks through", () => {
    expect(textToScan(deck)).toBe(cases.text_to_scan);
});

test("what is found leads to where it stands", () => {
    const placeOf = (text: string) => {
        const { slide, elementId } = placeInDeck(deck, textToScan(deck).indexOf(text)) ?? {};
        return [slide?.id, elementId];
    };
    expect(placeOf("Pie\n")).toEqual([undefined, undefined]);
    expect(placeOf("Segundo")).toEqual(["a", "e2"]);
    expect(placeOf("Nota oculta")).toEqual(["b", undefined]);
    expect(placeOf("345 678")).toEqual(["b", undefined]);
});
