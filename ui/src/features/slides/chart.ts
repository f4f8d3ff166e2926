import type { ChartSeries, ElementContent } from "../../api/contracts";
import { colourDistance, mixColor } from "./colours";
import { colourOf, guide, type Place, type SlideContext } from "./context";
import type { Primitive, Rect } from "./primitives";

type Chart = Extract<ElementContent, { type: "CHART" }>;

const INTERVALS = 5;

export function decimalsOf(value: number) {
    const [digits, exponent] = value.toExponential().split("e");
    return Math.max(0, (digits.split(".")[1]?.length ?? 0) - Number(exponent));
}

// With all decimals that it has, or with those that it is to have.
export function formatChartNumber(value: number, decimals?: number) {
    const most = Math.min(20, decimals ?? decimalsOf(value));
    return value.toLocaleString("es-ES", {
        minimumFractionDigits: Math.min(20, decimals ?? 0),
        maximumFractionDigits: most,
    });
}

const rounded = (value: number) => Number(value.toPrecision(12));

// The values at which an axis is marked, with the decimals that tell them apart.
export function chartTicks(low: number, high: number) {
    if (high <= low) return { ticks: [low], decimals: decimalsOf(low) };
    const raw = (high - low) / INTERVALS;
    const magnitude = 10 ** Math.floor(Math.log10(raw));
    const step = rounded(([1, 2, 2.5, 5, 10].find((factor) => factor * magnitude >= raw) ?? 10) * magnitude);
    const first = Math.floor(low / step);
    const ticks = [];
    for (let index = first; index * step <= high + 0.999 * step; index++) ticks.push(rounded(index * step));
    return { ticks, decimals: decimalsOf(step) };
}

// For series that the theme's own colours can't tell apart.
const OTHER_COLOURS = [
    "#0072B2",
    "#E69F00",
    "#009E73",
    "#CC79A7",
    "#56B4E9",
    "#D55E00",
    "#F0E442",
    "#8C564B",
];
// Between two colours that everybody tells apart at a glance, and of a bar from the slide.
const APART = 0.18;

// One colour for each series. The theme's come first, as far as they differ from those before them for everybody.
export function paletteOf({ theme, background }: SlideContext, series: number) {
    const { accent, muted, text } = theme;
    const candidates = [
        accent,
        muted,
        mixColor(accent, background, 0.5),
        text,
        mixColor(muted, background, 0.5),
        mixColor(accent, text, 0.5),
        ...OTHER_COLOURS,
    ];
    const palette = [accent];
    const nearest = (colour: string) =>
        Math.min(...[background, ...palette].map((other) => colourDistance(colour, other)));
    while (palette.length < series) {
        const farthest = candidates.reduce((one, other) => (nearest(other) > nearest(one) ? other : one));
        palette.push(candidates.find((colour) => nearest(colour) > APART) ?? farthest);
    }
    return palette;
}

export const hasData = ({ categories, series }: Chart) =>
    categories.length > 0 && series.some(({ values }) => values.some((value) => value !== null));

const MOST_LABELLED = 12;
const LEAST_PLOT = 10;

// Whether each of its bars says its value.
export const isLabelled = ({ chart, categories, series }: Chart) =>
    chart === "BAR" && categories.length * series.length <= MOST_LABELLED;

type Legend = { series: ChartSeries[]; palette: string[]; color: string };

// Says which colour is which. Gives its height.
function drawLegend({ pen, context, size, x, y, w }: Place, { series, palette, color }: Legend) {
    if (series.length < 2) return 0;
    let [left, top, foot] = [x, y, y];
    for (const [index, { name }] of series.entries()) {
        const text = name.trim() || `Serie ${index + 1}`;
        const width = Math.min(pen.fonts.measure(text, context.body, size) + 1, w - 1.4 * size);
        const room = 2.4 * size + width;
        if (left > x && left + room - size > x + w) {
            left = x;
            top = foot;
        }
        pen.draw({
            t: "rect",
            x: left,
            y: top + 0.375 * size,
            w: size,
            h: 0.75 * size,
            fill: palette[index],
        });
        const height = pen.text({
            x: left + 1.4 * size,
            y: top,
            w: width,
            text,
            font: context.body,
            size,
            color,
            pitch: 1.5,
        });
        foot = Math.max(foot, top + height);
        left += room;
    }
    return foot - y + 0.3 * size;
}

