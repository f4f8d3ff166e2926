import { expect, test } from "vitest";
import type { ElementContent } from "../../api/contracts";
import { formatChartNumber, layoutChart, paletteOf } from "./chart";
import { colourDistance } from "./colours";
import type { SlideContext } from "./context";
import { fonts } from "./fontFixture";
import { Pen, type Primitive, type Rect } from "./primitives";

type Chart = Extract<ElementContent, { type: "CHART" }>;

const context = {
    theme: { accent: "#1F6F78", muted: "#5C6670", text: "#1B1F23" },
    background: "#FFFFFF",
    fonts,
    mode: "export",
    body: "sans",
    bodyBold: "sansBold",
} as unknown as SlideContext;

const frame = { x: 60, y: 40, w: 800, h: 600 };

function draw(fields: Partial<Chart>, size = 36) {
    const pen = new Pen(fonts);
    const chart = { title: "", unit: "", data_source_note: "", style: {}, ...fields } as Chart;
    layoutChart(chart, { ...frame, pen, size, context });
    const kinds = pen.issues.map(({ kind }) => kind);
    return { prims: pen.prims, kinds };
}

const numbers = {
    decimals: [0.04, 0.125, 0.0312, 0.2],
    thousands: [1_250_000, 998_500, 12, 430_250],
    negative: [-3.5, 2.25, -0.1, 4],
    alike: [120.5, 121, 25, 131.25],
};

const meet = (one: Rect, other: Rect) =>
    one.x < other.x + other.w &&
    one.x + one.w > other.x &&
    one.y < other.y + other.h &&
    one.y + one.h > other.y;

// Every text stands inside, and nothing upon it.
function expectWhole(prims: Primitive[]) {
    const areas = prims.map((prim): Rect | null => {
        if (prim.t === "rect") return prim;
        // What the letters fill, and not their line.
        return prim.t === "text"
            ? { x: prim.x, y: prim.y - 0.6 * prim.size, w: prim.width, h: 0.55 * prim.size }
            : null;
    });
    for (const [index, prim] of prims.entries()) {
        const area = areas[index];
        if (prim.t !== "text" || !area || !prim.text) continue;
        expect(area.x, prim.text).toBeGreaterThanOrEqual(frame.x - 1);
        expect(area.x + area.w, prim.text).toBeLessThanOrEqual(frame.x + frame.w + 1);
        const cover = prims.find((other, place) => {
            const its = areas[place];
            return place !== index && its && (other.t === "text" ? other.text : true) && meet(area, its);
        });
        expect(cover, prim.text).toBeUndefined();
    }
}

const cases = (["BAR", "HORIZONTAL_BAR", "LINE"] as const).flatMap((chart) =>
    Object.entries(numbers).flatMap(([name, values]) =>
        [1, 2, 3, 5, 8].flatMap((series) =>
            [2, 4, 24].map((categories) => ({ chart, name, values, series, categories })),
        ),
    ),
);

test.each(cases)(
    "$chart of $series series with $categories categories, $name: every text is whole",
    (one) => {
        const { prims } = draw({
            chart: one.chart,
            unit: one.series === 2 ? "mililitros por minuto y 1,73 m²" : "%",
            categories: Array.from(
                { length: one.categories },
                (_, index) => `De ${index} a ${index + 4} años`,
            ),
            series: Array.from({ length: one.series }, (_, index) => ({
                name:
                    index % 2 ? `Grupo ${index}` : "Personas que tomaron el tratamiento durante doce semanas",
                values: Array.from({ length: one.categories }, (_, at) => one.values[(at + index) % 4]),
            })),
        });
        expectWhole(prims);
    },
);

test("bars say their values, or the slide that they don't", () => {
    const chart = (values: number[]): Partial<Chart> => ({
        chart: "BAR",
        categories: ["Antes", "Después"],
        series: values.map((value, index) => ({ name: `${index}`, values: [value, value + 1] })),
    });
    const textsOf = ({ prims }: ReturnType<typeof draw>) =>
        prims.flatMap((prim) => (prim.t === "text" ? prim.text : []));
    const few = draw(chart([120.5, 131.25]));
    expect(textsOf(few)).toEqual(
        expect.arrayContaining([120.5, 121.5, 131.25, 132.25].map((value) => formatChartNumber(value))),
    );
    expect(few.kinds).toEqual([]);
    const many = draw(chart([1_250_000, 1_250_001, 1_250_002, 1_250_003, 1_250_004, 1_250_005]));
    expect(textsOf(many)).not.toContain("1.250.003");
    expect(many.kinds).toEqual(["NO_VALUES"]);
});

test.each<[string, Partial<Chart>]>([
    ["a long value below lying bars with short names", { chart: "HORIZONTAL_BAR", unit: "UFC/ml" }],
    ["the long value of the first bar, beside those of the axis", { chart: "BAR" }],
])("%s is whole", (_, fields) => {
    const values = [-1_210_000, 1, 2, 3, 4, 5, 6, 7, 8, 9];
    const { prims } = draw({
        ...fields,
        categories: values.map((value) => `${value % 10}`),
        series: [{ name: "", values }],
    });
    expectWhole(prims);
});

test("a chart says that its box is too small for it", () => {
    const fields: Partial<Chart> = {
        chart: "LINE",
        title: "Tensión",
        categories: ["Antes", "Después"],
        series: [{ name: "", values: [1, 2] }],
    };
    expect(draw(fields, 26).kinds).toEqual([]);
    expect(draw(fields, 200).kinds).toContain("SMALL_CHART");
});

test.each(["BAR", "HORIZONTAL_BAR"] as const)("a %s among much larger ones is seen", (chart) => {
    const { prims } = draw({
        chart,
        categories: ["Muchas", "Pocas", "Menos"],
        series: [{ name: "", values: [1_250_000, 12, -12] }],
    });
    const bars = prims.filter((prim) => prim.t === "rect");
    expect(bars).toHaveLength(3);
    const [, few, fewer] = bars.map(({ x, y, w, h }) => (chart === "BAR" ? [y, h] : [x, w]));
    for (const [, length] of [few, fewer]) expect(length).toBeGreaterThan(3);
    // Each on its own side of the axis.
    expect(few[0] !== fewer[0] && Math.abs(few[0] - fewer[0])).toBeCloseTo(few[1]);
});

test.each([
    ["#1F6F78", "#5C6670", "#1B1F23", "#FFFFFF"],
    ["#C0392B", "#27AE60", "#222222", "#FFFFFF"],
    ["#FFD166", "#9AA5B1", "#F7F7F7", "#16171A"],
    ["#000000", "#000000", "#000000", "#FFFFFF"],
])(
    "eight series with the theme %s %s have colours that everybody tells apart",
    (accent, muted, text, background) => {
        const palette = paletteOf({ theme: { accent, muted, text }, background } as SlideContext, 8);
        for (const [index, colour] of palette.entries())
            for (const other of palette.slice(0, index))
                expect(colourDistance(colour, other), `${colour} ${other}`).toBeGreaterThan(0.07);
    },
);
