import { expect, test } from "vitest";
import type {
    ConflictDisclosure,
    Deck,
    ElementContent,
    NormRect,
    SourceRecord,
    TextStyle,
} from "../../api/contracts";
import { chartTicks, formatChartNumber } from "./chart";
import { noResources, type SlideMode, type SlideResources } from "./context";
import { fonts } from "./fontFixture";
import { layoutDeck, layoutSlide } from "./layout";
import { cleanText, wrapText } from "./text";

const style = (fields: Partial<TextStyle> = {}): TextStyle => ({
    size: 50,
    bold: false,
    align: "LEFT",
    color: null,
    shrink: false,
    ...fields,
});

function deckOf(...slides: ElementContent[][]): Deck {
    return {
        format: {
            width: 1000,
            height: 1000,
            safe: { top: 0.05, right: 0.05, bottom: 0.05, left: 0.05 },
        },
        theme: {
            background: "#FFFFFF",
            surface: "#EEEEEE",
            text: "#000000",
            muted: "#777777",
            accent: "#123456",
            accent_text: "#FFFFFF",
            heading_font: "PLEX_SERIF",
            body_font: "PLEX_SANS",
            logo_path: null,
            show_logo: false,
            show_page_number: true,
            footer_text: "",
        },
        slides: slides.map((contents, index) => ({
            id: `${index}`,
            name: "",
            background: null,
            notes: "",
            hidden: false,
            elements: contents.map((content, place) => ({
                id: `${index}-${place}`,
                frame: { x: 0.1, y: 0.1, w: 0.5, h: 0.5 },
                content,
                locked: false,
            })),
        })),
    } as unknown as Deck;
}

function layout(contents: ElementContent[], res: SlideResources = noResources, mode: SlideMode = "export") {
    const deck = deckOf(contents);
    return layoutSlide(deck, deck.slides[0], 0, 1, res, fonts, mode);
}

const linesOf = ({ prims }: ReturnType<typeof layout>) =>
    prims.flatMap((primitive) => (primitive.t === "text" ? primitive.text : []));

test("a slide says that there are no interests only where none was declared", () => {
    const slide: ElementContent = {
        type: "COI",
        title: "Conflictos de intereses",
        include_all: false,
        conflict_ids: [],
        style: style(),
    };
    const declared = { id: "a", statement: "Asesoro a Sales S.A.", relationship: "", entity: "" };
    const withDeclared = { ...noResources, conflicts: [declared as ConflictDisclosure] };
    const said = (content: ElementContent, res?: SlideResources) => linesOf(layout([content], res)).join(" ");
    expect(said(slide)).toContain("Sin conflictos de intereses declarados.");
    expect(said(slide, withDeclared)).not.toContain("onflictos");
    expect(said({ ...slide, include_all: true }, withDeclared)).toContain(declared.statement);
});

test("a line is as wide as its letters together", () => {
    // From the font's own table: of 1000 parts, each figure has 600.
    expect(fonts.measure("1020", "sans", 10)).toBeCloseTo(24);
    expect(fonts.measure("AV", "sans", 1)).toBe(
        fonts.measure("A", "sans", 1) + fonts.measure("V", "sans", 1),
    );
    expect(fonts.measure("12\u202f500", "mono", 1)).toBe(fonts.measure("12 500", "mono", 1));
});

test("a letter that the font lacks is taken from another, and only what all lack is missing", () => {
    expect(fonts.lettersOf("β-b", "serifBold").map(({ font }) => font)).toEqual([
        "sansBold",
        "serifBold",
        "serifBold",
    ]);
    // No font of the family has the signs of ions and small numbers.
    expect(fonts.lettersOf("a⁺³", "mono").map(({ font }) => font)).toEqual(["mono", "signs", "mono"]);
    expect(fonts.missingGlyphs("β‑⁻₊\u2009漢漢", "serif")).toEqual(["漢"]);
});

test.each([
    ["10\v20 mg", "10\n20 mg"],
    ["Cefale\u0301a", "Cefaléa"],
    ["a\r\nb\u2028c\u0007\u200b", "a\nb\nc"],
])("what was pasted from elsewhere is made clean: %j", (text, clean) => {
    expect(cleanText(text)).toBe(clean);
});

