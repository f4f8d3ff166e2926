// Reads the subtitle scripts (Advanced SubStation Alpha) that the backend writes for its renders: their styles, and the
// commands that they use inside of texts. Sizes and places are pixels of the piece.

export type Look = {
    font: string;
    // The height of a line, not that of its letters.
    size: number;
    isBold: boolean;
    fill: string;
    opacity: number;
};

export type TextStyle = Look & {
    outline: string;
    outlineOpacity: number;
    outlineWidth: number;
    isBoxed: boolean;
    // As on a keypad of numbers: 7 is the upper left corner.
    alignment: number;
    side: number;
    vertical: number;
};

export type Run = Look & { text: string };

export type ScriptEvent = {
    layer: number;
    start: number;
    end: number;
    style: TextStyle;
    lines: Run[][];
    // Drawn in place of a text.
    shape: { path: string; look: Look } | null;
    place: { x: number; y: number } | null;
    // How long it takes to appear and to vanish, in nanoseconds.
    fadeIn: number;
    fadeOut: number;
};

const MILLISECOND = 1_000_000;

// "&H30FF8800": how transparent it is, and the colour backwards.
function readColor(text: string) {
    const digits = text.replace(/[&H]/g, "").padStart(8, "0");
    const [alpha, blue, green, red] = [0, 2, 4, 6].map((start) => digits.slice(start, start + 2));
    return { color: `#${red}${green}${blue}`, opacity: 1 - Number.parseInt(alpha, 16) / 255 };
}

function readStyle(line: string): [string, TextStyle] {
    const [
        name,
        font,
        size,
        fill,
        ,
        outline,
        ,
        bold,
        ,
        ,
        ,
        ,
        ,
        ,
        ,
        border,
        width,
        ,
        alignment,
        side,
        ,
        vertical,
    ] = line.split(",");
    const { color, opacity } = readColor(fill);
    const edge = readColor(outline);
    return [
        name,
        {
            font,
            size: Number(size),
            isBold: bold !== "0",
            fill: color,
            opacity,
            outline: edge.color,
            outlineOpacity: edge.opacity,
            outlineWidth: Number(width),
            isBoxed: border === "3",
            alignment: Number(alignment),
            side: Number(side),
            vertical: Number(vertical),
        },
    ];
}

function readTime(text: string) {
    const [hours, minutes, seconds] = text.split(":").map(Number);
    return Math.round(((hours * 60 + minutes) * 60 + seconds) * 1000) * MILLISECOND;
}

type Reading = { look: Look; isDrawing: boolean };

function obey(command: string, event: ScriptEvent, reading: Reading) {
    const { look } = reading;
    const [, name, value] = command.match(/^(an|pos|fad|fn|fs|1c|1a|bord|shad|b|p|r)(.*)$/) ?? [];
    const numbers = () => value.replace(/[()]/g, "").split(",").map(Number);
    if (name === "pos") event.place = { x: numbers()[0], y: numbers()[1] };
    if (name === "fad") [event.fadeIn, event.fadeOut] = numbers().map((time) => time * MILLISECOND);
    if (name === "fn") reading.look = { ...look, font: value };
    if (name === "fs") reading.look = { ...look, size: Number(value) };
    if (name === "1c") reading.look = { ...look, fill: readColor(value).color };
    if (name === "1a")
        reading.look = { ...look, opacity: 1 - Number.parseInt(value.replace(/[&H]/g, ""), 16) / 255 };
    if (name === "b") reading.look = { ...look, isBold: value !== "0" };
    if (name === "p") reading.isDrawing = value !== "0";
    if (name === "r") reading.look = event.style;
}

function readEvent(line: string, styles: Map<string, TextStyle>): ScriptEvent | null {
    const [layer, start, end, styleName, , , , , , ...rest] = line.split(",");
    const style = styles.get(styleName);
    if (!style) return null;
    const event: ScriptEvent = {
        layer: Number(layer),
        start: readTime(start),
        end: readTime(end),
        style,
        lines: [[]],
        shape: null,
        place: null,
        fadeIn: 0,
        fadeOut: 0,
    };
    const reading: Reading = { look: style, isDrawing: false };
    for (const part of rest.join(",").split(/(\{[^}]*\})/)) {
        if (part.startsWith("{")) {
            for (const command of part.slice(1, -1).split("\\").slice(1)) obey(command, event, reading);
        } else if (reading.isDrawing && part) {
            event.shape = { path: part, look: reading.look };
        } else {
            for (const [index, text] of part.split("\\N").entries()) {
                if (index > 0) event.lines.push([]);
                if (text) event.lines.at(-1)?.push({ ...reading.look, text });
            }
        }
    }
    return event;
}

// In the order in which they are drawn.
export function readScript(script: string): ScriptEvent[] {
    const linesOf = (kind: string) =>
        script
            .split("\n")
            .filter((line) => line.startsWith(kind))
            .map((line) => line.slice(kind.length));
    const styles = new Map(linesOf("Style: ").map(readStyle));
    return linesOf("Dialogue: ")
        .flatMap((line) => readEvent(line, styles) ?? [])
        .sort((a, b) => a.layer - b.layer);
}
