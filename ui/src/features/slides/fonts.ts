import mono from "@expo-google-fonts/ibm-plex-mono/400Regular/IBMPlexMono_400Regular.ttf?url";
import sans from "@expo-google-fonts/ibm-plex-sans/400Regular/IBMPlexSans_400Regular.ttf?url";
import sansItalic from "@expo-google-fonts/ibm-plex-sans/400Regular_Italic/IBMPlexSans_400Regular_Italic.ttf?url";
import sansBold from "@expo-google-fonts/ibm-plex-sans/600SemiBold/IBMPlexSans_600SemiBold.ttf?url";
import serif from "@expo-google-fonts/ibm-plex-serif/400Regular/IBMPlexSerif_400Regular.ttf?url";
import serifBold from "@expo-google-fonts/ibm-plex-serif/600SemiBold/IBMPlexSerif_600SemiBold.ttf?url";
import signs from "dejavu-fonts-ttf/ttf/DejaVuSans.ttf?url";
import signsBold from "dejavu-fonts-ttf/ttf/DejaVuSans-Bold.ttf?url";
import type { FontFamily } from "../../api/contracts";
import { type FontFile, readFont } from "./fontFile";

const families = { sans, sansBold, sansItalic, serif, serifBold, mono };
// These only lend signs, such as the charge of an ion.
const files = { ...families, signs, signsBold };

// In which a text is written.
export type FontKey = keyof typeof families;
// That of a single letter.
export type LetterFont = keyof typeof files;

export function fontKeyFor(family: FontFamily, isBold: boolean, isItalic = false): FontKey {
    if (family === "PLEX_MONO") return "mono";
    if (family === "PLEX_SERIF") return isBold ? "serifBold" : "serif";
    if (isBold) return "sansBold";
    return isItalic ? "sansItalic" : "sans";
}

// A letter with its accents, as wide as it is in the font that has it. The width is in parts of the size.
export type Letter = {
    text: string;
    font: LetterFont;
    width: number;
    // No font can draw it.
    isMissing: boolean;
};

// What a font lacks is taken from the first of these that has it. Sans has the Greek letters, and none of its family has
// the signs of Na⁺ or 10⁻³.
const lenders: Record<FontKey, LetterFont[]> = {
    sans: ["signs"],
    sansBold: ["signsBold", "signs"],
    sansItalic: ["sans", "signs"],
    serif: ["sans", "signs"],
    serifBold: ["sansBold", "signsBold", "signs"],
    mono: ["sans", "signs"],
};

// Arabic, Hebrew and their like: letter by letter from the left, they would stand backwards and unjoined.
const RUNS_LEFT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;

const LETTERS = /\P{M}\p{M}*|\p{M}+/gu;

// The width of a line is the sum of its letters' widths, without kerning or ligatures, on the screen as in all files.
export class SlideFonts {
    readonly #letters = new Map<FontKey, Map<string, Letter>>();

    constructor(
        readonly bytes: Record<LetterFont, ArrayBuffer>,
        private readonly faces: Record<LetterFont, FontFile>,
    ) {}

    lettersOf(text: string, font: FontKey): Letter[] {
        let known = this.#letters.get(font);
        if (!known) {
            known = new Map();
            this.#letters.set(font, known);
        }
        const letters: Letter[] = [];
        for (const [letter] of text.matchAll(LETTERS)) {
            let found = known.get(letter);
            if (!found) {
                found = this.#find(letter, font);
                known.set(letter, found);
            }
            letters.push(found);
        }
        return letters;
    }

    measure(text: string, font: FontKey, size: number) {
        let width = 0;
        for (const letter of this.lettersOf(text, font)) width += letter.width;
        return width * size;
    }

    metrics(font: FontKey, size: number) {
        const { ascent, descent } = this.faces[font];
        return { ascent: ascent * size, descent: descent * size };
    }

    // What no font can draw, in the order in which it comes.
    missingGlyphs(text: string, font: FontKey) {
        const missing = this.lettersOf(text, font).filter(({ isMissing }) => isMissing);
        return [...new Set(missing.map((letter) => letter.text))];
    }

    #canDraw(letter: string, font: LetterFont) {
        return [...letter].every((part) => this.faces[font].widthOf(part.codePointAt(0) ?? 0) !== undefined);
    }

    #find(letter: string, font: FontKey): Letter {
        // Narrow and fixed blanks are blanks in every font, as is the end of a line.
        const text = /^[\p{Zs}\t\n]/u.test(letter) ? " " : letter;
        const chosen = [font, ...lenders[font]].find((one) => this.#canDraw(text, one)) ?? font;
        // Without a glyph it is as wide as the empty box that stands for it, more or less.
        const width = this.faces[chosen].widthOf(text.codePointAt(0) ?? 0) ?? 0.6;
        const isMissing = RUNS_LEFT.test(text) || !this.#canDraw(text, chosen);
        return { text, font: chosen, width, isMissing };
    }
}

export const fontName = (font: LetterFont) => `VellamorLaminas-${font}`;

export function makeFonts(bytes: Record<LetterFont, ArrayBuffer>) {
    const faces = Object.entries(bytes).map(([key, file]) => [key, readFont(file)]);
    return new SlideFonts(bytes, Object.fromEntries(faces));
}

async function load(): Promise<SlideFonts> {
    const loaded = await Promise.all(
        Object.entries(files).map(async ([key, url]) => {
            const reply = await fetch(url).catch(() => null);
            if (!reply?.ok) throw new Error(`No se ha podido cargar la fuente ${key}`);
            const bytes = await reply.arrayBuffer();
            const face = new FontFace(fontName(key as LetterFont), bytes.slice(0));
            document.fonts.add(await face.load());
            return [key, bytes];
        }),
    );
    return makeFonts(Object.fromEntries(loaded));
}

let loading: Promise<SlideFonts> | null = null;

// Once for the whole program. After a failure the next call tries again.
export function loadSlideFonts() {
    loading ??= load().catch((failure) => {
        loading = null;
        throw failure;
    });
    return loading;
}