test("lines end between words, and within one only if no line could take it", () => {
    const wrap = (text: string, most: number) => wrapText(fonts, text, "mono", 10, most);
    // Each letter of this font is 6 wide.
    expect(wrap("uno  dos tres", 48)).toEqual(["uno dos", "tres"]);
    expect(wrap("a\n\nb", 60)).toEqual(["a", "", "b"]);
    expect(wrap("ancho", 1)).toEqual([..."ancho"]);
});

test.each([
    ["ab esternocleido de", 7, ["ab", "ester-", "noclei-", "do de"]],
    ["Piperacilina-tazobactam", 14, ["Piperacilina-", "tazobactam"]],
    ["(Piperacilina-tazobactam)", 10, ["(Piperaci-", "lina-", "tazobac-", "tam)"]],
    ["10.1056/NEJMoa2034577", 12, ["10.1056/", "NEJMoa203457", "7"]],
    ["instrucción", 8, ["instruc-", "ción"]],
    ["transporte", 6, ["trans-", "porte"]],
])("a word that no line can take is divided where a person would: %s", (text, letters, lines) => {
    expect(wrapText(fonts, text, "mono", 10, letters * 6)).toEqual(lines);
});

test("a text shrinks until it fits, down to 60 %", () => {
    const text = "palabra ".repeat(40);
    const { issues, sizes } = layout([{ type: "TEXT", text, style: style({ shrink: true }) }]);
    expect(sizes["0-0"]).toBeLessThan(50);
    expect(issues.map(({ kind }) => kind)).toEqual(["SHRUNK"]);
    const long = layout([{ type: "TEXT", text: text.repeat(4), style: style({ shrink: true }) }]);
    expect(long.sizes["0-0"]).toBe(30);
    expect(long.issues.map(({ kind }) => kind)).toEqual(["SHRUNK", "OVERFLOW"]);
});

test("a title ends before the logo beside it", () => {
    const deck = deckOf([{ type: "TITLE", text: "palabra ".repeat(20), style: style({}) }]);
    deck.theme = { ...deck.theme, show_logo: true, logo_path: "a" };
    deck.slides[0].elements[0].frame = { x: 0.05, y: 0.05, w: 0.9, h: 0.4 };
    const res = { ...noResources, images: new Map([["a", { width: 300, height: 100 }]]) };
    const { prims, boxes } = layoutSlide(deck, deck.slides[0], 0, 1, res, fonts, "export");
    const logo = prims.find(({ t }) => t === "image");
    expect(logo).toMatchObject({ x: 770, w: 180 });
    expect(boxes["0-0"]).toEqual({ x: 50, y: 50, w: 690, h: 400 });
});

test("the logo covers no text, or the slide says so", () => {
    const seen = (frame: NormRect, text: string) => {
        const deck = deckOf([{ type: "TEXT", text, style: style({}) }]);
        deck.theme = { ...deck.theme, show_logo: true, logo_path: "a" };
        deck.slides[0].elements[0].frame = frame;
        const res = { ...noResources, images: new Map([["a", { width: 300, height: 100 }]]) };
        const { boxes, issues } = layoutSlide(deck, deck.slides[0], 0, 1, res, fonts, "export");
        return [boxes["0-0"].w, ...issues.map(({ kind }) => kind)];
    };
    const wide = { x: 0.05, y: 0.05, w: 0.9, h: 0.6 };
    expect(seen(wide, "palabra ".repeat(20))).toEqual([690]);
    expect(seen(wide, "palabra")).toEqual([900]);
    expect(seen({ ...wide, x: 0.7, w: 0.25 }, "palabra ".repeat(4))).toEqual([250, "UNDER_LOGO"]);
});

