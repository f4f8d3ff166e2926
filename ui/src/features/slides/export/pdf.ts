import {
    appendBezierCurve,
    beginText,
    closePath,
    concatTransformationMatrix,
    drawObject,
    endText,
    fill,
    fillAndStroke,
    LineJoinStyle,
    lineTo,
    moveTo,
    type PDFDocument,
    type PDFFont,
    PDFHexString,
    type PDFImage,
    type PDFName,
    type PDFOperator,
    type PDFPage,
    popGraphicsState,
    pushGraphicsState,
    rectangle,
    setFillingRgbColor,
    setFontAndSize,
    setLineJoin,
    setLineWidth,
    setStrokingRgbColor,
    setTextMatrix,
    showText,
    stroke,
} from "pdf-lib";
import { embedFace, type Face, newPdf, toBytes } from "../../pdf/document";
import { parseHexColor } from "../colours";
import type { LetterFont, SlideFonts } from "../fonts";
import type { LaidOutSlide } from "../layout";
import type { Primitive } from "../primitives";
import type { ImagePrimitive, ShownPicture } from "./pictures";

// A slide has 96 pixels to the inch, a page 72 points.
const POINTS = 0.75;

const rounded = (value: number) => Math.round(value * 1000) / 1000;
const rgb = (colour: string) =>
    parseHexColor(colour).map((channel) => rounded(channel / 255)) as [number, number, number];

// How far the handles of a curve reach that draws a quarter of a circle.
const ROUND = 0.5523;

function curve(...points: [number, number, number, number, number, number]) {
    const [x1, y1, x2, y2, x, y] = points.map(rounded);
    return appendBezierCurve(x1, y1, x2, y2, x, y);
}

type Box = { x: number; y: number; w: number; h: number };

// With corners of these radii; with half its size, it is an ellipse.
function roundBox({ x, y, w, h }: Box, rx: number, ry: number) {
    const [right, bottom] = [x + w, y + h];
    const [cx, cy] = [rx * (1 - ROUND), ry * (1 - ROUND)];
    return [
        moveTo(rounded(x + rx), rounded(y)),
        lineTo(rounded(right - rx), rounded(y)),
        curve(right - cx, y, right, y + cy, right, y + ry),
        lineTo(rounded(right), rounded(bottom - ry)),
        curve(right, bottom - cy, right - cx, bottom, right - rx, bottom),
        lineTo(rounded(x + rx), rounded(bottom)),
        curve(x + cx, bottom, x, bottom - cy, x, bottom - ry),
        lineTo(rounded(x), rounded(y + ry)),
        curve(x, y + cy, x + cx, y, x + rx, y),
        closePath(),
    ];
}

type Paint = { fill?: string; stroke?: string; strokeWidth?: number };

function painted(path: PDFOperator[], { fill: inside, stroke: line, strokeWidth = 0 }: Paint) {
    const hasLine = line !== undefined && strokeWidth > 0;
    if (!inside && !hasLine) return [];
    return [
        ...(inside ? [setFillingRgbColor(...rgb(inside))] : []),
        ...(hasLine ? [setStrokingRgbColor(...rgb(line)), setLineWidth(rounded(strokeWidth))] : []),
        ...path,
        inside && hasLine ? fillAndStroke() : inside ? fill() : stroke(),
    ];
}

const lineThrough = (points: [number, number][]) =>
    points.map(([x, y], index) => (index === 0 ? moveTo : lineTo)(rounded(x), rounded(y)));

// Writes what a canvas draws, with the same numbers: a page's points count from its foot, so it is turned over first.
class PageWriter {
    readonly #fonts = new Map<PDFFont, PDFName>();
    readonly #images = new Map<PDFImage, PDFName>();

    constructor(
        private readonly page: PDFPage,
        { width, height, background }: LaidOutSlide,
    ) {
        page.pushOperators(
            pushGraphicsState(),
            concatTransformationMatrix(POINTS, 0, 0, -POINTS, 0, height * POINTS),
            setLineJoin(LineJoinStyle.Miter),
            ...painted([rectangle(0, 0, width, height)], { fill: background }),
        );
    }

