import { expect, test } from "vitest";
import cases from "../../../../../src/slides/decks/text_case.json";
import type { Deck, Slide, SlideFormat } from "../../../api/contracts";
import { noResources } from "../../../features/slides/context";
import { fonts } from "../../../features/slides/fontFixture";
import { compositions, newSlide } from "../../../features/slides/parts";
import { preflight } from "../export/preflight";
import { refit } from "./refit";

const known = cases.deck as unknown as Deck;
const formatOf = (width: number, height: number, [top, right, bottom, left]: number[]) =>
    ({ ...known.format, id: `${width}`, width, height, safe: { top, right, bottom, left } }) as SlideFormat;
const formats = {
    slides: formatOf(1920, 1080, [0.05, 0.05, 0.05, 0.05]),
    narrow: formatOf(1440, 1080, [0.05, 0.05, 0.05, 0.05]),
    square: formatOf(1080, 1080, [0.06, 0.06, 0.08, 0.06]),
    carousel: formatOf(1080, 1350, [0.06, 0.06, 0.08, 0.06]),
    story: formatOf(1080, 1920, [0.14, 0.06, 0.2, 0.06]),
};

const sentence = "Las personas mayores de 65 años deberían vacunarse cada otoño. ";

function filled(slide: Slide): Slide {
    const elements = slide.elements.map((element) => {
        const { content } = element;
        if (content.type === "TITLE") content.text = "Gripe: a quién protege la vacuna";
        if (content.type === "TEXT") content.text = sentence.repeat(2);
        if (content.type === "BULLETS") content.items = [1, 2, 3, 4].map(() => sentence.trim());
        if (content.type === "CALLOUT") content.text = sentence.trim();
        if (content.type === "QUOTE") content.text = sentence.repeat(2);
        if (content.type === "TABLE")
            content.rows = content.rows.map((row) => row.map(() => "Una vez al año"));
        if (content.type === "CHART") {
            content.categories = ["Sí", "No"];
            content.series = [{ name: "", values: [3, 4] }];
            content.data_source_note = "Estudio";
        }
        return element;
    });
    return { ...slide, elements };
}

const shapes = ["overflow", "margins", "structure"];
const found = (deck: Deck) =>
    preflight(deck, noResources, fonts, { status: "ok", critical: 0, others: 0, unsearched: [] })
        .items.filter(({ check }) => shapes.includes(check))
        .map(({ message, slide }) => `${slide?.position}: ${message}`);

const pairs = Object.entries(formats).flatMap(([from, format]) =>
    Object.entries(formats).flatMap(([to, next]) => (from === to ? [] : [{ from, to, format, next }])),
);

test.each(pairs)("a deck keeps its order from $from to $to", ({ format, next }) => {
    const slides = compositions
        .filter(({ id }) => !["FIGURE", "BIBLIOGRAPHY", "COI", "BLANK"].includes(id))
        .map((composition) => filled(newSlide(composition, format)));
    const deck = { ...known, format, slides };
    expect(found(deck)).toEqual([]);
    expect(found(refit(deck, next, noResources, fonts))).toEqual([]);
});
