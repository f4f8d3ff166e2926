import { Document, HeadingLevel, Packer, Paragraph, TextRun } from "docx";
import type { Script, ScriptBlock } from "../../api/contracts";
import { scriptBlocks } from "../../labels/scripts";

// 8 points, in twentieths.
const SPACE_AFTER = 160;

const LINE_END = /\r\n|[\n\r\v\f\u0085\u2028\u2029]/;
// What Word refuses in a file: control characters, and halves of a pair.
const FORBIDDEN = /(?!\t)\p{Cc}|[\p{Cs}\ufffe\uffff]/gu;

// One run for each line, since a line break is an element of its own.
function runs(text: string, italics = false) {
    return text
        .split(LINE_END)
        .map(
            (line, index) =>
                new TextRun({ text: line.replace(FORBIDDEN, ""), italics, break: index > 0 ? 1 : undefined }),
        );
}

const heading = (text: string) =>
    new Paragraph({ heading: HeadingLevel.HEADING_2, children: runs(text.trim()) });

function paragraph({ kind, text }: ScriptBlock) {
    return new Paragraph({
        spacing: { after: SPACE_AFTER },
        children: [
            new TextRun({ text: `${scriptBlocks[kind].label}. `, bold: true }),
            ...runs(text.trim(), kind === "NOTE"),
        ],
    });
}

export function writeWord({ title, scenes }: Script, references: string[]) {
    const children = [new Paragraph({ heading: HeadingLevel.TITLE, children: runs(title) })];
    for (const scene of scenes) {
        if (scenes.length > 1 || scene.title) children.push(heading(scene.title || "Escena"));
        children.push(...scene.blocks.filter(({ text }) => text.trim()).map(paragraph));
        if (scene.notes.trim())
            children.push(new Paragraph({ children: runs(`Notas de escena: ${scene.notes.trim()}`, true) }));
    }
    if (references.length > 0) children.push(heading("Referencias"));
    for (const [index, reference] of references.entries())
        children.push(new Paragraph({ children: runs(`${index + 1}. ${reference}`) }));
    return Packer.toBlob(
        new Document({
            creator: "Vellamor",
            title: title.replace(FORBIDDEN, " "),
            description: "Guion exportado desde Vellamor",
            sections: [{ children }],
        }),
    );
}
