import { HeadingNode } from "@lexical/rich-text";
import {
    $createParagraphNode,
    $getRoot,
    $getState,
    $isParagraphNode,
    $setState,
    createState,
    ElementNode,
    type LexicalNode,
    ParagraphNode,
    type RootNode,
} from "lexical";
import type { Scene, ScriptBlock } from "../../../api/contracts";

// What belongs to a paragraph beside its text. It is part of the document, so undo, cut and paste take it along.
export type BlockState = Omit<ScriptBlock, "text">;
export type SceneState = Pick<Scene, "id" | "notes">;

export const newBlock: BlockState = {
    id: "",
    kind: "FREE",
    claim_ids: [],
    source_ids: [],
    pause_ms: null,
    pronunciation: [],
};
export const newScene: SceneState = { id: "", notes: "" };

const blockState = createState("block", { parse: (value) => (value ?? newBlock) as BlockState });
// Also at the root, for the blocks above the first title.
const sceneState = createState("scene", { parse: (value) => (value ?? newScene) as SceneState });

export const $blockState = (block: ParagraphNode) => $getState(block, blockState);
export const $sceneState = (title: LexicalNode) => $getState(title, sceneState);

export function $changeBlock(block: ParagraphNode, change: Partial<BlockState>) {
    $setState(block, blockState, (state) => ({ ...state, ...change }));
}

export function $changeScene(title: LexicalNode, change: Partial<SceneState>) {
    $setState(title, sceneState, (state) => ({ ...state, ...change }));
}

// Some neighbouring lines. The browser leaves out groups that are out of sight, which keeps long texts quick.
export class GroupNode extends ElementNode {
    $config() {
        return this.config("group", { extends: ElementNode });
    }

    createDOM() {
        const element = document.createElement("div");
        element.className = "sheet-group";
        return element;
    }

    updateDOM() {
        return false;
    }

    canBeEmpty(): false {
        return false;
    }
}

// A scene's title or a block.
export type Line = ParagraphNode | HeadingNode;
export const nodes = [HeadingNode, ParagraphNode, GroupNode];

export const $isTitle = (node: LexicalNode | null | undefined): node is HeadingNode =>
    node instanceof HeadingNode;
export const $isLine = (node: LexicalNode | null | undefined): node is Line =>
    $isParagraphNode(node) || $isTitle(node);
const $isGroup = (node: LexicalNode | null | undefined): node is GroupNode => node instanceof GroupNode;

export const $idOf = (line: Line | RootNode) =>
    $isParagraphNode(line) ? $blockState(line).id : $sceneState(line).id;

export function $lineOf(node: LexicalNode | null): Line | null {
    let line = node;
    while (line && !$isLine(line)) line = line.getParent();
    return line;
}

export function $next(line: Line): Line | null {
    const sibling = line.getNextSibling() ?? line.getParent()?.getNextSibling();
    return ($isGroup(sibling) ? sibling.getFirstChild() : sibling) as Line | null;
}

export function $previous(line: Line): Line | null {
    const sibling = line.getPreviousSibling() ?? line.getParent()?.getPreviousSibling();
    return ($isGroup(sibling) ? sibling.getLastChild() : sibling) as Line | null;
}

export function $firstLine(): Line | null {
    const first = $getRoot().getFirstChild();
    return ($isGroup(first) ? first.getFirstChild() : first) as Line | null;
}

export function $lastLine(): Line | null {
    const last = $getRoot().getLastChild();
    return ($isGroup(last) ? last.getLastChild() : last) as Line | null;
}

export function* $lines() {
    for (const node of $getRoot().getChildren())
        if ($isGroup(node)) yield* node.getChildren() as Line[];
        else yield node as Line;
}

// The title above, if there is one.
export function $titleOf(line: Line): HeadingNode | null {
    let above: Line | null = line;
    while (above && !$isTitle(above)) above = $previous(above);
    return above;
}

export const $createTitle = (state: SceneState = newScene) =>
    $setState(new HeadingNode("h2"), sceneState, state);
export const $createBlock = (state: BlockState = newBlock) =>
    $setState($createParagraphNode(), blockState, state);

const MOST = 40;
const FEW = 8;
const USUAL = 20;

// Keeps the groups at a size that is quick to draw.
export function $regroup(group: GroupNode) {
    const lines = group.getChildren();
    if (lines.length > MOST)
        for (let end = lines.length; end > USUAL; end -= USUAL) {
            const rest = new GroupNode();
            group.insertAfter(rest);
            rest.append(...lines.slice(Math.max(end - USUAL, USUAL), end));
        }
    const next = group.getNextSibling();
    if (lines.length < FEW && $isGroup(next) && lines.length + next.getChildrenSize() <= USUAL) {
        group.append(...next.getChildren());
        next.remove();
    }
}

// Lines that stand at the root itself, because they have just been put there.
export function $groupLines() {
    let group: GroupNode | null = null;
    for (const node of $getRoot().getChildren()) {
        if ($isGroup(node)) {
            group = null;
            continue;
        }
        if (!group || group.getChildrenSize() === USUAL) {
            group = new GroupNode();
            node.insertBefore(group);
        }
        group.append(node);
    }
}
