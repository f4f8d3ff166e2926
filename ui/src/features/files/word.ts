import { Document, HeadingLevel, Packer, Paragraph, TextRun } from "docx";
import { linesOf, withoutForbidden } from "../../kit/text";

export type WordParagraph = {
    text: string;
    isHeading?: boolean;
    // What stands before it in bold letters.
    lead?: string;
    isBold?: boolean;
    isItalic?: boolean;
    // In twentieths of a point.
    spaceAfter?: number;
};

export type WordText = { title: string; description: string; paragraphs: WordParagraph[] };

type Look = { bold?: boolean; italics?: boolean; rightToLeft?: boolean };

// By its first letter, as everywhere else.
const RUNS_LEFT = /^[^\p{L}]*[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u;

// Word knows one direction for each paragraph.
function inDirections(text: string) {
    const parts: { lines: string[]; runsLeft: boolean }[] = [];
    for (const line of linesOf(text)) {
        const runsLeft = RUNS_LEFT.test(line);
        const last = parts.at(-1);
        if (last && (last.runsLeft === runsLeft || !line.trim())) last.lines.push(line);
        else parts.push({ lines: [line], runsLeft });
    }
    return parts;
}

// One run for each line, since a line break is an element of its own.
function runs(text: string, look: Look = {}) {
    return linesOf(text).map(
        (line, index) => new TextRun({ ...look, text: line, break: index > 0 ? 1 : undefined }),
    );
}

function write({ text, isHeading, lead, isBold, isItalic, spaceAfter }: WordParagraph) {
    const parts = inDirections(text.trim());
    return parts.map(({ lines, runsLeft }, index) => {
        const isLast = index === parts.length - 1;
        return new Paragraph({
            heading: isHeading ? HeadingLevel.HEADING_2 : undefined,
            spacing: spaceAfter && isLast ? { after: spaceAfter } : undefined,
            bidirectional: runsLeft || undefined,
            children: [
                ...(lead && index === 0 ? runs(lead, { bold: true }) : []),
                ...runs(lines.join("\n"), {
                    bold: isBold,
                    italics: isItalic,
                    rightToLeft: runsLeft || undefined,
                }),
            ],
        });
    });
}

// Import it only when somebody wants such a file: what writes it is large.
export function writeWord({ title, description, paragraphs }: WordText) {
    return Packer.toBlob(
        new Document({
            creator: "Vellamor",
            title: withoutForbidden(title, " "),
            description,
            sections: [
                {
                    children: [
                        new Paragraph({ heading: HeadingLevel.TITLE, children: runs(title) }),
                        ...paragraphs.flatMap(write),
                    ],
                },
            ],
        }),
    );
}