    shape(primitive: Exclude<Primitive, { t: "text" | "image" }>) {
        this.page.pushOperators(...this.#operatorsOf(primitive));
    }

    // The letters of one font, at the width that each has in it.
    text(font: PDFFont, codes: string, { x, y, size, color }: Extract<Primitive, { t: "text" }>) {
        const name = this.#fonts.get(font) ?? this.page.node.newFontDictionary(font.name, font.ref);
        this.#fonts.set(font, name);
        this.page.pushOperators(
            beginText(),
            setFillingRgbColor(...rgb(color)),
            setFontAndSize(name, rounded(size)),
            setTextMatrix(1, 0, 0, -1, rounded(x), rounded(y)),
            showText(PDFHexString.of(codes)),
            endText(),
        );
    }

    image(image: PDFImage, { x, y, w, h }: ImagePrimitive) {
        const name = this.#images.get(image) ?? this.page.node.newXObject("Image", image.ref);
        this.#images.set(image, name);
        this.page.pushOperators(
            pushGraphicsState(),
            concatTransformationMatrix(rounded(w), 0, 0, -rounded(h), rounded(x), rounded(y + h)),
            drawObject(name),
            popGraphicsState(),
        );
    }

    end() {
        this.page.pushOperators(popGraphicsState());
    }

    #operatorsOf(primitive: Exclude<Primitive, { t: "text" | "image" }>): PDFOperator[] {
        switch (primitive.t) {
            case "rect": {
                const { x, y, w, h, radius = 0, dashed } = primitive;
                // It stands for what is still to come.
                if (dashed) return [];
                const corner = Math.min(radius, w / 2, h / 2);
                const path =
                    corner > 0
                        ? roundBox(primitive, corner, corner)
                        : [rectangle(rounded(x), rounded(y), rounded(w), rounded(h))];
                return painted(path, primitive);
            }
            case "ellipse": {
                const { cx, cy } = primitive;
                const [rx, ry] = [Math.max(0.1, primitive.rx), Math.max(0.1, primitive.ry)];
                const box = { x: cx - rx, y: cy - ry, w: 2 * rx, h: 2 * ry };
                return painted(roundBox(box, rx, ry), primitive);
            }
            case "line": {
                const { x1, y1, x2, y2, stroke, strokeWidth } = primitive;
                const path = lineThrough([
                    [x1, y1],
                    [x2, y2],
                ]);
                return painted(path, { stroke, strokeWidth });
            }
            case "polyline": {
                const { points, stroke, strokeWidth } = primitive;
                return [
                    setLineJoin(LineJoinStyle.Round),
                    ...painted(lineThrough(points), { stroke, strokeWidth }),
                    setLineJoin(LineJoinStyle.Miter),
                ];
            }
        }
    }
}

type Run = { font: LetterFont; codes: string; x: number; y: number };

const CODE = /.{4}/g;

// The faces that are used, each with the letters that are.
class Faces {
    readonly #embedded = new Map<LetterFont, Promise<Face>>();
    readonly #codes = new Map<string, string>();

    constructor(
        private readonly pdf: PDFDocument,
        private readonly fonts: SlideFonts,
    ) {}

    async write(page: PageWriter, line: Extract<Primitive, { t: "text" }>) {
        const { size, y } = line;
        const runs: Run[] = [];
        let { x } = line;
        let canGoOn = false;
        for (const { text, font, width, isMissing } of this.fonts.lettersOf(line.text, line.font)) {
            const whole = await this.#codesOf(text, font);
            // One empty box stands for what no font can draw, such as an emoji. How wide it is in the file is anybody's
            // guess, so what follows gets its own place.
            const codes = isMissing ? whole.slice(0, 4) : whole;
            const last = runs.at(-1);
            const parts = codes.match(CODE) ?? [];
            if (parts.length > 1) {
                const places = (await this.#face(font)).placesOf(text);
                for (const [index, part] of parts.entries())
                    runs.push({
                        font,
                        codes: part,
                        x: x + places[index].x * size,
                        y: y - places[index].y * size,
                    });
            } else if (canGoOn && last?.font === font) last.codes += codes;
            else runs.push({ font, codes, x, y });
            canGoOn = parts.length === 1 && !isMissing;
            x += width * size;
        }
        for (const { font, codes, ...place } of runs)
            page.text((await this.#face(font)).font, codes, { ...line, ...place });
    }

    #face(key: LetterFont) {
        const face = this.#embedded.get(key) ?? embedFace(this.pdf, this.fonts.bytes[key], { subset: true });
        this.#embedded.set(key, face);
        return face;
    }

    // One letter at a time, as on the canvas: what fonts do to letters that stand together would change their widths.
    async #codesOf(letter: string, key: LetterFont) {
        const known = this.#codes.get(`${key} ${letter}`);
        if (known !== undefined) return known;
        const codes = (await this.#face(key)).font.encodeText(letter).asString();
        this.#codes.set(`${key} ${letter}`, codes);
        return codes;
    }
}

// Each picture is given as it is seen in its box. The same object is embedded once.
export type PictureSource = (image: ImagePrimitive) => Promise<ShownPicture>;

// Awaited before each slide. What it throws ends the work.
export type Pace = () => Promise<unknown>;

// One page for each slide, with real text, and everything else drawn as it is on the canvas.
export async function buildPdf(
    title: string,
    slides: LaidOutSlide[],
    fonts: SlideFonts,
    pictureOf: PictureSource,
    pace: Pace,
) {
    const pdf = await newPdf(title);
    const faces = new Faces(pdf, fonts);
    const images = new Map<ShownPicture, PDFImage>();
    for (const slide of slides) {
        await pace();
        const page = new PageWriter(pdf.addPage([slide.width * POINTS, slide.height * POINTS]), slide);
        for (const primitive of slide.prims) {
            if (primitive.t === "text") await faces.write(page, primitive);
            else if (primitive.t === "image") {
                const picture = await pictureOf(primitive);
                const embed = picture.mime === "image/png" ? pdf.embedPng : pdf.embedJpg;
                const image = images.get(picture) ?? (await embed.call(pdf, picture.bytes));
                images.set(picture, image);
                page.image(image, primitive);
            } else page.shape(primitive);
        }
        page.end();
    }
    return toBytes(pdf);
}
