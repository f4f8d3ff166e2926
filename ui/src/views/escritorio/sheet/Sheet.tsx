import "@fontsource/ibm-plex-mono/400-italic.css";
import "@fontsource/ibm-plex-mono/600.css";
import { $getSelection, $isRangeSelection } from "lexical";
import { type MouseEvent, useEffect, useImperativeHandle, useRef, useState } from "react";
import { isSame } from "../../../hooks/merge";
import { markAt, showLines } from "./display";
import { openEditor } from "./editor";
import { handleOf } from "./handle";
import { $lineOf } from "./nodes";
import { $readSelection, restoreCaret } from "./selection";
import { TAKEN_TAG } from "./taking";
import type { SheetProps, SheetSelection } from "./types";
import "./sheet.css";

const noComments = {};

// Where a script is written: a paper of scenes and blocks.
export function Sheet({
    script,
    isReadOnly = false,
    comments = noComments,
    onOpenMark,
    ref,
    ...listeners
}: SheetProps) {
    const [sheet] = useState(() => openEditor(script));
    const [lines] = useState(() => showLines(sheet));
    const element = useRef<HTMLDivElement>(null);
    const tell = useRef(listeners);
    useEffect(() => {
        tell.current = listeners;
    });
    useImperativeHandle(ref, () => handleOf(sheet), [sheet]);

    useEffect(() => {
        const { editor } = sheet;
        let told: SheetSelection | null = null;
        editor.setRootElement(element.current);
        const stop = editor.registerUpdateListener(({ editorState, dirtyElements, dirtyLeaves, tags }) => {
            const isChanged = dirtyElements.size > 0 || dirtyLeaves.size > 0;
            if (isChanged && !tags.has(TAKEN_TAG)) tell.current.onChange(editorState.read(sheet.$writer));
            editorState.read(() => {
                const selection = $getSelection();
                if (!$isRangeSelection(selection)) return;
                lines.setSelected($lineOf(selection.focus.getNode())?.getKey());
                if (isChanged && element.current === document.activeElement) lines.keepInSight();
                const next = $readSelection(sheet, selection);
                if (!next || isSame(next, told)) return;
                told = next;
                tell.current.onSelect(next);
            });
        });
        return () => {
            stop();
            editor.setRootElement(null);
        };
    }, [sheet, lines]);
    // Once the browser has put the caret elsewhere; a click puts it where the user wants it. When a dialog closes, React
    // doesn't hear that the focus comes back.
    useEffect(() => {
        const paper = element.current;
        const restore = () => paper?.matches(":active") || queueMicrotask(() => restoreCaret(sheet.editor));
        paper?.addEventListener("focus", restore);
        return () => paper?.removeEventListener("focus", restore);
    }, [sheet]);
    useEffect(() => sheet.editor.setEditable(!isReadOnly), [sheet, isReadOnly]);
    useEffect(() => lines.setComments(comments), [lines, comments]);

    function openMark(event: MouseEvent) {
        const place = markAt(event.nativeEvent);
        if (place) onOpenMark?.(place.mark, place.id);
    }

    return (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the tabs that the marks open can be reached with the keyboard
        <div
            ref={element}
            className="sheet"
            contentEditable={!isReadOnly}
            suppressContentEditableWarning
            role="textbox"
            aria-multiline="true"
            aria-label="Texto del guion"
            aria-readonly={isReadOnly}
            tabIndex={0}
            spellCheck
            lang="es"
            data-testid="guion-editor"
            onClick={openMark}
        />
    );
}
