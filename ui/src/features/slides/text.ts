import type { Slide } from "../../api/contracts";
import { linesOf } from "../../kit/text";
import type { FontKey, SlideFonts } from "./fonts";

// Marks that say how letters join or in which direction they run, and have no width.
const WITHOUT_WIDTH = /\p{Cf}|\p{Variation_Selector}/gu;

export const visible = (text: string) => text.replace(WITHOUT_WIDTH, "");

// A text as it is drawn and written to files, wherever it was pasted from.
export function cleanText(text: string) {
    return visible(linesOf(text.normalize("NFC")).join("\n"));
}

// These name things and are shown to nobody.
const NAMES = ["id", "type", "image_id", "image_path", "source_id", "source_ids", "conflict_ids"];

function cleaned<Value>(value: Value): Value {
    if (typeof value === "string") return cleanText(value) as Value;
    if (Array.isArray(value)) return value.map(cleaned) as Value;
    if (typeof value !== "object" || value === null) return value;
    const entries = Object.entries(value).map(([key, part]) => [
        key,
        NAMES.includes(key) ? part : cleaned(part),
    ]);
    return Object.fromEntries(entries);
}

const slides = new WeakMap<Slide, Slide>();

// With all its texts clean: what the layout and the files are made from.
export function cleanSlide(slide: Slide): Slide {
    const known = slides.get(slide) ?? cleaned(slide);
    slides.set(slide, known);
    return known;
}

const ROUNDING = 0.01;

const isWithin = (at: number, word: string) => at > 1 && at < word.length - 1;

// Where a syllable of Spanish begins: with what can stand before its vowel.
const SYLLABLE = /(?:[pbcfg][lr]|[dt]r|ch|ll|rr|qu|[b-df-hj-np-tv-zñ])(?=[aeiouáéíóúü])/gi;
const VOWEL = /[aeiouáéíóúüy]/i;
// An address or a code would be another one with a hyphen in it.
const IS_PLAIN = /^[^\p{L}\p{N}]*[\p{L}'’-]+[^\p{L}\p{N}]*$/u;

// Where a person would divide a word that is too long for its line, and what he writes there: behind a sign that it has
// already, or else between two syllables.
function divisionsOf(word: string) {
    const signs = [...word.matchAll(/[-‐–/·,;:](?=[\p{L}\p{N}])/gu)].map(({ index }) => index + 1);
    const syllables = IS_PLAIN.test(word) ? [...word.matchAll(SYLLABLE)].map(({ index }) => index) : [];
    return [
        ...signs.map((at) => ({ at, hyphen: "" })).reverse(),
        ...syllables
            .filter((at) => isWithin(at, word) && VOWEL.test(word.slice(0, at)) && !signs.includes(at))
            .map((at) => ({ at, hyphen: "-" }))
            .reverse(),
    ];
}

export function wrapText(fonts: SlideFonts, text: string, font: FontKey, size: number, most: number) {
    const lines: string[] = [];
    const widthOf = (part: string) => fonts.measure(part, font, size);
    const blank = widthOf(" ");
    for (const paragraph of text.split("\n")) {
        let line = "";
        let width = 0;
        for (const word of paragraph.split(/[ \t]+/).filter(Boolean)) {
            const wordWidth = widthOf(word);
            if (line && width + blank + wordWidth <= most + ROUNDING) {
                line += ` ${word}`;
                width += blank + wordWidth;
                continue;
            }
            if (line) lines.push(line);
            line = word;
            width = wordWidth;
            if (width <= most + ROUNDING) continue;
            let rest = word;
            const fits = ({ at, hyphen }: { at: number; hyphen: string }) =>
                widthOf(rest.slice(0, at) + hyphen) <= most + ROUNDING;
            for (let place = divisionsOf(rest).find(fits); place; place = divisionsOf(rest).find(fits)) {
                lines.push(rest.slice(0, place.at) + place.hyphen);
                rest = rest.slice(place.at);
                if (widthOf(rest) <= most + ROUNDING) break;
            }
            // Where no part of it fits, it ends where the line does.
            line = "";
            width = 0;
            for (const letter of fonts.lettersOf(rest, font)) {
                if (line && width + letter.width * size > most + ROUNDING) {
                    lines.push(line);
                    line = "";
                    width = 0;
                }
                line += letter.text;
                width += letter.width * size;
            }
        }
        lines.push(line);
    }
    return lines;
}
