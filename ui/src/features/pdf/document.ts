import fontkit from "@pdf-lib/fontkit";
import { decodePDFRawStream, PDFDict, PDFDocument, type PDFFont, PDFName, PDFRawStream } from "pdf-lib";

// It is large, and loaded when somebody first writes a PDF: import what needs it with import().
export async function newPdf(title: string) {
    const pdf = await PDFDocument.create({ updateMetadata: false });
    pdf.registerFontkit(fontkit);
    pdf.setTitle(title);
    pdf.setCreator("Vellamor");
    pdf.setProducer("Vellamor · pdf-lib");
    pdf.setLanguage("es-ES");
    pdf.setCreationDate(new Date());
    return pdf;
}

const named = (name: string) => PDFName.of(name);

// The library takes a whole OTF font for a TrueType one. Printers may refuse a file that isn't what it is called.
function nameWholeFonts({ context }: PDFDocument) {
    for (const [, font] of context.enumerateIndirectObjects()) {
        if (!(font instanceof PDFDict) || font.get(named("Subtype")) !== named("CIDFontType2")) continue;
        const descriptor = context.lookup(font.get(named("FontDescriptor")), PDFDict);
        const place = descriptor.get(named("FontFile2"));
        const file = context.lookup(place);
        if (!place || !(file instanceof PDFRawStream)) continue;
        const start = decodePDFRawStream(file).decode().subarray(0, 4);
        if (String.fromCharCode(...start) !== "OTTO") continue;
        font.set(named("Subtype"), named("CIDFontType0"));
        font.delete(named("CIDToGIDMap"));
        descriptor.delete(named("FontFile2"));
        descriptor.set(named("FontFile3"), place);
        file.dict.set(named("Subtype"), named("OpenType"));
    }
}

export async function toBytes(pdf: PDFDocument) {
    await pdf.flush();
    nameWholeFonts(pdf);
    return pdf.save({ useObjectStreams: false });
}

export type Face = {
    font: PDFFont;
    // Where the parts of a letter with accents stand, in parts of its size.
    placesOf: (letter: string) => { x: number; y: number }[];
    canDraw: (letter: string) => boolean;
};

// What is written in a face is as wide as its letters are together, without kerning or ligatures.
const features = { liga: false };

// The font's reader looks a few bytes beyond the last letter.
const BEYOND = 16;

// "QWERTY+", by which readers know that a font has some of its letters only.
const subsetTag = () =>
    `${String.fromCharCode(...crypto.getRandomValues(new Uint8Array(6)).map((byte) => 65 + (byte % 26)))}+`;

export async function embedFace(
    pdf: PDFDocument,
    file: ArrayBuffer,
    { subset }: { subset: boolean },
): Promise<Face> {
    const bytes = new Uint8Array(file.byteLength + BEYOND);
    bytes.set(new Uint8Array(file));
    const reader = fontkit.create(bytes);
    const customName = `${subset ? subsetTag() : ""}${reader.postscriptName}`;
    return {
        font: await pdf.embedFont(bytes, { subset, customName, features }),
        canDraw: (letter) =>
            [...letter].every((part) => reader.hasGlyphForCodePoint(part.codePointAt(0) ?? 0)),
        placesOf(letter) {
            let pen = 0;
            return reader.layout(letter, features).positions.map(({ xOffset, yOffset, xAdvance }) => {
                const place = { x: (pen + xOffset) / reader.unitsPerEm, y: yOffset / reader.unitsPerEm };
                pen += xAdvance;
                return place;
            });
        },
    };
}
