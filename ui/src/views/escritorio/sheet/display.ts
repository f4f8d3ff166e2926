import { HeadingNode } from "@lexical/rich-text";
import { $getNodeByKey, type LexicalEditor, type NodeKey, ParagraphNode } from "lexical";
import { count } from "../../../kit/format";
import { say } from "../../../kit/say";
import { scriptBlocks } from "../../../labels/scripts";
import type { OpenSheet } from "./editor";
import { $blockState, $isLine, $isTitle, type BlockState, type Line } from "./nodes";

// What the page shows of a block beside its text stands in attributes, for the style sheet: it is no part of the
// document, and changes without a step for undo.

export type Comments = Record<string, number>;

const BETWEEN = " · ";

function marksOf({ id, source_ids }: BlockState, comments: Comments) {
    const open = comments[id] ?? 0;
    return [
        source_ids.length && count(source_ids.length, "fuente", "fuentes"),
        open && count(open, "comentario", "comentarios"),
    ]
        .filter(Boolean)
        .join(BETWEEN);
}

function $show(editor: LexicalEditor, line: Line, comments: Comments) {
    const element = editor.getElementByKey(line.getKey());
    if (!element) return;
    // A space is a text too: of the letters behind it nobody is told.
    element.toggleAttribute("data-empty", line.getTextContentSize() === 0);
    if ($isTitle(line)) return;
    const state = $blockState(line);
    const { id, kind } = state;
    const marks = marksOf(state, comments);
    Object.assign(element.dataset, {
        blockId: id,
        kind,
        kindLabel: scriptBlocks[kind].label,
        guidance: scriptBlocks[kind].guidance,
    });
    if (marks) element.dataset.marks = marks;
    else delete element.dataset.marks;
}

// Keeps the attributes as the document is.
export function showLines({ editor, $find }: OpenSheet) {
    let comments: Comments = {};
    let selected: HTMLElement | null = null;
    let told = "";
    // What a line is for is drawn by the style sheet, where nobody hears it.
    function tellKind() {
        const name = selected && `${selected.dataset.blockId} ${selected.dataset.kind}`;
        if (!name || name === told) return;
        told = name;
        say(() => {
            if (!selected?.isConnected || document.activeElement !== editor.getRootElement()) return "";
            const { kindLabel, guidance, marks, empty } = selected.dataset;
            return [kindLabel, empty !== undefined && guidance, marks].filter(Boolean).join(". ");
        }, editor);
    }
    const showAll = (keys: Iterable<[NodeKey, string]>) =>
        editor.getEditorState().read(() => {
            for (const [key, mutation] of keys) {
                const line = mutation === "destroyed" ? null : $getNodeByKey(key);
                if ($isLine(line)) $show(editor, line, comments);
            }
            tellKind();
        });
    editor.registerMutationListener(ParagraphNode, showAll);
    editor.registerMutationListener(HeadingNode, showAll);
    return {
        setComments(next: Comments) {
            const before = comments;
            comments = next;
            editor.getEditorState().read(() => {
                for (const id of new Set([...Object.keys(before), ...Object.keys(next)])) {
                    const block = before[id] === next[id] ? null : $find(id);
                    if ($isLine(block)) $show(editor, block, comments);
                }
            });
        },
        setSelected(key: NodeKey | undefined) {
            const element = editor.getElementByKey(key ?? "");
            if (element === selected) return;
            selected?.removeAttribute("data-selected");
            element?.setAttribute("data-selected", "");
            selected = element;
            tellKind();
        },
        // Nobody likes to write on the last line of the window. What is longer stays where the editor has put it.
        keepInSight() {
            if (selected && selected.clientHeight < window.innerHeight / 2)
                selected.scrollIntoView({ block: "nearest" });
        },
    };
}

// Which of a block's marks stands at the place of a click. They are drawn by the style sheet, below the text.
export function markAt({ target, clientX, clientY }: MouseEvent) {
    const block = target instanceof HTMLElement ? target.closest<HTMLElement>("[data-marks]") : null;
    if (!block?.dataset.marks) return null;
    const box = block.getBoundingClientRect();
    const style = getComputedStyle(block, "::after");
    const pen = document.createElement("canvas").getContext("2d");
    if (!pen || clientY < box.bottom) return null;
    pen.font = style.font;
    const [first] = block.dataset.marks.split(BETWEEN);
    const isFirst = clientX <= box.left + Number.parseFloat(style.left) + pen.measureText(first).width;
    return {
        id: block.dataset.blockId ?? "",
        mark: isFirst && first.includes("fuente") ? "sources" : "comments",
    } as const;
}
