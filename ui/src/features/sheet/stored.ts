import { $getRoot, $isTextNode, type EditorState, type LexicalNode } from "lexical";
import type { Scene, Script, ScriptBlock } from "../../api/contracts";
import { $blockState, $isTitle, $lines, $sceneState, type Line, newBlock } from "./nodes";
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

// Nodes never change once they are part of a state, so that most lines need to be written once only.
const written = new WeakMap<
    Line,
    { children: LexicalNode[]; text: string; block?: ScriptBlock; node: string }
>();

function $write(line: Line) {
    const children = line.getChildren();
    const known = written.get(line);
    if (
        known?.children.length === children.length &&
        children.every((child, i) => child === known.children[i])
    )
        return known;
    const text = line.getTextContent();
    const block = $isTitle(line) ? undefined : { ...$blockState(line), text };
    const result = { children, text, block, node: JSON.stringify($writeNode(line)) };
    written.set(line, result);
    return result;
}

export function $readBlock(line: Line) {
    return $write(line).block ?? null;
}

function $writeLines() {
    const scenes: Omit<Scene, "estimated_seconds">[] = [];
    const nodes: string[] = [];
    for (const line of $lines()) {
        const { text, block, node } = $write(line);
        nodes.push(node);
        if (!block) scenes.push({ ...$sceneState(line), title: text.trim(), blocks: [] });
        else {
            if (!scenes.length) scenes.push({ ...$sceneState($getRoot()), title: UNTITLED, blocks: [] });
            scenes.at(-1)?.blocks.push(block);
        }
    }
    const root = '{"root":{"type":"root","version":1,"direction":null,"format":"","indent":0,"children":[';
    return { scenes, editor_state: `${root}${nodes.join()}]}}` };
}

// Puts into a script what the sheet shows in this state.
export function writer(state: EditorState) {
    let content: ReturnType<typeof $writeLines> | undefined;
    return (script: Script): Script => {
        content ??= state.read($writeLines);
        const seconds = new Map(script.scenes.map((scene) => [scene.id, scene.estimated_seconds]));
        const scenes = content.scenes.map((scene) => ({
            ...scene,
            estimated_seconds: seconds.get(scene.id) ?? 0,
        }));
        return { ...script, scenes, editor_state: content.editor_state };
    };
}