test("a picture fills its frame, or is whole in the middle of it", () => {
    const res = { ...noResources, images: new Map([["a", { width: 200, height: 100 }]]) };
    const figure = (fit: "COVER" | "CONTAIN") =>
        layout(
            [{ type: "FIGURE", image_id: null, image_path: "a", alt: "", caption: "", fit }],
            res,
        ).prims.find(({ t }) => t === "image");
    expect(figure("COVER")).toMatchObject({ x: 100, y: 100, w: 500, h: 500, sx: 0.25, sw: 0.5, sh: 1 });
    expect(figure("CONTAIN")).toMatchObject({ x: 100, y: 225, w: 500, h: 250, sx: 0, sw: 1 });
});

test.each([
    [0, 7, ["0", "2", "4", "6", "8"]],
    [0, 0.12, ["0,000", "0,025", "0,050", "0,075", "0,100", "0,125"]],
    [-3, 0, ["-3", "-2", "-1", "0"]],
])("an axis from %s to %s tells its marks apart", (low, high, texts) => {
    const { ticks, decimals } = chartTicks(low, high);
    expect(ticks.map((tick) => formatChartNumber(tick, decimals))).toEqual(texts);
});

test("a value has all decimals that were entered", () => {
    expect([0.004, 12.125, 17, 1e-7].map((value) => formatChartNumber(value))).toEqual([
        "0,004",
        "12,125",
        "17",
        "0,0000001",
    ]);
});

test("a bar hangs from zero, and a missing value leaves a gap", () => {
    const chart = (values: (number | null)[], kind: "BAR" | "LINE") =>
        layout([
            {
                type: "CHART",
                chart: kind,
                title: "",
                categories: values.map(String),
                series: [{ name: "", values }],
                unit: "",
                data_source_note: "",
                source_id: null,
                style: style({ size: 20 }),
            },
        ]).prims;
    const bars = chart([2, null, -2], "BAR").filter((primitive) => primitive.t === "rect");
    expect(bars).toHaveLength(2);
    expect(bars[0].y + bars[0].h).toBeCloseTo(bars[1].y);
    const lines = chart([1, 2, null, 3, 4], "LINE").filter((primitive) => primitive.t === "polyline");
    expect(lines.map(({ points }) => points.length)).toEqual([2, 2]);
});

test("references are numbered without gaps", () => {
    const source = { id: "b", title: "Sal", authors: [], notices: [] } as unknown as SourceRecord;
    const slide = layout([{ type: "BIBLIOGRAPHY", title: "", source_ids: ["a", "b"], style: style() }], {
        ...noResources,
        sources: new Map([["b", source]]),
    });
    expect(linesOf(slide)).toEqual(["1.", "Sal.", "1 / 1"]);
    expect(slide.issues).toEqual([{ elementId: "0-0", kind: "MISSING_SOURCE", detail: "a" }]);
});

test("a text is told what it stands on", () => {
    const shape = (fill: string | null): ElementContent => ({
        type: "SHAPE",
        shape: "ELLIPSE",
        fill,
        stroke: fill ? null : "#FF0000",
        stroke_width: 2,
    });
    const text: ElementContent = { type: "TEXT", text: "a ".repeat(150), style: style() };
    const { texts } = layout([shape("#111111"), shape(null), text, shape("#222222")]);
    expect(texts.flatMap(({ backgrounds }) => backgrounds)).toEqual(["#111111", "#FFFFFF"]);
    const callout = layout([{ type: "CALLOUT", label: "", text: "x", tone: "ACCENT", style: style() }]);
    expect(callout.texts[0]).toMatchObject({ color: "#FFFFFF", backgrounds: ["#123456"] });
});

test("what is exported has nothing but content, and closes the gaps of hidden slides", () => {
    const title = (text: string): ElementContent => ({ type: "TITLE", text, style: style() });
    const deck = deckOf([title("")], [title("Oculta")], [title("Fin")]);
    deck.slides[1].hidden = true;
    const all = (mode: SlideMode) => layoutDeck(deck, noResources, fonts, mode).map(linesOf);
    expect(all("export")).toEqual([["1 / 2"], ["Fin", "2 / 2"]]);
    expect(all("edit")).toEqual([
        ["Escribe el título", "1 / 3"],
        ["Oculta", "2 / 3"],
        ["Fin", "3 / 3"],
    ]);
});
