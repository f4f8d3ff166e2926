import { $getRoot, $isTextNode, type LexicalNode, type NodeKey, type ParagraphNode } from "lexical";
import type { Scene, Script, ScriptBlock } from "../../../api/contracts";
import { $blockState, $isTitle, $sceneState, type GroupNode, type Line, newBlock } from "./nodes";
import { type Passage, type Run, textOf } from "./passages";

// How a script's text is stored: its scenes hold what it says, and editor_state how it looks, as the editor's own
// document. That one is flat: titles and blocks in reading order.

// Of the scene whose blocks stand above the first title.
export const UNTITLED = "Escena 1";

type StoredNode = {
    type?: string;
    text?: string;
    format?: number;
    children?: StoredNode[];
    $?: { sceneId?: string; blockId?: string; blockKind?: string };
};

function readRuns({ type, text, format, children }: StoredNode): Run[] {
    if (type === "linebreak") return [{ text: "\n", format: 0 }];
    if (text) return [{ text, format: Number(format) || 0 }];
    return children?.flatMap(readRuns) ?? [];
}

const ofScene = ({ id, notes, title }: Scene): Passage => ({
    isTitle: true,
    scene: { id, notes },
    runs: [{ text: title, format: 0 }],
});
const ofBlock = ({ text, ...state }: ScriptBlock): Passage => ({
    parts: [{ start: 0, end: text.length, state }],
    runs: [{ text, format: 0 }],
});

// Whether the stored node is the line that the scenes have there.
function isSame(node: StoredNode, passage: Passage) {
    const text = readRuns(node)
        .map((run) => run.text)
        .join("");
    if ((node.type === "heading") !== !!passage.isTitle) return false;
    if (passage.isTitle) return node.$?.sceneId === passage.scene?.id && text.trim() === textOf(passage);
    const { id, kind } = passage.parts?.[0].state ?? newBlock;
    return (
        node.$?.blockId === id && (node.$?.blockKind ?? newBlock.kind) === kind && text === textOf(passage)
    );
}

function readNodes(state: string | null): StoredNode[] {
    try {
        return JSON.parse(state ?? "").root.children ?? [];
    } catch {
        return [];
    }
}

// The script's lines, with their formatting if it belongs to this very text.
export function linesOf({ scenes, editor_state }: Pick<Script, "scenes" | "editor_state">): Passage[] {
    const plain = scenes.flatMap((scene) => [ofScene(scene), ...scene.blocks.map(ofBlock)]);
    const nodes = readNodes(editor_state);
    const isUntitled = nodes.length > 0 && nodes[0].type !== "heading" && scenes[0]?.title === UNTITLED;
    const lines = isUntitled ? plain.slice(1) : plain;
    if (lines.length !== nodes.length || !lines.every((line, index) => isSame(nodes[index], line)))
        return plain;
    return lines.map((line, index) => ({ ...line, runs: readRuns(nodes[index]) }));
}

function writeText(node: LexicalNode) {
    if (!$isTextNode(node)) return { type: "linebreak", version: 1 };
    const text = { type: "text", text: node.getTextContent(), format: node.getFormat(), version: 1 };
    return { ...text, detail: 0, mode: "normal", style: "" };
}

function $writeNode(line: Line) {
    const rest = {
        version: 1,
        direction: null,
        format: "",
        indent: 0,
        children: line.getChildren().map(writeText),
    };
    if ($isTitle(line)) return { type: "heading", tag: "h2", $: { sceneId: $sceneState(line).id }, ...rest };
    const { id, kind } = $blockState(line);
    return { type: "paragraph", $: { blockId: id, blockKind: kind }, ...rest };
}

export const $readBlock = (block: ParagraphNode): ScriptBlock => ({
    ...$blockState(block),
    text: block.getTextContent(),
});

type Title = Pick<Scene, "id" | "notes" | "title">;
type WrittenGroup = { nodes: string; lines: { title?: Title; block?: ScriptBlock }[] };

function $writeGroup(group: GroupNode): WrittenGroup {
    const lines = group.getChildren() as Line[];
    return {
        nodes: lines.map((line) => JSON.stringify($writeNode(line))).join(),
        lines: lines.map((line) =>
            $isTitle(line)
                ? { title: { ...$sceneState(line), title: line.getTextContent().trim() } }
                : { block: $readBlock(line) },
        ),
    };
}

// Puts what the sheet shows into scripts. Of a long text, only what has changed is written again.
export class ScriptWriter {
    readonly #groups = new Map<NodeKey, WrittenGroup>();

    forget(changed: Iterable<NodeKey>) {
        for (const key of changed) this.#groups.delete(key);
    }

    forgetAll() {
        this.#groups.clear();
    }

    // With what the sheet shows now, whenever it is called.
    $writer() {
        const first = { ...$sceneState($getRoot()), title: UNTITLED };
        const groups = ($getRoot().getChildren() as GroupNode[]).map((group) => {
            const written = this.#groups.get(group.getKey()) ?? $writeGroup(group);
            this.#groups.set(group.getKey(), written);
            return written;
        });
        return (script: Script): Script => {
            const seconds = new Map(script.scenes.map((scene) => [scene.id, scene.estimated_seconds]));
            const scenes: Scene[] = [];
            const begin = (title: Title) =>
                scenes.push({ ...title, blocks: [], estimated_seconds: seconds.get(title.id) ?? 0 });
            for (const { lines } of groups)
                for (const { title, block } of lines) {
                    if (title) begin(title);
                    else if (!scenes.length) begin(first);
                    if (block) scenes[scenes.length - 1].blocks.push(block);
                }
            const nodes = groups.map((group) => group.nodes).join();
            const root = '{"type":"root","version":1,"direction":null,"format":"","indent":0,"children":[';
            return { ...script, scenes, editor_state: `{"root":${root}${nodes}]}}` };
        };
    }
}
