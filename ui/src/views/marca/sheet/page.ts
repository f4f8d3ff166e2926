import {
    type PDFDocument,
    type PDFPage,
    popGraphicsState,
    pushGraphicsState,
    rgb,
    setCharacterSqueeze,
} from "pdf-lib";
import type { LogoVariant } from "../../../api/contracts";
import { embedFace, type Face } from "../../../features/pdf/document";
import { parseHexColor } from "../../../features/slides/colours";

// A4, in points from the upper left corner.
const [WIDTH, HEIGHT] = [595.28, 841.89];
export const MARGIN = 46;
export const ROOM = WIDTH - 2 * MARGIN;
const BOTTOM = HEIGHT - MARGIN - 18;
export const LINE = 1.42;
export const HEADING = 39;
// Between that and the footer.
const SPARE = 24;

export const ink = "#16171A";
export const grey = "#5A5F66";
export const rule = "#D5D8DC";
export const warning = "#9A4A00";

const colourOf = (colour: string) => {
    const [red, green, blue] = parseHexColor(colour).map((channel) => channel / 255);
    return rgb(red, green, blue);
};

export type SheetFont = { label: string; bytes: ArrayBuffer; isOwn: boolean; canEmbed: boolean };

// The faces of the sheet. A letter that one lacks comes from the last resort.
export class Faces {
    readonly replaced = new Set<string>();
    readonly #embedded = new Map<ArrayBuffer, Face>();

    private constructor(private readonly substitute: Face) {}

    static async embed(pdf: PDFDocument, fonts: SheetFont[], substitute: ArrayBuffer) {
        const faces = new Faces(await embedFace(pdf, substitute, { subset: true }));
        faces.#embedded.set(substitute, faces.substitute);
        for (const { label, bytes, isOwn, canEmbed } of fonts) {
            if (faces.#embedded.has(bytes)) continue;
            // Parts of an author's own font may come out without some letters, so it goes in whole.
            const face = canEmbed && (await embedFace(pdf, bytes, { subset: !isOwn }).catch(() => null));
            if (!face) faces.replaced.add(label);
            faces.#embedded.set(bytes, face || faces.substitute);
        }
        return faces;
    }

    // The text in pieces of one face each.
    split(text: string, { bytes }: SheetFont) {
        const face = this.#embedded.get(bytes) ?? this.substitute;
        const pieces: { text: string; face: Face }[] = [];
        for (const letter of text.normalize("NFC").match(/\P{M}\p{M}*|\p{M}+/gu) ?? []) {
            const chosen = face.canDraw(letter) ? face : this.substitute;
            const last = pieces.at(-1);
            if (last?.face === chosen) last.text += letter;
            else pieces.push({ text: letter, face: chosen });
        }
        return pieces;
    }

    measure(text: string, font: SheetFont, size: number) {
        return this.split(text, font).reduce(
            (width, piece) => width + piece.face.font.widthOfTextAtSize(piece.text, size),
            0,
        );
    }
}

type Box = { fill?: string; border?: string; dash?: number[] };

// Writes from top to bottom, on as many pages as it takes.
export class SheetWriter {
    y = MARGIN;
    #bottom = BOTTOM;
    #page: PDFPage;
    #count = 0;

    constructor(
        private readonly pdf: PDFDocument,
        readonly faces: Faces,
        private readonly fonts: { heading: SheetFont; body: SheetFont },
        private readonly footer: string,
    ) {
        this.#page = this.newPage();
    }

    get page() {
        return this.#page;
    }

    newPage() {
        this.#page = this.pdf.addPage([WIDTH, HEIGHT]);
        this.y = MARGIN;
        const number = String(++this.#count);
        const [size, top] = [7.5, HEIGHT - 26 - 0.8 * 7.5];
        const { body } = this.fonts;
        this.text(this.footer, MARGIN, top, body, this.fitting(this.footer, body, size, ROOM - 24), grey);
        this.text(number, WIDTH - MARGIN - this.faces.measure(number, body, size), top, body, size, grey);
        return this.#page;
    }

    // What is left of the page.
    get room() {
        return this.#bottom - this.y;
    }

    need(height: number) {
        if (this.y + height > this.#bottom) this.newPage();
    }

    // What is so high ends the sheet. It comes closer to the footer, or stands on a page of its own: no page is for the
    // rest of a sentence.
    close(height: number) {
        this.#bottom += SPARE;
        this.need(height);
    }

    // The size, or less where the letters of an author's font are too wide.
    fitting(text: string, font: SheetFont, size: number, width: number) {
        return Math.min(size, (size * width) / this.faces.measure(text, font, size));
    }

    text(text: string, x: number, top: number, font: SheetFont, size: number, colour = ink) {
        this.letters(text, x, top + 0.8 * size, font, size, colour);
    }

    // From the foot of the letters, which can be as wide as those of another font.
    letters(text: string, x: number, foot: number, font: SheetFont, size: number, colour: string, wide = 1) {
        let left = x;
        this.#page.pushOperators(pushGraphicsState(), setCharacterSqueeze(100 * wide));
        for (const { text: piece, face } of this.faces.split(text, font)) {
            this.#page.drawText(piece, {
                x: left,
                y: HEIGHT - foot,
                size,
                font: face.font,
                color: colourOf(colour),
            });
            left += wide * face.font.widthOfTextAtSize(piece, size);
        }
        this.#page.pushOperators(popGraphicsState());
    }

    lines(text: string, font: SheetFont, size: number, width: number) {
        const lines: string[] = [];
        for (const word of text.split(/\s+/).filter(Boolean)) {
            const longer = `${lines.at(-1)} ${word}`;
            if (lines.length > 0 && this.faces.measure(longer, font, size) <= width)
                lines[lines.length - 1] = longer;
            else lines.push(word);
        }
        return lines;
    }

    paragraph(
        text: string,
        font: SheetFont,
        size: number,
        { x = MARGIN, width = ROOM, colour = ink, line = LINE } = {},
    ) {
        for (const part of this.lines(text, font, size, width)) {
            this.need(size * line);
            this.text(part, x, this.y, font, size, colour);
            this.y += size * line;
        }
    }

    rect(x: number, top: number, width: number, height: number, { fill, border, dash }: Box) {
        this.#page.drawRectangle({
            x,
            y: HEIGHT - top - height,
            width,
            height,
            color: fill ? colourOf(fill) : undefined,
            opacity: fill ? 1 : 0,
            borderColor: border ? colourOf(border) : undefined,
            borderWidth: border ? 0.6 : 0,
            borderDashArray: dash,
        });
    }

    heading(title: string) {
        this.need(64);
        this.text(title, MARGIN, this.y + 10, this.fonts.heading, 13);
        this.rect(MARGIN, this.y + 29, ROOM, 0.6, { fill: rule });
        this.y += HEADING;
    }

    // Gives how large it is drawn, and where.
    logo(logo: LogoVariant, x: number, top: number, width: number, height: number, padding: number) {
        const scale = Math.min((width - 2 * padding) / logo.width, (height - 2 * padding) / logo.height);
        const left = x + (width - logo.width * scale) / 2;
        const above = top + (height - logo.height * scale) / 2;
        for (const { d, fill, knockout } of logo.layers)
            this.#page.drawSvgPath(d, {
                x: left,
                y: HEIGHT - above,
                scale,
                color: colourOf(knockout ? logo.backdrop : fill),
                borderWidth: 0,
            });
        return { scale, x: left, top: above };
    }

    // What pdf-lib places itself: from the foot of the page.
    under(top: number, height: number) {
        return HEIGHT - top - height;
    }
}
