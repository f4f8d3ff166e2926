import type { Look, Run, ScriptEvent } from "./subtitleScript";
import "@fontsource/ibm-plex-sans/700.css";
import "@fontsource/ibm-plex-serif/400.css";
import "@fontsource/ibm-plex-serif/700.css";
import "@fontsource/ibm-plex-mono/700.css";

type Context = CanvasRenderingContext2D;

// A size in a script is the height of the font's line: how much of it lies above and below the letters' foot, in sizes
// of the letters.
const METRICS: Record<string, [above: number, below: number]> = {
    "IBM Plex Sans": [1.12, 0.275],
    "IBM Plex Serif": [1.15, 0.286],
    "IBM Plex Mono": [1.025, 0.275],
};

function metricsOf({ font, size }: Look) {
    const [above, below] = METRICS[font] ?? METRICS["IBM Plex Sans"];
    const letters = size / (above + below);
    return { letters, above: letters * above };
}

function fontOf(look: Look) {
    return `${look.isBold ? 700 : 400} ${metricsOf(look).letters}px "${look.font}", "IBM Plex Sans", sans-serif`;
}

// Canvases draw with what is loaded, and load nothing by themselves.
export async function loadFonts(events: ScriptEvent[]) {
    const fonts = new Set(
        events.flatMap(({ lines }) => lines.flat().map((run) => fontOf({ ...run, size: 20 }))),
    );
    await Promise.allSettled([...fonts].map((font) => document.fonts.load(font)));
}

function widthOf(context: Context, runs: Run[]) {
    return runs.reduce((width, run) => {
        context.font = fontOf(run);
        return width + context.measureText(run.text).width;
    }, 0);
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

function paintLines(
    context: Context,
    event: ScriptEvent,
    frame: { width: number; height: number },
    opacity: number,
) {
    const { style, lines, place } = event;
    const rows = lines.map((runs) => ({
        runs,
        width: widthOf(context, runs),
        height: Math.max(...runs.map(({ size }) => size), runs.length ? 0 : style.size / 2),
        above: Math.max(0, ...runs.map((run) => metricsOf(run).above)),
    }));
    const total = rows.reduce((sum, { height }) => sum + height, 0);
    const column = place ? 0 : (style.alignment - 1) % 3;
    const row = Math.floor((style.alignment - 1) / 3);
    let top =
        place?.y ?? [frame.height - style.vertical - total, (frame.height - total) / 2, style.vertical][row];
    const placed = rows.map((line) => {
        const left =
            place?.x ??
            [style.side, (frame.width - line.width) / 2, frame.width - style.side - line.width][column];
        top += line.height;
        return { ...line, left, top: top - line.height };
    });

    const { outlineWidth: width } = style;
    context.globalAlpha = opacity * style.outlineOpacity;
    context.fillStyle = style.outline;
    if (style.isBoxed) {
        context.beginPath();
        for (const { left, top, width: length, height } of placed)
            context.rect(left - width, top - width, length + 2 * width, height + 2 * width);
        context.fill();
    }
    context.strokeStyle = style.outline;
    context.lineJoin = "round";
    context.lineWidth = 2 * width;
    for (const isOutline of style.isBoxed || width === 0 ? [false] : [true, false])
        for (const { runs, left, top, above } of placed) {
            let x = left;
            for (const run of runs) {
                context.font = fontOf(run);
                context.globalAlpha = opacity * (isOutline ? style.outlineOpacity : run.opacity);
                context.fillStyle = run.fill;
                if (isOutline) context.strokeText(run.text, x, top + above);
                else context.fillText(run.text, x, top + above);
                x += context.measureText(run.text).width;
            }
        }
}

// The context's unit is a pixel of the frame.
export function paintTexts(
    context: Context,
    events: ScriptEvent[],
    time: number,
    frame: { width: number; height: number },
) {
    context.save();
    context.textBaseline = "alphabetic";
    for (const event of events) {
        if (time < event.start || time >= event.end) continue;
        const opacity = opacityAt(event, time);
        if (event.shape) {
            const { path, look } = event.shape;
            context.globalAlpha = opacity * look.opacity;
            context.fillStyle = look.fill;
            context.fill(toPath(path));
        } else {
            paintLines(context, event, frame, opacity);
        }
    }
    context.restore();
}
