import { expect, test } from "vitest";
import cases from "../../../../../src/slides/decks/text_case.json";
import type { ConflictDisclosure, Deck, ElementContent, SourceRecord } from "../../../api/contracts";
import { noResources, type SlideResources } from "../../../features/slides/context";
import { fonts } from "../../../features/slides/fontFixture";
import { type PrivacyResult, preflight } from "./preflight";

const known = cases.deck as unknown as Deck;
const clean: PrivacyResult = { status: "ok", critical: 0, others: 0, unsearched: [] };
const style = { size: 40, bold: false, align: "LEFT" as const, color: null, shrink: false };
const inside = { x: 0.1, y: 0.1, w: 0.8, h: 0.3 };

const title = (text = "Tos", more = {}): ElementContent => ({
    type: "TITLE",
    text,
    style: { ...style, ...more },
});
const box: ElementContent = {
    type: "SHAPE",
    shape: "RECTANGLE",
    fill: "#ffffff",
    stroke: null,
    stroke_width: 0,
};
const chart = (...categories: string[]): ElementContent => ({
    type: "CHART",
    chart: "BAR",
    title: "",
    categories,
    series: [{ name: "", values: categories.map(() => 1) }],
    unit: "",
    data_source_note: "x",
    source_id: null,
    style: { ...style, size: 20 },
});
const quote = (source: string): ElementContent => ({
    type: "QUOTE",
    text: "Cita",
    attribution: "",
    source_id: source,
    style,
});

function deckOf(...slides: (ElementContent | [ElementContent, Partial<typeof inside>])[][]): Deck {
    return {
        ...known,
        slides: slides.map((contents, index) => ({
            ...known.slides[2],
            id: `${index}`,
            elements: contents.map((part, place) => {
                const [content, frame] = Array.isArray(part) ? part : [part, {}];
                return { id: `${index}${place}`, frame: { ...inside, ...frame }, content, locked: false };
            }),
        })),
    };
}

const source = (fields: Partial<SourceRecord>) =>
    ({
        id: "s",
        title: "F".repeat(71),
        authors: [],
        notices: [],
        validation_status: "VALIDATED",
        ...fields,
    }) as SourceRecord;
const withSource = (fields: Partial<SourceRecord>): SlideResources => ({
    ...noResources,
    sources: new Map([["s", source(fields)]]),
});
const bibliography: ElementContent = { type: "BIBLIOGRAPHY", title: "", source_ids: ["s"], style };

const found = (deck: Deck, res = noResources, privacy = clean) =>
    preflight(deck, res, fonts, privacy).items.map(
        ({ check, severity, message, slide }) =>
            `${severity[0]} ${check}${slide ? ` ${slide.position + 1}` : ""}: ${message}`,
    );

const conflict = { id: "c", statement: "x", sponsored_content: true } as ConflictDisclosure;

