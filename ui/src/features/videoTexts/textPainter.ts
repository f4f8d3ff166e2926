import type { TimeRange } from "../../api/contracts";
import { type LineHeight, loadFamilies, ownFaceOf } from "./ownFonts";
import type { Look, Run, ScriptEvent } from "./subtitleScript";
import "@fontsource/ibm-plex-sans/700.css";
import "@fontsource/ibm-plex-serif/400.css";
import "@fontsource/ibm-plex-serif/700.css";
import "@fontsource/ibm-plex-mono/700.css";

type Context = CanvasRenderingContext2D;

// A size in a script is the height of the font's line.
const METRICS: Record<string, LineHeight> = {
    "IBM Plex Sans": [1.12, 0.275],
    "IBM Plex Serif": [1.15, 0.286],
    "IBM Plex Mono": [1.025, 0.275],
};

function metricsOf({ font, isBold, size }: Look) {
    const [above, below] = ownFaceOf(font, isBold)?.line ?? METRICS[font] ?? METRICS["IBM Plex Sans"];
    const letters = size / (above + below);
    return { letters, above: letters * above };
}

function fontOf(look: Look, enlarged = 1) {
    // In the weight that it has: ffmpeg makes no other one bold.
    const own = ownFaceOf(look.font, look.isBold);
    const name = own?.name ?? look.font;
    return `${own?.weight ?? (look.isBold ? 700 : 400)} ${enlarged * metricsOf(look).letters}px "${name}", "IBM Plex Sans", sans-serif`;
}

// Canvases draw with what is loaded, and load nothing by themselves.
export async function loadFonts(events: ScriptEvent[]) {
    const runs = events.flatMap(({ lines }) => lines.flat());
    await loadFamilies(runs.map(({ font }) => font).filter((font) => !(font in METRICS)));
    const fonts = new Set(runs.map((run) => fontOf({ ...run, size: 20 })));
    await Promise.allSettled([...fonts].map((font) => document.fonts.load(font)));
}

// How wide a run is in the video, and by how much the page must stretch it to that.
type Measured = Run & { width: number; stretch: number };

// The program's window rounds the width of each letter to whole pixels, which ffmpeg doesn't. So they are measured this
// many times too big.
const ENLARGED = 16;

function measure(context: Context, run: Run): Measured {
    context.font = fontOf(run, ENLARGED);
    const width = context.measureText(run.text).width / ENLARGED;
    context.font = fontOf(run);
    return { ...run, width, stretch: width / context.measureText(run.text).width || 1 };
}

function toPath(drawing: string) {
    const path = new Path2D();
    let command = "";
    let numbers: number[] = [];
    for (const word of drawing.split(" ")) {
        if (/[a-z]/.test(word)) {
            if (word === "m") path.closePath();
            command = word;
            numbers = [];
            continue;
        }
        numbers.push(Number(word));
        if (numbers.length < (command === "b" ? 6 : 2)) continue;
        if (command === "m") path.moveTo(numbers[0], numbers[1]);
        else if (command === "l") path.lineTo(numbers[0], numbers[1]);
        else path.bezierCurveTo(...(numbers as [number, number, number, number, number, number]));
        numbers = [];
    }
    return path;
}

function opacityAt({ start, end, fadeIn, fadeOut }: ScriptEvent, time: number) {
    const appeared = fadeIn ? (time - start) / fadeIn : 1;
    const left = fadeOut ? (end - time) / fadeOut : 1;
    return Math.max(0, Math.min(1, appeared, left));
}

type Row = { runs: Measured[]; left: number; top: number; width: number; height: number; above: number };

type Block = { rows: Row[]; left: number; right: number; top: number; bottom: number };

type Size = { width: number; height: number };

// Events of one script never change, and what they measure neither.
const blocks = new WeakMap<ScriptEvent, Block>();

function layOut(context: Context, { style, lines, place }: ScriptEvent, frame: Size): Block {
    const column = place ? 0 : (style.alignment - 1) % 3;
    const rows = lines.map((line) => {
        const runs = line.map((run) => measure(context, run));
        const width = runs.reduce((sum, run) => sum + run.width, 0);
        const left = [style.side, (frame.width - width) / 2, frame.width - style.side - width][column];
        return {
            runs,
            left: place?.x ?? left,
            top: 0,
            width,
            height: runs.length ? Math.max(...runs.map(({ size }) => size)) : style.size / 2,
            above: Math.max(0, ...runs.map((run) => metricsOf(run).above)),
        };
    });
    const height = rows.reduce((sum, row) => sum + row.height, 0);
    const starts = [frame.height - style.vertical - height, (frame.height - height) / 2, style.vertical];
    const top = place?.y ?? starts[Math.floor((style.alignment - 1) / 3)];
    let next = top;
    for (const row of rows) {
        row.top = next;
        next += row.height;
    }
    const left = Math.min(...rows.map((row) => row.left));
    const right = Math.max(...rows.map((row) => row.left + row.width));
    return { rows, left, right, top, bottom: next };
}

