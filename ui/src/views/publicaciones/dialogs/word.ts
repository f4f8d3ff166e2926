import type { PublicationExport } from "../../../api/contracts";
import { type WordParagraph, writeWord } from "../../../features/files/word";

const AFTER_HEADER = 200;
const AFTER_TEXT = 160;

export function writePublication(text: PublicationExport, hasLabels: boolean) {
    const { title, kind_label: kind, platform_label: platform, audience_label: audience } = text;
    const paragraphs: WordParagraph[] = [
        { text: [kind, platform, audience].join(" · "), isItalic: true, spaceAfter: AFTER_HEADER },
    ];
    if (text.draft)
        paragraphs.push({
            text: "BORRADOR DE TRABAJO: sin firma de revisión vigente.",
            isBold: true,
            spaceAfter: AFTER_HEADER,
        });
    for (const { label, heading, text: words } of text.items) {
        if (hasLabels)
            paragraphs.push({ text: [label, heading].filter(Boolean).join(" — "), isHeading: true });
        for (const paragraph of words.split(/\n{2,}/).filter((one) => one.trim()))
            paragraphs.push({ text: paragraph, spaceAfter: AFTER_TEXT });
    }
    return writeWord({ title, description: "Publicación exportada desde Vellamor", paragraphs });
}
