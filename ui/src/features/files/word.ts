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

type Look = { bold?: boolean; italics?: boolean };

// One run for each line, since a line break is an element of its own.
function runs(text: string, look: Look = {}) {
    return linesOf(text).map(
        (line, index) => new TextRun({ ...look, text: line, break: index > 0 ? 1 : undefined }),
    );
}

function write({ text, isHeading, lead, isBold, isItalic, spaceAfter }: WordParagraph) {
    return new Paragraph({
        heading: isHeading ? HeadingLevel.HEADING_2 : undefined,
        spacing: spaceAfter ? { after: spaceAfter } : undefined,
        children: [
            ...(lead ? runs(lead, { bold: true }) : []),
            ...runs(text.trim(), { bold: isBold, italics: isItalic }),
        ],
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
                        ...paragraphs.map(write),
                    ],
                },
            ],
        }),
    );
}