export function layoutChart(chart: Chart, place: Place) {
    const { pen, context, size: n, x, y, w, h } = place;
    const { theme, background, body, bodyBold } = context;
    const color = colourOf(chart.style, context);
    let cursor = y;
    if (chart.title.trim())
        cursor += pen.text({ x, y, w, text: chart.title, font: bodyBold, size: 1.15 * n, color }) + 0.3 * n;
    if (!hasData(chart)) {
        pen.report("EMPTY_CHART");
        if (context.mode === "edit") {
            const height = Math.max(3 * n, y + h - cursor);
            const frame = { stroke: theme.muted, strokeWidth: 2, dashed: true };
            pen.draw({ t: "rect", x, y: cursor, w, h: height, ...frame });
            guide(place, "Gráfico sin datos. Introduce tus datos y su procedencia en el panel.", {
                x: x + n,
                y: cursor + n,
                w: Math.max(1, w - 2 * n),
                color: theme.muted,
            });
        }
        return h;
    }

    const { categories, series } = chart;
    const palette = paletteOf(context, series.length);
    const v = 0.8 * n;
    cursor += drawLegend({ ...place, y: cursor, size: v }, { series, palette, color });

    const note = chart.data_source_note.trim() && `Datos: ${chart.data_source_note.trim()}`;
    const noteLook = { x, w, text: note, font: body, size: v, color: theme.muted };
    const noteHeight = note ? pen.heightOf(note, body, v, w) + 0.4 * v : 0;

    const values = series.flatMap((one) => one.values.filter((value) => value !== null));
    const [low, high] = [Math.min(0, ...values), Math.max(0, ...values)];
    const { ticks, decimals } = chartTicks(low, high === low ? low + 1 : high);
    const unit = chart.unit.trim();
    const widthOf = (text: string) => pen.fonts.measure(text, body, v);
    const widest = (texts: string[]) => Math.max(...texts.map(widthOf));
    const tickNumbers = ticks.map((tick) => formatChartNumber(tick, decimals));
    // A long unit stands above the axis once, and not beside each of its values.
    const isUnitApart = widthOf(unit) > 0.12 * w;
    const tickTexts = tickNumbers.map((text) => (unit && !isUnitApart ? `${text} ${unit}` : text));
    if (isUnitApart)
        cursor += pen.text({ x, y: cursor, w, text: unit, font: body, size: v, color: theme.muted });

    const isLying = chart.chart === "HORIZONTAL_BAR";
    // Below lying bars, half of the first value stands before the axis.
    const before = isLying
        ? Math.max(Math.min(0.3 * w, widest(categories)) + 0.6 * v, widthOf(tickTexts[0]) / 2)
        : widest(tickTexts) + 0.6 * v;
    const left = x + before;
    const right = x + w - (isLying ? widest(tickTexts) / 2 : 0.4 * v);
    // For the values above the highest bar, and below the lowest.
    const room = isLabelled(chart) ? 1.1 * v : 0;
    const below = low < 0 ? room : 0;
    const top = cursor + 0.4 * v + room;
    const bottom = y + h - noteHeight - 1.9 * v - below;
    const plot = {
        x: left,
        y: top,
        w: Math.max(LEAST_PLOT, right - left),
        h: Math.max(LEAST_PLOT, bottom - top),
    };
    if (Math.min(right - left, bottom - top) < LEAST_PLOT) pen.report("SMALL_CHART");
    // Of names that would stand upon each other, or have no room for a word, only some are written.
    const band = (isLying ? plot.h : plot.w) / categories.length;
    const step = Math.ceil((isLying ? LINE * v : Math.min(widest(categories), 4 * v) + 0.4 * v) / band);
    const roomOf = (index: number) => {
        const middle = left + band * (index + 0.5);
        return isLying ? 0.3 * w : Math.min(step * band - 0.4 * v, 2 * (middle - x), 2 * (x + w - middle));
    };
    const names = everyOther(
        categories.map((name, index) => shortened(name, roomOf(index), widthOf)),
        step,
    );
    if (names.some((name, index) => name !== categories[index])) pen.report("CUT_NAMES");
    const gap = (isLying ? plot.w : plot.h) / Math.max(1, ticks.length - 1);
    const marks = everyOther(tickTexts, Math.ceil((isLying ? widest(tickTexts) + 0.5 * v : LINE * v) / gap));
    pen.check({ text: [...categories, ...tickTexts].join(" "), font: body, size: v, color, area: plot });

    const [first, last] = [ticks[0], ticks[ticks.length - 1]];
    const share = (value: number) => (value - first) / (last - first || 1);
    const grid = { stroke: mixColor(theme.muted, background, 0.65), strokeWidth: 1 };
    const label = { font: body, size: v };
    const { ascent } = pen.fonts.metrics(body, v);
    const layout = { chart, names, plot, share, palette, color, label, ascent, below };
    for (const [index, tick] of ticks.entries()) {
        const at = isLying ? plot.x + share(tick) * plot.w : plot.y + plot.h * (1 - share(tick));
        pen.draw(isLying ? upright(plot, at, grid) : level(plot, at, grid));
        pen.label({
            ...label,
            text: marks[index],
            color: theme.muted,
            ...(isLying
                ? { x: at, y: plot.y + plot.h + 0.4 * v + ascent, anchor: "middle" }
                : { x: plot.x - 0.5 * v, y: at + ascent / 2.6, anchor: "end" }),
        });
    }
    if (isLying) drawLyingBars(place, layout);
    else drawUpright(place, layout);
    const zero = { stroke: color, strokeWidth: 2 };
    pen.draw(
        isLying
            ? upright(plot, plot.x + share(0) * plot.w, zero)
            : level(plot, plot.y + plot.h * (1 - share(0)), zero),
    );
    if (note) pen.text({ ...noteLook, y: y + h - noteHeight + 0.4 * v });
    return h;
}

