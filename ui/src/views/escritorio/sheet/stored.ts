import { $getRoot, $isTextNode, type LexicalNode, type NodeKey, type ParagraphNode } from "lexical";
import type { Scene, Script, ScriptBlock } from "../../../api/contracts";
import { type Run, textOf } from "../../../features/writing/pastedHtml";
import { $blockState, $isTitle, $sceneState, type GroupNode, type Line, newBlock } from "./nodes";
import type { Passage } from "./passages";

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

type Text = Pick<Script, "scenes" | "editor_state">;

const idOf = ({ $: names }: StoredNode) => names?.blockId ?? names?.sceneId ?? "";
export const idOfLine = ({ scene, parts }: Passage) => scene?.id ?? parts?.[0].state.id ?? "";

function plainLines({ scenes, editor_state }: Text) {
    const [first] = readNodes(editor_state);
    const isUntitled = first !== undefined && first.type !== "heading" && scenes[0]?.title === UNTITLED;
    return scenes
        .flatMap((scene) => [ofScene(scene), ...scene.blocks.map(ofBlock)])
        .slice(isUntitled ? 1 : 0);
}

// Finds how a line looks in the first of the states that has this very text.
function lookIn(...states: (string | null)[]) {
    const known = states.map((state) => new Map(readNodes(state).map((node) => [idOf(node), node])));
    return (line: Passage) =>
        known.map((nodes) => nodes.get(idOfLine(line))).find((node) => node && isSame(node, line));
}

// The script's lines, each with its formatting, unless it was changed elsewhere.
export function linesOf(script: Text): Passage[] {
    const find = lookIn(script.editor_state);
    return plainLines(script).map((line) => {
        const node = find(line);
        return node ? { ...line, runs: readRuns(node) } : line;
    });
}

function plainNode({ runs, isTitle, scene, parts }: Passage) {
    const text = { type: "text", text: textOf({ runs }), format: 0, version: 1 };
    const rest = { version: 1, direction: null, format: "", indent: 0 };
    const children = [{ ...text, detail: 0, mode: "normal", style: "" }];
    if (isTitle) return { type: "heading", tag: "h2", $: { sceneId: scene?.id }, ...rest, children };
    const { id, kind } = parts?.[0].state ?? newBlock;
    return { type: "paragraph", $: { blockId: id, blockKind: kind }, ...rest, children };
}

const stateOf = (nodes: string) =>
    `{"root":{"type":"root","version":1,"direction":null,"format":"","indent":0,"children":[${nodes}]}}`;

// How the script looks that was put together of two, each of which knows only his own formatting.
export function joinedState(script: Text, theirs: string | null) {
    if (!script.editor_state || !theirs) return script.editor_state ?? theirs;
    const find = lookIn(script.editor_state, theirs);
    return stateOf(
        plainLines(script)
            .map((line) => JSON.stringify(find(line) ?? plainNode(line)))
            .join(),
    );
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
            return { ...script, scenes, editor_state: stateOf(groups.map((group) => group.nodes).join()) };
        };
    }
}
