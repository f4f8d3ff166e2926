import { inflateRawSync } from "node:zlib";
import { expect, test } from "vitest";
import type { Scene, Script, ScriptBlock, ScriptExportBlock } from "../../api/contracts";
import { writeScript } from "./word";

// The text of a file inside the archive.
function read(archive: Buffer, name: string) {
    const header = archive.indexOf(name) - 30;
    const start = header + 30 + name.length + archive.readUInt16LE(header + 28);
    return inflateRawSync(archive.subarray(start, start + archive.readUInt32LE(header + 18))).toString();
}

const block = (text: string, kind = "THESIS") => ({ text, kind }) as ScriptBlock;
const scene = (title: string, notes: string, ...blocks: ScriptBlock[]) => ({ title, notes, blocks }) as Scene;

async function paragraphs(scenes: Scene[], references: string[] = [], blocks: ScriptExportBlock[] = []) {
    const file = await writeScript({ title: "Sal", scenes } as Script, { references, blocks });
    const xml = read(Buffer.from(await file.arrayBuffer()), "word/document.xml");
    return [...xml.matchAll(/<w:p>.*?<\/w:p>/gs)].map(([paragraph]) =>
        paragraph
            .replaceAll("<w:br/>", "\n")
            .replace(/<w:i\/>.*?<w:t[^>]*>/gs, "$&_")
            .replace(/<[^>]+>/g, ""),
    );
}

test("a Word file has every line of the script, and nothing that Word refuses", async () => {
    const first = scene(
        "",
        "",
        block(" Uno\u0001 & dos\v5 mg\n20 mg "),
        block("Sin leer", "NOTE"),
        block(" "),
    );
    expect(await paragraphs([first])).toEqual([
        "Sal",
        "Tesis. Uno & dos\n5 mg\n20 mg".replace("&", "&amp;"),
        "Nota. _Sin leer",
    ]);
    const second = scene("Final", " Salero ", { ...block("Fin\ud800 💊", "CLOSING"), id: "fin" });
    const behind = [{ block_id: "fin", marks: " [1]", pause: "(pausa de 1,5 s)" }];
    expect(await paragraphs([first, second], ["Ruiz. Gripe."], behind)).toEqual([
        "Sal",
        "Escena",
        expect.any(String),
        expect.any(String),
        "Final",
        "Cierre. Fin 💊 [1]",
        "_(pausa de 1,5 s)",
        "_Notas de escena: Salero",
        "Referencias",
        "1. Ruiz. Gripe.",
    ]);
});

test("a line of Arabic has its full stop at its own end", async () => {
    const file = await writeScript(
        { title: "Sal", scenes: [scene("", "", block("السكري مرض.\nLa diabetes."))] } as Script,
        { references: [], blocks: [] },
    );
    const xml = read(Buffer.from(await file.arrayBuffer()), "word/document.xml");
    expect(xml.match(/<w:bidi\/>/g)).toHaveLength(1);
    expect(xml.match(/<w:rtl\/>/g)).toHaveLength(1);
});
