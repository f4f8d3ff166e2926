import type { Script, ScriptBlock } from "../../api/contracts";
import { type WordParagraph, writeWord } from "../../features/files/word";
import { scriptBlocks } from "../../labels/scripts";

const SPACE_AFTER = 160;

const paragraph = ({ kind, text }: ScriptBlock): WordParagraph => ({
    lead: `${scriptBlocks[kind].label}. `,
    text,
    isItalic: kind === "NOTE",
    spaceAfter: SPACE_AFTER,
});

export function writeScript({ title, scenes }: Script, references: string[]) {
    const paragraphs: WordParagraph[] = [];
    for (const scene of scenes) {
        if (scenes.length > 1 || scene.title)
            paragraphs.push({ text: scene.title || "Escena", isHeading: true });
        paragraphs.push(...scene.blocks.filter(({ text }) => text.trim()).map(paragraph));
        if (scene.notes.trim())
            paragraphs.push({ text: `Notas de escena: ${scene.notes.trim()}`, isItalic: true });
    }
    if (references.length > 0) paragraphs.push({ text: "Referencias", isHeading: true });
    paragraphs.push(...references.map((reference, index) => ({ text: `${index + 1}. ${reference}` })));
    return writeWord({ title, description: "Guion exportado desde Vellamor", paragraphs });
}