test.each<[string, string[], string[]]>([
    ["nothing", found(deckOf([title()])), []],
    ["no slide", found(deckOf()), ["E structure: El mazo no tiene láminas visibles."]],
    [
        "too much text",
        found(deckOf([title("Tos ".repeat(200))])),
        [
            expect.stringMatching(
                /^E overflow 1: El texto de «título» no cabe en su caja \(sobran \d+ px\)\.$/,
            ) as never,
        ],
    ],
    [
        "a text below a shape, and none above one",
        found(deckOf([box, title(), [box, { y: 0.12, h: 0.2 }]])),
        ["W structure 1: «forma» tapa el texto de «título»."],
    ],
    [
        "a text on another, and none beside one",
        found(deckOf([title(), [title(), { x: 0.5, w: 0.4 }], title("¿Tos?")])),
        ["W structure 1: «título» tapa el texto de «título»."],
    ],
    [
        "names that are cut in a chart",
        found(
            deckOf([
                chart("Sí", "No"),
                [
                    chart("Vacuna de la gripe en mayores de 65 años", "Vacuna de la gripe en embarazadas"),
                    { y: 0.5, w: 0.2 },
                ],
            ]),
        ),
        ["W overflow 1: Hay nombres de categorías que no caben en el gráfico y salen cortados."],
    ],
    [
        "letters that no font has",
        found(deckOf([title("Hola 漢漢")])),
        ["E fonts 1: La tipografía no incluye estos caracteres y no se pueden incrustar: 漢"],
    ],
    [
        "one colour on the same",
        found(deckOf([title("a", { color: "#FFFFFF" }), [title("b", { color: "#999999" }), { y: 0.5 }]])),
        [
            "E contrast 1: Contraste insuficiente (1,0:1; se recomienda 3:1) en «título».",
            "W contrast 1: Contraste insuficiente (2,8:1; se recomienda 3:1) en «título».",
        ],
    ],
    [
        "black letters on a dark photograph, and white ones",
        found(
            deckOf([
                { type: "FIGURE", image_id: null, image_path: "a", alt: "x", caption: "", fit: "COVER" },
                title("a", { color: "#000000" }),
                [title("b", { color: "#FFFFFF" }), { y: 0.3, h: 0.1 }],
            ]),
            {
                ...noResources,
                images: new Map([
                    [
                        "a",
                        {
                            width: 80,
                            height: 30,
                            coloursIn: () => ["#101010", "#202020", "#202020", "#202020", "#eeeeee"],
                        },
                    ],
                ]),
            },
        ).filter((finding) => finding.includes("contrast")),
        ["E contrast 1: Contraste insuficiente (1,2:1; se recomienda 3:1) en «título»."],
    ],
    [
        "the figure of a study that nobody can look up",
        found(deckOf([title("En el 90 % de los casos, según un estudio")])),
        ["W references 1: Se da la cifra de un estudio que la lámina no cita."],
    ],
    [
        "frames",
        found(
            deckOf([
                [title(), { x: -0.1 }],
                [title("b"), { y: 0.01 }],
            ]),
        ),
        [
            "E margins 1: «Título» se sale de la lámina y quedaría recortado.",
            "W margins 1: «Título» queda fuera de la zona segura.",
        ],
    ],
    [
        "a source that was retracted, told once",
        found(deckOf([quote("s")], [bibliography]), withSource({ notices: ["PREPRINT", "RETRACTED"] })),
        [`E references 1: Fuente retractada o retirada: «${"F".repeat(70)}…».`],
    ],
    [
        "a source without a list of them",
        found(deckOf([quote("s")]), withSource({})),
        ["W references: Hay citas o gráficos con fuente, pero el mazo no incluye bibliografía."],
    ],
    [
        "declarations that aren't shown",
        found(deckOf([title()]), { ...noResources, conflicts: [conflict] }),
        [
            "W coi: Tu perfil declara conflictos de intereses y el mazo no incluye la lámina de declaración.",
            "W coi: Hay una relación marcada como contenido patrocinado: puede haber obligaciones de transparencia.",
        ],
    ],
    [
        "a patient",
        found(
            deckOf(
                [title()],
                [{ type: "FIGURE", image_id: null, image_path: "a", alt: "a", caption: "", fit: "CONTAIN" }],
            ),
            { ...noResources, images: new Map([["a", { width: 9, height: 9 }]]) },
            {
                status: "ok",
                critical: 1,
                others: 2,
                unsearched: [
                    { path: "a", reason: "FAILED" },
                    { path: "logo", reason: "PARTLY" },
                ],
            },
        ),
        [
            "W privacy 2: Una imagen no se ha leído en busca de datos personales.",
            "W privacy: Una imagen no se ha podido leer del todo en busca de datos personales.",
            "E privacy: 1 posible dato personal crítico sin revisar. No se puede exportar.",
            "W privacy: 2 posibles datos personales de menor riesgo.",
        ],
    ],
])("the user is told of %s", (_, items, expected) => {
    expect(items).toEqual(expected);
});

test("the summary has a result for each of the checks", () => {
    const { summary, isBlocked } = preflight(deckOf([title("")]), noResources, fonts, {
        status: "unavailable",
    });
    expect(isBlocked).toBe(false);
    expect(summary).toMatchObject({ errors: 0, warnings: 1, acknowledged: false });
    expect(summary.checks).toHaveLength(10);
    expect(summary.checks.flatMap(({ id, outcome }) => (outcome === "OK" ? [] : `${id} ${outcome}`))).toEqual(
        ["structure WARNING", "privacy NOT_AVAILABLE"],
    );
});
