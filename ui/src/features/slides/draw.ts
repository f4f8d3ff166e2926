import { fontName, type SlideFonts } from "./fonts";
import type { LaidOutSlide } from "./layout";
import type { Primitive } from "./primitives";

export type Pictures = Map<string, CanvasImageSource & { width: number; height: number }>;

type Context = CanvasRenderingContext2D;
type Filled = Extract<Primitive, { t: "rect" | "ellipse" }>;
type Text = Extract<Primitive, { t: "text" }>;

const DASHES = [12, 10];

function fillAndStroke(context: Context, { fill, stroke, strokeWidth = 0 }: Filled) {
    if (fill) {
        context.fillStyle = fill;
        context.fill();
    }
    if (stroke && strokeWidth > 0) {
        context.strokeStyle = stroke;
        context.lineWidth = strokeWidth;
        context.stroke();
    }
}

type Line = { stroke: string; strokeWidth: number };

function strokePath(context: Context, points: [number, number][], { stroke, strokeWidth }: Line) {
    for (const [x, y] of points) context.lineTo(x, y);
    context.lineJoin = "round";
    context.strokeStyle = stroke;
    context.lineWidth = strokeWidth;
    context.stroke();
}

// Each letter at its measured place: left alone, browsers kern lines and round widths, each in its own way.
function writeLine(context: Context, { x, y, text, font, size, color }: Text, fonts: SlideFonts) {
    context.fillStyle = color;
    let left = x;
    let current = "";
    for (const letter of fonts.lettersOf(text, font)) {
        if (letter.font !== current) context.font = `${size}px "${fontName(letter.font)}"`;
        current = letter.font;
        if (letter.text !== " ") context.fillText(letter.text, left, y);
        left += letter.width * size;
    }
}

function paint(context: Context, primitive: Primitive, fonts: SlideFonts, pictures: Pictures) {
    context.beginPath();
    context.setLineDash(primitive.t === "rect" && primitive.dashed ? DASHES : []);
    switch (primitive.t) {
        case "rect": {
            const { x, y, w, h, radius = 0 } = primitive;
            context.roundRect(x, y, w, h, Math.min(radius, w / 2, h / 2));
            fillAndStroke(context, primitive);
            break;
        }
        case "ellipse": {
            const { cx, cy, rx, ry } = primitive;
            context.ellipse(cx, cy, Math.max(0.1, rx), Math.max(0.1, ry), 0, 0, 2 * Math.PI);
            fillAndStroke(context, primitive);
            break;
        }
        case "line":
            strokePath(
                context,
                [
                    [primitive.x1, primitive.y1],
                    [primitive.x2, primitive.y2],
                ],
                primitive,
            );
            break;
        case "polyline":
            strokePath(context, primitive.points, primitive);
            break;
        case "text":
            writeLine(context, primitive, fonts);
            break;
        case "image": {
            const { x, y, w, h, path, sx, sy, sw, sh } = primitive;
            const picture = pictures.get(path);
            if (!picture) break;
            const { width, height } = picture;
            context.drawImage(picture, sx * width, sy * height, sw * width, sh * height, x, y, w, h);
        }
    }
}

export function drawSlide(
    canvas: HTMLCanvasElement,
    slide: LaidOutSlide,
    scale: number,
    fonts: SlideFonts,
    pictures: Pictures,
) {
    canvas.width = Math.round(slide.width * scale);
    canvas.height = Math.round(slide.height * scale);
    const context = canvas.getContext("2d");
    if (!context) return;
    context.scale(scale, scale);
    context.imageSmoothingQuality = "high";
    context.fillStyle = slide.background;
    context.fillRect(0, 0, slide.width, slide.height);
    for (const primitive of slide.prims) paint(context, primitive, fonts, pictures);
}
