import type { MeasuredBlock, PublicationRules, PublicationUnit } from "../../../api/contracts";
import { isEmpty, trimmed } from "../../../features/writing/units";
import { limitsOf, unitLabel } from "./units";

// A text as it would go out, counted while somebody writes it. The backend measures in the same way
// (src/editorial/publications, whose measuring_cases.json holds both to it).
export type Measured = {
    blocks: MeasuredBlock[];
    // What the author has written himself.
    characters: number;
    words: number;
    hashtags: string[];
    // Those that aren't empty.
    units: number;
    isOver: boolean;
};

export type Companions = {
    references: string[];
    coi_statements: string[];
    include_references: boolean;
    include_coi: boolean;
    number_units: boolean;
};

const PAIRS = /[\uD800-\uDBFF][\uDC00-\uDFFF]|\r/g;
// With the accents that stand behind their letter, and what nobody sees.
const WORDS = /(?!')(?:[0-9][.,]|[\p{Alphabetic}\p{N}][\p{M}\p{Cf}]*|')+/gu;
const HASHTAGS = /(?:^|[^\p{Alphabetic}\p{N}_])#([\p{Alphabetic}\p{N}_]+)/gu;
const LETTER = /\p{Alphabetic}/u;
const NUMBER = 7;

export function countCharacters(text: string) {
    return text.length - (text.match(PAIRS)?.length ?? 0);
}

function hashtagsOf(text: string) {
    return [...text.matchAll(HASHTAGS)]
        .map(([, tag]) => tag)
        .filter((tag) => LETTER.test(tag))
        .map((tag) => tag.toLowerCase());
}

type Counted = {
    text: string;
    heading: string;
    characters: number;
    headingCharacters: number;
    words: number;
    hashtags: string[];
};

// With each letter only one unit is another.
const known = new WeakMap<PublicationUnit, Counted>();

export function countUnit(unit: PublicationUnit): Counted {
    const last = known.get(unit);
    if (last) return last;
    const text = trimmed(unit.text);
    const heading = trimmed(unit.heading ?? "");
    const all = `${heading}\n${text}`;
    const counted = {
        text,
        heading,
        characters: countCharacters(text),
        headingCharacters: countCharacters(heading),
        words: all.match(WORDS)?.length ?? 0,
        hashtags: all.includes("#") ? hashtagsOf(all) : [],
    };
    known.set(unit, counted);
    return counted;
}

function block(
    label: string,
    text: string,
    limit: number,
    chars = countCharacters(text),
    of: Partial<MeasuredBlock> = { kind: "CLOSING" },
): MeasuredBlock {
    return { label, kind: "CONTENT", ...of, text, chars, limit, over: limit > 0 && chars > limit };
}

function contentOf(label: string, unit: PublicationUnit, limit: number, withHeading: boolean) {
    const { text, heading, characters } = countUnit(unit);
    const from = withHeading && heading ? { heading } : {};
    return block(label, text, limit, characters, { unit_id: unit.id, ...from });
}

// Whole lines. Without a limit, or within it, the text stays as it is.
function splitLines(text: string, limit: number) {
    if (limit === 0 || countCharacters(text) <= limit) return [text];
    const pieces: string[] = [];
    let length = 0;
    for (const line of text.split("\n")) {
        const more = countCharacters(line);
        if (length > 0 && length + 1 + more <= limit) {
            pieces[pieces.length - 1] += `\n${line}`;
            length += 1 + more;
        } else if (line) {
            pieces.push(line);
            length = more;
        }
    }
    return pieces;
}

function closingsOf(companions: Companions) {
    const { references, coi_statements: statements } = companions;
    const list = references.map((reference, index) => `\n${index + 1}. ${reference}`).join("");
    return {
        references: companions.include_references && list ? `Referencias:${list}` : "",
        disclosure:
            companions.include_coi && statements.length > 0
                ? `Conflictos de intereses: ${statements.join(" ")}`
                : "",
    };
}

function threadBlocks(rules: PublicationRules, units: PublicationUnit[], companions: Companions) {
    const limit = rules.unit_max_chars;
    const room = companions.number_units ? Math.max(0, limit - NUMBER) : limit;
    const { references, disclosure } = closingsOf(companions);
    const blocks = [
        ...units.map((unit, index) => contentOf(unitLabel(rules.kind, unit.role, index), unit, limit, false)),
        ...[references, disclosure]
            .filter(Boolean)
            .flatMap((text) => splitLines(text, room))
            .map((text) => block("Cierre", text, limit)),
    ];
    if (!companions.number_units || blocks.length < 2) return blocks;
    return blocks.map((one, index) => {
        const number = `\n${index + 1}/${blocks.length}`;
        return block(one.label, one.text + number, limit, one.chars + number.length, one);
    });
}

function documentBlocks(rules: PublicationRules, units: PublicationUnit[], companions: Companions) {
    const positions = new Map<string, number>();
    const { references, disclosure } = closingsOf(companions);
    return [
        ...units.map((unit) => {
            const position = positions.get(unit.role) ?? 0;
            positions.set(unit.role, position + 1);
            const label = unitLabel(rules.kind, unit.role, position);
            return contentOf(label, unit, limitsOf(rules, unit.role).text, true);
        }),
        ...[references, disclosure]
            .filter(Boolean)
            .map((text) => block(rules.kind === "CAROUSEL" ? "Lámina final" : "Cierre", text, 0)),
    ];
}

function postBlocks(rules: PublicationRules, unit: PublicationUnit | undefined, companions: Companions) {
    const { references, disclosure } = closingsOf(companions);
    const text = [unit ? countUnit(unit).text : "", rules.references_inline ? references : "", disclosure]
        .filter(Boolean)
        .join("\n\n");
    const body = block(
        "Texto",
        text,
        rules.max_chars,
        countCharacters(text),
        unit ? { unit_id: unit.id } : {},
    );
    if (rules.references_inline || !references) return [body];
    const replies = splitLines(references, rules.max_chars);
    return [body, ...replies.map((reply) => block("Respuesta con las referencias", reply, rules.max_chars))];
}

export function measure(rules: PublicationRules, units: PublicationUnit[], companions: Companions): Measured {
    const written = units.filter((unit) => !isEmpty(unit));
    const blocks =
        rules.kind === "THREAD"
            ? threadBlocks(rules, written, companions)
            : rules.multi_unit
              ? documentBlocks(rules, written, companions)
              : postBlocks(rules, units[0], companions);
    const counted = units.map(countUnit);
    return {
        blocks,
        characters: counted.reduce((sum, one) => sum + one.characters + one.headingCharacters, 0),
        words: counted.reduce((sum, { words }) => sum + words, 0),
        hashtags: [...new Set(counted.flatMap(({ hashtags }) => hashtags))],
        units: written.length,
        isOver: blocks.some(({ over }) => over),
    };
}
