import type { MeasuredBlock, PublicationExport, PublicationRules } from "../../../api/contracts";
import { type WordParagraph, writeWord } from "../../../features/files/word";

const AFTER_HEADER = 200;
const AFTER_TEXT = 160;

const paragraphsOf = (text: string): WordParagraph[] =>
    text
        .split(/\n{2,}/)
        .filter((one) => one.trim())
        .map((paragraph) => ({ text: paragraph, spaceAfter: AFTER_TEXT }));

// What the program adds at the end begins with its own heading.
const CLOSING = /^(Referencias|Conflictos de intereses):\s*/;

// As editorial/publications/export.cpp writes a newsletter too: it is sent as it stands, under its subject.
function newsletterOf({ title, items }: PublicationExport) {
    const line = (wanted: string) => items.find(({ label }) => label === wanted)?.text.trim();
    const preheader = line("Preencabezado");
    const parts = items.filter(({ label }) => label !== "Asunto" && label !== "Preencabezado");
    return {
        title: line("Asunto") || title,
        header: preheader,
        body: parts.flatMap(({ kind, heading, text }): WordParagraph[] => {
            const [start, closing] = (kind === "CLOSING" && CLOSING.exec(text)) || ["", undefined];
            const name = heading ?? closing;
            return [
                ...(name ? [{ text: name, isHeading: true }] : []),
                ...paragraphsOf(text.slice(start.length)),
            ];
        }),
    };
}

function documentOf(text: PublicationExport, { kind, multi_unit: hasLabels }: PublicationRules) {
    if (kind === "NEWSLETTER") return newsletterOf(text);
    const nameOf = ({ label, heading }: MeasuredBlock) => [label, heading].filter(Boolean).join(" — ");
    return {
        title: text.title,
        header: [text.kind_label, text.platform_label, text.audience_label].join(" · "),
        body: text.items.flatMap((block): WordParagraph[] => [
            ...(hasLabels ? [{ text: nameOf(block), isHeading: true }] : []),
            ...paragraphsOf(block.text),
        ]),
    };
}

export function writePublication(text: PublicationExport, rules: PublicationRules) {
    const { title, header, body } = documentOf(text, rules);
    const paragraphs: WordParagraph[] = [];
    if (header) paragraphs.push({ text: header, isItalic: true, spaceAfter: AFTER_HEADER });
    if (text.draft)
        paragraphs.push({
            text: "BORRADOR DE TRABAJO: sin firma de revisión vigente.",
            isBold: true,
            spaceAfter: AFTER_HEADER,
        });
    paragraphs.push(...body);
    return writeWord({ title, description: "Publicación exportada desde Vellamor", paragraphs });
}
