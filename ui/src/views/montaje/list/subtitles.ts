import type { EdlItem, EdlItemKind, EdlTrack, TimeRange, Word } from "../../../api/contracts";
import { type Heard, heardIn, speechTrack } from "./heard";
import { align } from "./rewording";

// Subtitles go where their words are heard, as the backend moves them (src/domain/timeline/subtitles.h, whose cases.json
// holds both to it).

// What becomes of a stretch of the piece: it lies so much later, or nothing of it is left.
export type Passage = { start: number; end: number; by: number | null };

type Subtitle = Extract<EdlItemKind, { type: "SUBTITLE" }>;
type Written = { text: string; line: number };

// A number and its sign are one word, which no blank parts.
function writtenWords(text: string): Written[] {
    return text.split("\n").flatMap((written, line) =>
        written
            .split(/[ \t\v\f\r]+/)
            .filter(Boolean)
            .map((word) => ({ text: word, line })),
    );
}

export const lengthOf = (text: string) => [...text].length;

// In one line or two, if none has to be longer than the longest; else in those in which they stood.
export function inLines(words: Written[], longest: number) {
    const texts = words.map(({ text }) => text);
    if (lengthOf(texts.join(" ")) <= longest) return texts.join(" ");
    // Two lines about equally long.
    let [best, parted] = [longest + 1, ""];
    for (let next = 1; next < texts.length; next++) {
        const [first, second] = [texts.slice(0, next).join(" "), texts.slice(next).join(" ")];
        const length = Math.max(lengthOf(first), lengthOf(second));
        if (length < best) [best, parted] = [length, `${first}\n${second}`];
    }
    if (best <= longest) return parted;
    return words
        .map(({ text, line }, index) =>
            index === 0 ? text : `${line === words[index - 1].line ? " " : "\n"}${text}`,
        )
        .join("");
}

const endsSentence = (text: string) => /[.?!][ ")”»]*$/.test(text) && !/\.\.\.[ ")”»]*$/.test(text);
const firstLetter = (text: string) => text.match(/[\p{L}\p{N}]/u)?.[0] ?? "";
const isCapital = (letter: string) => letter !== letter.toLowerCase();

// What is left of a sentence, as somebody would write it who never heard the rest (text_of_rest in
// src/domain/spanish/spoken/sentences.cpp).
function textOfRest(words: string[], isLeft: (index: number) => boolean) {
    let text = "";
    for (const [index, word] of words.entries()) {
        if (!isLeft(index)) continue;
        const isMark = /^[.,;:?!…]/.test(word);
        if (text || !isMark) text += (text && !isMark ? " " : "") + word;
    }
    if (!text) return text;
    const [first, last] = [words[0], words[words.length - 1]];
    const letter = firstLetter(text);
    if (!isLeft(0) && letter && isCapital(firstLetter(first)))
        text = text.replace(letter, letter.toUpperCase());
    for (const [mark, end] of ["¿?", "¡!"])
        if (first.startsWith(mark) && !text.includes(mark) && text.endsWith(end)) text = mark + text;
    if (!isLeft(words.length - 1) && endsSentence(last) && !endsSentence(text))
        text = text.replace(/[ ,;:]+$/, "") + (text.startsWith("¿") ? "?" : ".");
    return text;
}

// Words that are new to what was heard go with those beside them.
function heardPhrases(heard: Word[], written: Written[]) {
    const phrases: ReturnType<typeof align> = [];
    let first = 0;
    for (const phrase of align(
        heard.map(({ text }) => text),
        written.map(({ text }) => text),
    )) {
        const { end } = phrase.written;
        if (phrase.heard.first < phrase.heard.end) {
            phrases.push({ heard: phrase.heard, written: { first, end } });
            first = end;
        } else if (phrases.length > 0) {
            phrases[phrases.length - 1].written.end = first = end;
        }
    }
    return phrases;
}

const middleOf = ({ start_ns, end_ns }: TimeRange) => start_ns + Math.trunc((end_ns - start_ns) / 2);

// The middle of the word, where the piece plays it. Of several places the nearest counts.
function placeOf(word: Word, { timeline }: EdlItem, speech: Heard[]) {
    const middle = middleOf(word);
    let [place, least] = [middleOf(timeline), Number.POSITIVE_INFINITY];
    for (const stretch of speech) {
        if (middle < stretch.source.start_ns || middle >= stretch.source.end_ns) continue;
        const at = middle - stretch.source.start_ns + stretch.timeline.start_ns;
        const distance = Math.max(timeline.start_ns - at, at - timeline.end_ns, 0);
        if (distance < least) [place, least] = [at, distance];
    }
    return place;
}

type Part = { heard: number[]; written: number[]; hasFirst: boolean; hasLast: boolean; isUnsure: boolean };

