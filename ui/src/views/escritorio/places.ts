import type { Script } from "../../api/contracts";
import type { SheetPlace } from "./sheet/types";

const GAP = "\n\n";

type Passage = { id: string; text: string; start: number; indent: number };

// Pauses are given in milliseconds.
export type SpokenText = { text: string; passages: Passage[]; pauses: number };

// Those that readers of the script see above it and above its scenes.
export const titlesOf = ({ title, scenes }: Pick<Script, "title" | "scenes">) => [
    title,
    ...scenes.map((scene) => scene.title),
];

// What is analysed: the blocks, without notes to improvise, each a paragraph. Places in it count characters.
export function spokenText({ scenes }: Pick<Script, "scenes">): SpokenText {
    const passages: Passage[] = [];
    let start = 0;
    let pauses = 0;
    for (const { id, kind, text, pause_ms: pause } of scenes.flatMap(({ blocks }) => blocks)) {
        if (kind === "NOTE") continue;
        pauses += pause ?? 0;
        const trimmed = text.trim();
        if (!trimmed) continue;
        passages.push({ id, text: trimmed, start, indent: text.indexOf(trimmed) });
        start += [...trimmed].length + GAP.length;
    }
    return { text: passages.map(({ text }) => text).join(GAP), passages, pauses };
}

// The place in the sheet. What goes beyond a block ends with it.
export function placeIn({ passages }: SpokenText, start: number, end: number): SheetPlace | null {
    const passage = passages.findLast((candidate) => candidate.start <= start);
    if (!passage) return null;
    const letters = [...passage.text];
    const units = (characters: number) =>
        passage.indent + letters.slice(0, characters - passage.start).join("").length;
    return { id: passage.id, start: units(start), end: units(end) };
}