function moved(block: Block, by: number): Block {
    const rows = block.rows.map((row) => ({ ...row, top: row.top + by }));
    return { ...block, rows, top: block.top + by, bottom: block.bottom + by };
}

// A text that would lie on an earlier one makes room for it, and stays there.
function blockOf(context: Context, event: ScriptEvent, events: ScriptEvent[], frame: Size): Block {
    const known = blocks.get(event);
    if (known) return known;
    let block = layOut(context, event, frame);
    if (!event.place) {
        const place = events.indexOf(event);
        const earlier = events
            .filter(
                (other, index) =>
                    other.layer === event.layer &&
                    !other.place &&
                    !other.shape &&
                    other.end > event.start &&
                    (other.start < event.start || (other.start === event.start && index < place)),
            )
            .map((other) => blockOf(context, other, events, frame));
        const isBelow = event.style.alignment <= 3;
        for (let turn = 0; turn < earlier.length; ++turn) {
            const inTheWay = earlier.find(
                ({ left, right, top, bottom }) =>
                    left < block.right && block.left < right && top < block.bottom && block.top < bottom,
            );
            if (!inTheWay) break;
            block = moved(block, isBelow ? inTheWay.top - block.bottom : inTheWay.bottom - block.top);
        }
    }
    blocks.set(event, block);
    return block;
}

function paintRows(context: Context, { style }: ScriptEvent, rows: Row[], opacity: number) {
    const { outlineWidth: width } = style;
    context.globalAlpha = opacity * style.outlineOpacity;
    if (style.isBoxed) {
        context.fillStyle = style.outline;
        context.beginPath();
        for (const { left, top, width: length, height } of rows)
            context.rect(left - width, top - width, length + 2 * width, height + 2 * width);
        context.fill();
    }
    context.strokeStyle = style.outline;
    context.lineJoin = "round";
    context.lineWidth = 2 * width;
    for (const isOutline of style.isBoxed || width === 0 ? [false] : [true, false])
        for (const { runs, left, top, above } of rows) {
            let x = left;
            for (const run of runs) {
                context.font = fontOf(run);
                context.globalAlpha = opacity * (isOutline ? style.outlineOpacity : run.opacity);
                context.fillStyle = run.fill;
                context.save();
                context.translate(x, top + above);
                context.scale(run.stretch, 1);
                if (isOutline) context.strokeText(run.text, 0, 0);
                else context.fillText(run.text, 0, 0);
                context.restore();
                x += run.width;
            }
        }
}

export type PlacedText = {
    style: ScriptEvent["style"];
    // From the frame's upper left corner; a run's y is the foot of its letters.
    boxes: { x: number; y: number; width: number; height: number }[];
    runs: (Measured & { x: number; y: number; letters: number })[];
};

// Where the texts of a frame stand, for those who paint them elsewhere. Their fonts must be loaded.
export function placeTexts(events: ScriptEvent[], frame: Size): PlacedText[] {
    const context = document.createElement("canvas").getContext("2d");
    if (!context) return [];
    return events
        .filter(({ shape }) => !shape)
        .map((event) => {
            const { rows } = blockOf(context, event, events, frame);
            return {
                style: event.style,
                boxes: rows.map(({ left, top, width, height }) => ({ x: left, y: top, width, height })),
                runs: rows.flatMap(({ runs, left, top, above }) => {
                    let x = left;
                    return runs.map((run) => {
                        x += run.width;
                        return { ...run, x: x - run.width, y: top + above, letters: metricsOf(run).letters };
                    });
                }),
            };
        });
}

// Scripts round their times to hundredths of a second.
const ROUNDED = 11_000_000;

const isOf = ({ start, end }: ScriptEvent, item: TimeRange) =>
    Math.abs(start - item.start_ns) < ROUNDED && Math.abs(end - item.end_ns) < ROUNDED;

// The context's unit is a pixel of the frame. The texts of an item that is held are painted as in its middle.
export function paintTexts(
    context: Context,
    events: ScriptEvent[],
    now: number,
    frame: Size,
    held: TimeRange | null = null,
) {
    context.save();
    context.textBaseline = "alphabetic";
    for (const event of events) {
        const time = held && isOf(event, held) ? (event.start + event.end) / 2 : now;
        if (time < event.start || time >= event.end) continue;
        const opacity = opacityAt(event, time);
        if (event.shape) {
            const { path, look } = event.shape;
            context.globalAlpha = opacity * look.opacity;
            context.fillStyle = look.fill;
            context.fill(toPath(path));
        } else {
            paintRows(context, event, blockOf(context, event, events, frame).rows, opacity);
        }
    }
    context.restore();
}