function partsOf(
    item: EdlItem,
    kind: Subtitle,
    heard: Word[],
    places: number[],
    passages: Passage[],
    before: string | undefined,
) {
    const passageAt = (time: number) => {
        const found = passages.findIndex(({ end }) => time < end);
        return found < 0 ? passages.length - 1 : found;
    };
    const passageOf = (word: number) => passageAt(places[word]);
    const followsAtOnce = (one: number, next: number) =>
        one === next ||
        (passages[one].end + (passages[one].by ?? 0) === passages[next].start + (passages[next].by ?? 0) &&
            passages.slice(one + 1, next).every(({ by }) => by === null));

    const written = writtenWords(kind.text);
    const parts: Part[] = [];
    for (const phrase of heardPhrases(heard, written)) {
        const { first, end } = phrase.heard;
        const all = Array.from({ length: end - first }, (_, index) => first + index);
        const left = all.filter((word) => passages[passageOf(word)].by !== null);
        if (left.length === 0) continue;
        const last = parts.at(-1)?.heard.at(-1);
        const [before, now] = [last === undefined ? -1 : passageOf(last), passageOf(left[0])];
        if (before < 0 || now < before || !followsAtOnce(before, now))
            parts.push({ heard: [], written: [], hasFirst: false, hasLast: false, isUnsure: false });
        const part = parts[parts.length - 1];
        part.hasFirst ||= first === 0;
        part.hasLast = end === heard.length;
        part.isUnsure ||= left.length < all.length;
        part.heard.push(...left);
        for (let word = phrase.written.first; word < phrase.written.end; word++) part.written.push(word);
    }

    // The rest begins with a capital letter and has its last mark, if the whole had them.
    const kept = parts.flatMap((part) => part.written);
    if (kept.length < written.length) {
        const rest = textOfRest(
            written.map(({ text }) => text),
            (index) => kept.includes(index),
        );
        const mended = writtenWords(rest);
        const [first] = mended;
        const whole = written[kept[0]]?.text;
        // The capital of a name that is gone began no sentence.
        if (first && before && !endsSentence(before) && first.text.toLowerCase() === whole?.toLowerCase())
            first.text = whole;
        if (mended.length === kept.length)
            for (const [index, word] of kept.entries())
                written[word] = { ...written[word], text: mended[index].text };
    }

    const said = (word: number): TimeRange => {
        const half = Math.trunc((heard[word].end_ns - heard[word].start_ns) / 2);
        return { start_ns: places[word] - half, end_ns: places[word] + half };
    };
    // Where the end of the subtitle comes to lie, if what follows its last word does so still.
    function endAfter(passage: number) {
        let last = passage;
        for (let next = passage + 1; next <= passageAt(item.timeline.end_ns - 1); next++)
            if (passages[next].by !== null && followsAtOnce(last, next)) last = next;
        return Math.min(item.timeline.end_ns, passages[last].end) + (passages[last].by ?? 0);
    }
    // Whoever has moved an edge of the subtitle finds it there, as far as its words go along.
    function timeOf(part: Part): TimeRange {
        const [one, other] = [part.heard[0], part.heard[part.heard.length - 1]];
        const [first, last] = [passages[passageOf(one)], passages[passageOf(other)]];
        const [byFirst, byLast] = [first.by ?? 0, last.by ?? 0];
        const start = part.hasFirst ? item.timeline.start_ns : said(one).start_ns;
        const start_ns = Math.max(start, first.start) + byFirst;
        const end_ns = part.hasLast
            ? endAfter(passageOf(other))
            : Math.min(said(other).end_ns, last.end) + byLast;
        if (start_ns < end_ns) return { start_ns, end_ns };
        return { start_ns: said(one).start_ns + byFirst, end_ns: said(other).end_ns + byLast };
    }

    const longest = Math.max(...kind.text.split("\n").map(lengthOf));
    return parts
        .filter((part) => part.written.length > 0)
        .map(
            (part, index): EdlItem => ({
                ...item,
                id: index === 0 ? item.id : crypto.randomUUID(),
                timeline: timeOf(part),
                kind: {
                    ...kind,
                    text: inLines(
                        part.written.map((word) => written[word]),
                        longest,
                    ),
                    heard: part.heard.map((word) => heard[word]),
                    ...(part.isUnsure ? { needs_manual_review: true } : {}),
                },
            }),
        );
}

// Where subtitles go when the passages of a piece do so. Gives null for what is no subtitle, and for one of which nobody
// knows what was heard. It loses the words that are gone, keeps what somebody has corrected in the others, and is parted
// where its words are. They stay with a speech that stays.
export function followSpeech(edl: { tracks: EdlTrack[] }, moved: Passage[], lockedToo = false) {
    const speech = heardIn(edl);
    const stays = !lockedToo && speechTrack(edl)?.locked;
    const passages = stays
        ? [{ start: Number.NEGATIVE_INFINITY, end: Number.POSITIVE_INFINITY, by: 0 }]
        : moved;
    function follow(item: EdlItem, before?: string): EdlItem[] | null {
        const { kind, timeline } = item;
        if (kind.type !== "SUBTITLE" || !kind.heard?.length) return null;
        const { heard } = kind;
        const places = heard.map((word) => placeOf(word, item, speech));
        const only = passages.find(({ start, end }) =>
            [timeline.start_ns, timeline.end_ns - 1, ...places].every((at) => start <= at && at < end),
        );
        if (!only) return partsOf(item, kind, heard, places, passages, before);
        if (only.by === null) return [];
        if (only.by === 0) return [item];
        return [
            {
                ...item,
                timeline: { start_ns: timeline.start_ns + only.by, end_ns: timeline.end_ns + only.by },
            },
        ];
    }
    // It is asked for one after the other, and remembers what is left in front of the next.
    let before: string | undefined;
    return (item: EdlItem) => {
        const followed = follow(item, before);
        const last = (followed ?? [item]).at(-1);
        if (last?.kind.type === "SUBTITLE") before = last.kind.text;
        return followed;
    };
}