const LINE = 1.1;

// With a step of 3, the first of each three texts. The others are empty.
const everyOther = (texts: string[], step: number) =>
    texts.map((text, index) => (index % step > 0 ? "" : text));

type Line = { stroke: string; strokeWidth: number };

const upright = (plot: Rect, x: number, line: Line): Primitive => ({
    t: "line",
    x1: x,
    y1: plot.y,
    x2: x,
    y2: plot.y + plot.h,
    ...line,
});
const level = (plot: Rect, y: number, line: Line): Primitive => ({
    t: "line",
    x1: plot.x,
    y1: y,
    x2: plot.x + plot.w,
    y2: y,
    ...line,
});

// The text, or as much of its beginning as there is room for.
function shortened(text: string, room: number, widthOf: (text: string) => number) {
    if (widthOf(text) <= room) return text;
    const letters = [...text];
    while (letters.length > 1 && widthOf(`${letters.join("")}…`) > room) letters.pop();
    return `${letters.join("")}…`;
}

type Layout = {
    chart: Chart;
    names: string[];
    plot: Rect;
    share: (value: number) => number;
    palette: string[];
    color: string;
    label: { font: SlideContext["body"]; size: number };
    ascent: number;
    // What is kept free between the bars and the names of the categories.
    below: number;
};

function drawUpright(place: Place, layout: Layout) {
    const { chart, names, plot, share, palette, color, label, ascent, below } = layout;
    const { pen, size: n } = place;
    const { categories, series } = chart;
    const v = label.size;
    const bars: Bar[] = [];
    const band = plot.w / categories.length;
    const heightOf = (value: number) => plot.y + plot.h * (1 - share(value));
    const middleOf = (index: number) => plot.x + band * (index + 0.5);
    for (const [index, text] of names.entries())
        pen.label({
            ...label,
            x: middleOf(index),
            y: plot.y + plot.h + below + 0.4 * v + ascent,
            text,
            color,
            anchor: "middle",
        });
    for (const [index, { values }] of series.entries()) {
        const stroke = palette[index];
        if (chart.chart === "LINE") {
            drawLine(
                place,
                stroke,
                n,
                values.map((value, at) => (value === null ? null : [middleOf(at), heightOf(value)])),
            );
            continue;
        }
        const width = (0.7 * band) / series.length;
        for (const [at, value] of values.entries()) {
            if (value === null) continue;
            const { start: y, length: h } = lengthways(value, heightOf(0), heightOf(value), value < 0);
            const x = plot.x + band * (at + 0.15) + width * index;
            bars.push({ x, y, w: 0.92 * width, h, value, fill: stroke });
        }
    }
    const values = isLabelled(chart) ? valuesOf(bars, place, layout) : [];
    for (const { value, ...bar } of bars) pen.draw({ t: "rect", ...bar });
    for (const { text, area, size } of values)
        pen.label({ ...label, size, x: area.x, y: area.y + area.h, text, color });
}

