import type { Script } from "../../api/contracts";

export type ReadableBlock = { id: string; words: string[]; hasPause: boolean };
export type ReadableScene = { id: string; title: string; notes: string; blocks: ReadableBlock[] };
export type ReadableText = { scenes: ReadableScene[]; wordCount: number };

// As the backend does it, which tells the speaker's place by the number of a word (src/core/text.h, whose
// split_cases.json holds both to it). JavaScript's own "\s" takes other characters for white space.
export const splitWhiteSpace = (text: string) => text.split(/\p{White_Space}+/u).filter(Boolean);

// What is read aloud of a script.
export function readableText({ scenes }: Pick<Script, "scenes">): ReadableText {
    const readable = scenes.map(({ id, title, notes, blocks }) => ({
        id,
        title: title.trim(),
        notes: notes.trim(),
        blocks: blocks
            .filter(({ kind }) => kind !== "NOTE")
            .map(({ id, text, pause_ms: pause }) => ({
                id,
                words: splitWhiteSpace(text),
                hasPause: Boolean(pause),
            }))
            .filter(({ words }) => words.length > 0),
    }));
    const blocks = readable.flatMap((scene) => scene.blocks);
    return { scenes: readable, wordCount: blocks.reduce((sum, { words }) => sum + words.length, 0) };
}

export function sceneName({ scenes }: ReadableText, index: number) {
    return scenes[index]?.title || `Escena ${index + 1}`;
}
