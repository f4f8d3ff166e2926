// What other programs put onto the clipboard, as somebody would have typed it.

// Places where a long word may be divided, hard blanks and letters that were set as one: nobody sees them here, and no
// search finds such a word.
export const asTyped = (text: string) =>
    text
        .replace(/[\u00ad\u200b]/g, "")
        .replace(/\u00a0/g, " ")
        .replace(/[\ufb00-\ufb06]/g, (letters) => letters.normalize("NFKC"));

const ENDS_SENTENCE = /[.!?…:][»”"')\]]*[\d¹²³⁰⁴-⁹]*$/u;
const BEGINS_ITEM = /^(?:(?:[-–—•·▪◦*]|\d{1,3}[.)]|\p{L}\))\s|\p{Lu}[^.,:;]{0,24}:(?:\s|$))/u;
// What stands before a name within a sentence.
const LEADS_ON =
    /(?:,|\b(?:al?|como|con|de|del|desde|doctora?|e|el|en|entre|es|hasta|hospital|las?|los|o|para|por|profesora?|que|según|señora?|sin|sobre|sus?|una?|y))$/iu;
// "o ≥", before its figure.
const ENDS_IN_SIGN = /[≥≤<>=±×~]$/u;
const BEGINS_SMALL = /^[«“"'(¿¡]?\p{Ll}/u;
const DIVIDED = /[\p{L}\d][-‐]$/u;
// Shorter lines are told from a list only where there are many.
const SHORT = 35;
const SHORTEST = 22;
const MANY = 8;

const firstWord = (line: string) => line.split(" ", 1)[0];

// The lines of a PDF end where its page was full, those of a list where they were meant to. The import of a PDF joins
// them in the same way (src/editorial/documents/joined_lines.h, whose joined_lines_cases.json holds both to it).
function joinLines(lines: string[]) {
    const width = lines.reduce((longest, line) => Math.max(longest, line.length), 0);
    // How much of the page's width the line before would take with the next word. Letters differ in their width.
    const filled = lines.map((line, at) =>
        at > 0 ? (lines[at - 1].length + 1 + firstWord(line).length) / width : 0,
    );
    const isFull = filled.map((share) => share > 0.87);
    // As full as most lines are that go on in mid-sentence.
    const full = filled
        .filter(
            (share, at) => share > 0.8 && BEGINS_SMALL.test(lines[at]) && !ENDS_SENTENCE.test(lines[at - 1]),
        )
        .sort((one, other) => one - other);
    const usual = full[Math.floor(full.length * 0.05)] ?? 1;
    const isOverfull = filled.map((share) => share >= usual);
    const isOpen = lines.map((_, at) => isFull[at] && !ENDS_SENTENCE.test(lines[at - 1]));
    const small = lines.filter((line, at) => isOpen[at] && BEGINS_SMALL.test(line));
    const isProse = small.length > 0 && small.length * 2 >= isOpen.filter(Boolean).length;
    const isColumn = lines.length >= MANY && isFull.filter(Boolean).length * 2 > lines.length;
    const isWide = width >= (isColumn ? SHORTEST : SHORT);
    const joined: string[] = [];
    let isWithin = false;
    for (const [at, line] of lines.entries()) {
        const isSmall = BEGINS_SMALL.test(line);
        const isDivided = at > 0 && DIVIDED.test(lines[at - 1]) && /^[\p{L}\d]/u.test(line);
        const leadsOn = LEADS_ON.test(lines[at - 1] ?? "") || (isOverfull[at] && /^\d/.test(line));
        const isPart: boolean =
            isWide &&
            isFull[at] &&
            (isSmall || (isProse && (isOpen[at] ? leadsOn : isWithin && isOverfull[at])));
        const before = lines[at - 1] ?? "";
        const isCutOff =
            ENDS_IN_SIGN.test(before) || (isSmall && !before.endsWith(",") && LEADS_ON.test(before));
        isWithin = !BEGINS_ITEM.test(line) && (isDivided || isPart || isCutOff);
        const last = isWithin ? joined.pop() : undefined;
        if (last === undefined) joined.push(line);
        else if (isDivided) joined.push((isSmall ? last.slice(0, -1) : last) + line);
        else joined.push(`${last} ${line}`);
    }
    return joined;
}

// What stands between empty lines, with the lines of each as they are and as they were meant.
function groupsOf(text: string) {
    const written = asTyped(
        text.replace(/\r\n?|[\v\f\u2028\u2029]/g, "\n").replace(/\u00ad[ \t]*\n[ \t]*/g, ""),
    );
    return written
        .split(/\n[ \t]*\n\s*/)
        .map((group) =>
            group
                .split("\n")
                .map((line) => line.trimEnd())
                .filter(Boolean),
        )
        .filter((lines) => lines.length)
        .map((lines) => ({ lines, joined: joinLines(lines) }));
}

// Paragraphs stand between empty lines, and keep the lines that were meant; where there are none, each line is one, as
// in what a PDF gives.
export function paragraphsOf(text: string) {
    const groups = groupsOf(text);
    const isTyped = groups.length > 1 && groups.every(({ lines, joined }) => lines.length === joined.length);
    return isTyped ? groups.map(({ lines }) => lines.join("\n")) : groups.flatMap(({ joined }) => joined);
}

// For a field with lines of its own. Without lines that break off, the text stays as it is.
export function withoutBreaks(text: string) {
    const groups = groupsOf(text);
    if (groups.every(({ lines, joined }) => lines.length === joined.length)) return text;
    return groups.map(({ joined }) => joined.join("\n")).join("\n\n");
}
