import type { Script, ScriptBlock, ScriptExportText } from "../../api/contracts";
import { type WordParagraph, writeWord } from "../../features/files/word";
import { scriptBlocks } from "../../labels/scripts";

const SPACE_AFTER = 160;

// By it and by the names of the blocks, the import of documents tells a script of ours, and reads it as it was
// (src/editorial/documents/exported_script.cpp).
const MARK = "Guion exportado desde Vellamor";

type Exported = Pick<ScriptExportText, "references" | "blocks">;

function blockParagraphs({ id, kind, text }: ScriptBlock, { blocks }: Exported): WordParagraph[] {
    const { marks = "", pause = "" } = blocks.find((block) => block.block_id === id) ?? {};
    const lead = `${scriptBlocks[kind].label}. `;
    return [
        { lead, text: text.trim() + marks, isItalic: kind === "NOTE", spaceAfter: SPACE_AFTER },
        ...(pause ? [{ text: pause, isItalic: true, spaceAfter: SPACE_AFTER }] : []),
    ];
}

export function writeScript({ title, scenes }: Script, exported: Exported) {
    const paragraphs: WordParagraph[] = [];
    for (const scene of scenes) {
        if (scenes.length > 1 || scene.title)
            paragraphs.push({ text: scene.title || "Escena", isHeading: true });
        paragraphs.push(
            ...scene.blocks
                .filter(({ text }) => text.trim())
                .flatMap((block) => blockParagraphs(block, exported)),
        );
        if (scene.notes.trim())
            paragraphs.push({ text: `Notas de escena: ${scene.notes.trim()}`, isItalic: true });
    }
    const { references } = exported;
    if (references.length > 0) paragraphs.push({ text: "Referencias", isHeading: true });
    paragraphs.push(...references.map((reference, index) => ({ text: `${index + 1}. ${reference}` })));
    return writeWord({ title, description: MARK, paragraphs });
}
