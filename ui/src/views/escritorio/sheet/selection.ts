import {
    $getRoot,
    $getSelection,
    $setSelection,
    type LexicalEditor,
    type RangeSelection,
    SKIP_SCROLL_INTO_VIEW_TAG,
} from "lexical";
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

// When the focus comes back from a dialog, the program's window puts the caret at the beginning. It belongs where the
// sheet has it.
export function restoreCaret(editor: LexicalEditor) {
    const kept = editor.getEditorState().read($getSelection);
    if (kept)
        editor.update(() => $setSelection(kept.clone()), { discrete: true, tag: SKIP_SCROLL_INTO_VIEW_TAG });
}