type Bar = Rect & { value: number; fill: string };

// Of a bar that isn't zero, so much is seen beside the line of its axis, however small it is among the others.
const SEEN = 5;

// Where a bar begins, and how long it is. Its end lies after its zero, or before it.
function lengthways(value: number, zero: number, end: number, isAfter: boolean) {
    const length = value === 0 ? 1 : Math.max(SEEN, Math.abs(end - zero));
    return { start: isAfter ? zero : zero - length, length };
}

const SMALLER = [1, 0.85, 0.7];

const touch = (one: Rect, other: Rect, gap: number) =>
    one.x < other.x + other.w + gap &&
    one.x + one.w + gap > other.x &&
    one.y < other.y + other.h &&
    one.y + one.h > other.y;

// Each bar's value, whole and at its end, in the largest letters in which none meets another or a bar. A chart in which
// that can't be says none of them.
function valuesOf(bars: Bar[], { pen, x, w }: Place, { plot, label }: Layout) {
    const { font, size: usual } = label;
    // Before it stand the values of the axis.
    const left = plot.x - 0.2 * usual;
    for (const share of SMALLER) {
        const size = share * usual;
        const { ascent } = pen.fonts.metrics(font, size);
        const values = bars.map((bar) => {
            const text = formatChartNumber(bar.value);
            const width = pen.fonts.measure(text, font, size);
            const y = bar.value >= 0 ? bar.y - 0.25 * size - ascent : bar.y + bar.h + 0.15 * size;
            return { text, size, bar, area: { x: bar.x + (bar.w - width) / 2, y, w: width, h: ascent } };
        });
        const isWhole = values.every(
            ({ area, bar }, index) =>
                area.x >= left &&
                area.x + area.w <= x + w &&
                bars.every((other) => other === bar || !touch(area, other, 0)) &&
                values.slice(0, index).every((other) => !touch(area, other.area, 0.3 * size)),
        );
        if (isWhole) return values;
    }
    pen.report("NO_VALUES");
    return [];
}

// A missing value ends the line; the next one begins another.
function drawLine({ pen }: Place, stroke: string, n: number, points: ([number, number] | null)[]) {
    let run: [number, number][] = [];
    const end = () => {
        if (run.length > 1)
            pen.draw({ t: "polyline", points: run, stroke, strokeWidth: Math.max(2, 0.12 * n) });
        run = [];
    };
    for (const point of points) {
        if (!point) {
            end();
            continue;
        }
        const radius = 0.18 * n;
        pen.draw({ t: "ellipse", cx: point[0], cy: point[1], rx: radius, ry: radius, fill: stroke });
        run.push(point);
    }
    end();
}

function drawLyingBars(place: Place, { chart, names, plot, share, palette, color, label, ascent }: Layout) {
    const { pen } = place;
    const band = plot.h / names.length;
    const thickness = (0.7 * band) / chart.series.length;
    for (const [at, name] of names.entries()) {
        const top = plot.y + band * (at + 0.15);
        pen.label({
            ...label,
            x: plot.x - 0.5 * label.size,
            y: top + 0.35 * band + ascent / 2.6,
            text: name,
            color,
            anchor: "end",
        });
        for (const [index, { values }] of chart.series.entries()) {
            const value = values[at];
            if (value === null || value === undefined) continue;
            const [zero, end] = [0, value].map((place) => plot.x + share(place) * plot.w);
            const { start, length } = lengthways(value, zero, end, value > 0);
            pen.draw({
                t: "rect",
                x: start,
                y: top + thickness * index,
                w: length,
                h: 0.92 * thickness,
                fill: palette[index],
            });
        }
    }
}
