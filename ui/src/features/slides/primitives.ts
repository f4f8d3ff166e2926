import type { TextAlign } from "../../api/contracts";
import type { FontKey, SlideFonts } from "./fonts";
import { wrapText } from "./text";

type Stroke = { stroke?: string; strokeWidth?: number };

// What a slide consists of once it is laid out, in its pixels: painted in this order, here and in all files.
export type Primitive =
    | ({
          t: "rect";
          x: number;
          y: number;
          w: number;
          h: number;
          fill?: string;
          dashed?: boolean;
          radius?: number;
      } & Stroke)
    | ({ t: "ellipse"; cx: number; cy: number; rx: number; ry: number; fill?: string } & Stroke)
    | { t: "line"; x1: number; y1: number; x2: number; y2: number; stroke: string; strokeWidth: number }
    | { t: "polyline"; points: [number, number][]; stroke: string; strokeWidth: number }
    // One line, already wrapped. x is its left end, y what the letters stand on.
    | {
          t: "text";
          x: number;
          y: number;
          text: string;
          font: FontKey;
          size: number;
          color: string;
          width: number;
      }
    // sx to sh are the part of the picture that is shown, in fractions of it.
    | {
          t: "image";
          x: number;
          y: number;
          w: number;
          h: number;
          path: string;
          sx: number;
          sy: number;
          sw: number;
          sh: number;
      };

export type Rect = { x: number; y: number; w: number; h: number };

// A text as a whole, for whoever checks whether it can be read.
export type PlacedText = {
    text: string;
    font: FontKey;
    size: number;
    color: string;
    // Where it stands, and how many primitives lie under it.
    area: Rect;
    above: number;
};

export type TextBlock = {
    x: number;
    y: number;
    w: number;
    text: string;
    font: FontKey;
    size: number;
    color: string;
    align?: TextAlign;
    // The height of a line, in sizes.
    pitch?: number;
    // What is drawn for the user's guidance only isn't checked.
    isChecked?: boolean;
};

export const PITCH = 1.32;

export type IssueKind =
    | "EMPTY"
    | "MISSING_IMAGE"
    | "MISSING_SOURCE"
    | "EMPTY_CHART"
    | "CUT_NAMES"
    | "NO_VALUES"
    | "SMALL_CHART"
    | "NO_COI_DECLARED"
    | "SHRUNK"
    | "OVERFLOW"
    | "UNDER_LOGO"
    | "REFERENCES_CUT";

type Label = Pick<TextBlock, "x" | "y" | "text" | "font" | "size" | "color"> & {
    // What stands at x.
    anchor?: "start" | "middle" | "end";
};

const before = { start: 0, middle: 0.5, end: 1 };

// Writes down what one element consists of.
export class Pen {
    readonly prims: Primitive[] = [];
    readonly texts: PlacedText[] = [];
    readonly issues: { kind: IssueKind; detail?: string }[] = [];

    constructor(readonly fonts: SlideFonts) {}

    draw(primitive: Primitive) {
        this.prims.push(primitive);
    }

    report(kind: IssueKind, detail?: string) {
        this.issues.push({ kind, detail });
    }

    // Gives the height that the text takes.
    text({ x, y, w, text, font, size, color, align, pitch = PITCH, isChecked = true }: TextBlock) {
        const lines = wrapText(this.fonts, text, font, size, w).map((line) => {
            const width = this.fonts.measure(line, font, size);
            const room = { LEFT: 0, CENTER: (w - width) / 2, RIGHT: w - width }[align ?? "LEFT"];
            return { text: line, width, x: x + room };
        });
        const height = lines.length * size * pitch;
        if (isChecked) {
            const left = Math.min(...lines.map((line) => line.x));
            const right = Math.max(...lines.map((line) => line.x + line.width));
            this.check({ text, font, size, color, area: { x: left, y, w: right - left, h: height } });
        }
        const foot = y + this.footOf(font, size, pitch);
        for (const [index, line] of lines.entries())
            if (line.text)
                this.draw({ t: "text", ...line, y: foot + index * size * pitch, font, size, color });
        return height;
    }

    // One line whose letters stand on y.
    label({ x, anchor = "start", text, font, size, ...label }: Label) {
        const width = this.fonts.measure(text, font, size);
        this.draw({ t: "text", ...label, x: x - before[anchor] * width, text, font, size, width });
    }

    heightOf(text: string, font: FontKey, size: number, w: number) {
        return wrapText(this.fonts, text, font, size, w).length * PITCH * size;
    }

    // How far below its top the letters of a line stand: what they fill lies in the middle.
    footOf(font: FontKey, size: number, pitch = PITCH) {
        const { ascent, descent } = this.fonts.metrics(font, size);
        return (size * pitch - (ascent + descent)) / 2 + ascent;
    }

    check(text: Omit<PlacedText, "above">) {
        if (text.text.trim()) this.texts.push({ ...text, above: this.prims.length });
    }
}
