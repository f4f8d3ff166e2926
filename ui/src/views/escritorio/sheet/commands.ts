import {
    $addUpdateTag,
    $getSelection,
    $isRangeSelection,
    CLICK_COMMAND,
    COMMAND_PRIORITY_LOW,
    CONTROLLED_TEXT_INSERTION_COMMAND,
    COPY_COMMAND,
    type CommandListener,
    CUT_COMMAND,
    CUT_TAG,
    DELETE_CHARACTER_COMMAND,
    DELETE_LINE_COMMAND,
    DELETE_WORD_COMMAND,
    DRAGSTART_COMMAND,
    FORMAT_TEXT_COMMAND,
    INSERT_LINE_BREAK_COMMAND,
    INSERT_PARAGRAPH_COMMAND,
    KEY_ESCAPE_COMMAND,
    type LexicalCommand,
    type LexicalEditor,
    PASTE_COMMAND,
    PASTE_TAG,
    REMOVE_TEXT_COMMAND,
} from "lexical";
import { readClipboard, readText, writeClipboard } from "./clipboard";
import { $breakLine, $copy, $cut, $deleteBorder, $range, $removeSelectedLines, $select } from "./editing";
import { $isTitle } from "./nodes";
import type { Passage } from "./passages";

// What is selected somewhere, for a click with the middle button. The program's window shows it only with the input that
// follows, and puts nothing but plain text in.
function pasteSelected(paper: HTMLElement | null) {
    if (!paper) return;
    const { contentEditable } = paper;
    paper.contentEditable = "plaintext-only";
    setTimeout(() => {
        paper.contentEditable = contentEditable;
    });
}

function $delete(isBackward: boolean) {
    const selection = $getSelection();
    if (!$isRangeSelection(selection)) return false;
    return selection.isCollapsed() ? $deleteBorder(isBackward) : $removeSelectedLines();
}

// What the sheet does in place of the editor, which would join and split lines without a thought for what belongs to
// them. Each says whether it has done all there was to do.
export function registerCommands(editor: LexicalEditor, $paste: (passages: Passage[]) => void) {
    const on = <Payload>(command: LexicalCommand<Payload>, work: CommandListener<Payload>) =>
        editor.registerCommand(command, work, COMMAND_PRIORITY_LOW);

    for (const command of [DELETE_CHARACTER_COMMAND, DELETE_WORD_COMMAND, DELETE_LINE_COMMAND])
        on(command, $delete);
    on(REMOVE_TEXT_COMMAND, () => $removeSelectedLines());
    on(CONTROLLED_TEXT_INSERTION_COMMAND, (input) => {
        const data = typeof input === "string" ? null : input.dataTransfer;
        if (data) $paste(readClipboard(data));
        else $removeSelectedLines();
        return !!data;
    });
    on(INSERT_PARAGRAPH_COMMAND, () => {
        $breakLine();
        return true;
    });
    on(INSERT_LINE_BREAK_COMMAND, () => {
        $removeSelectedLines();
        const isTitle = $isTitle($range()?.first);
        if (isTitle) $breakLine();
        return isTitle;
    });
    on(FORMAT_TEXT_COMMAND, (format) => format !== "bold" && format !== "italic");

    on(COPY_COMMAND, (event) => {
        const passages = $copy();
        if (!(event instanceof ClipboardEvent) || !event.clipboardData || !passages.length) return false;
        event.preventDefault();
        writeClipboard(event.clipboardData, passages);
        return true;
    });
    on(CUT_COMMAND, (event) => {
        if (!editor.dispatchCommand(COPY_COMMAND, event)) return true;
        $addUpdateTag(CUT_TAG);
        $cut();
        return true;
    });
    on(PASTE_COMMAND, (event) => {
        const data =
            event instanceof ClipboardEvent ? event.clipboardData : (event as InputEvent).dataTransfer;
        if (!data) return false;
        if (!data.types.length && !data.getData("text/plain")) {
            pasteSelected(editor.getRootElement());
            return true;
        }
        event.preventDefault();
        $addUpdateTag(PASTE_TAG);
        $paste(event instanceof ClipboardEvent ? readClipboard(data) : readText(data.getData("text/plain")));
        return true;
    });
    on(DRAGSTART_COMMAND, (event) => {
        event.preventDefault();
        return true;
    });

    // Three clicks select a line, and the browser the start of the next one too: it would get what is typed.
    on(CLICK_COMMAND, ({ detail }) => {
        const range = detail === 3 ? $range() : null;
        if (range && !range.first.is(range.last) && range.end === 0)
            $select(range.first, range.start, range.first.getTextContentSize());
        return false;
    });
    // The editor would give up the keyboard.
    on(KEY_ESCAPE_COMMAND, () => true);
}
