import { $getRoot, type RangeSelection } from "lexical";
import type { OpenSheet } from "./editor";
import { $isTitle, $lineOf, $sceneState, $titleOf, type Line } from "./nodes";
import { $readBlock, UNTITLED } from "./stored";
import type { SheetSelection } from "./types";

function $sceneOf(line: Line) {
    const title = $titleOf(line);
    return title
        ? { ...$sceneState(title), title: title.getTextContent().trim() }
        : { ...$sceneState($getRoot()), title: UNTITLED };
}

// What the caret stands in.
export function $readSelection({ history }: OpenSheet, selection: RangeSelection): SheetSelection | null {
    const line = $lineOf(selection.focus.getNode());
    if (!line) return null;
    return {
        scene: $sceneOf(line),
        block: $isTitle(line) ? null : $readBlock(line),
        isBold: selection.hasFormat("bold"),
        isItalic: selection.hasFormat("italic"),
        canUndo: history.undoStack.length > 0,
        canRedo: history.redoStack.length > 0,
    };
}
