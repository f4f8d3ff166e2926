import {
    $getRoot,
    FORMAT_TEXT_COMMAND,
    HISTORY_MERGE_TAG,
    HISTORY_PUSH_TAG,
    REDO_COMMAND,
    SKIP_DOM_SELECTION_TAG,
    UNDO_COMMAND,
} from "lexical";
import { $range, $select } from "./editing";
import type { OpenSheet } from "./editor";
import {
    $changeScene,
    $createBlock,
    $createTitle,
    $idOf,
    $isTitle,
    $lastLine,
    $lines,
    $next,
    $previous,
    type Line,
    newScene,
} from "./nodes";
import { $createText } from "./passages";
import { $setStatement } from "./statements";
import { $take, TAKEN_TAG } from "./taking";
import type { SheetHandle } from "./types";

// What is changed in the same place within this time is one step.
const ONE_STEP = 1_000;

const $selectEnd = (line: Line) => $select(line, line.getTextContentSize());

function $setText(line: Line, text: string) {
    line.clear();
    line.append(...$createText([{ text, format: 0 }]));
}

// How the view around a sheet changes what is in it.
export function handleOf({ editor, history, $find, $writer }: OpenSheet): SheetHandle {
    const change = (work: () => void) => editor.update(work, { discrete: true, tag: HISTORY_PUSH_TAG });

    let last = { place: "", at: 0 };
    // Someone who writes beside the sheet stays there, and his words are one step.
    const changeAside = (place: string, work: () => void) => {
        const now = Date.now();
        const isSameStep = place === last.place && now - last.at < ONE_STEP;
        last = { place, at: now };
        const tag = isSameStep ? HISTORY_MERGE_TAG : HISTORY_PUSH_TAG;
        editor.update(work, { discrete: true, tag: [tag, SKIP_DOM_SELECTION_TAG] });
    };
    const $insertAfter = (id: string | null, lines: Line[]) => {
        let above = (id && $find(id)) || $lastLine();
        for (const line of lines) {
            if (above) above.insertAfter(line);
            else $getRoot().append(line);
            above = line;
        }
        if (above) $selectEnd(above);
    };

    return {
        take: (before, now) => {
            const isWriting = editor.getRootElement()?.contains(document.activeElement) ?? false;
            const tags = [TAKEN_TAG, HISTORY_MERGE_TAG, ...(isWriting ? [] : [SKIP_DOM_SELECTION_TAG])];
            editor.update(() => $take(before, now, $find), { discrete: true, tag: tags });
            // A step back would take the others' words back too.
            history.undoStack.length = history.redoStack.length = 0;
        },
        write: (script) => editor.read($writer)(script),
        changeBlock: (id, { text, ...state }) =>
            changeAside(`${id} ${Object.keys(state)}`, () => {
                const block = $find(id);
                if (!block || $isTitle(block)) return;
                if (text !== undefined) {
                    $setText(block, text);
                    $selectEnd(block);
                }
                $setStatement(block, state);
            }),
        changeScene: (id, { title, notes }) =>
            changeAside(id, () => {
                const line = $find(id);
                const scene = line ?? $getRoot();
                if ($idOf(scene) !== id) return;
                if (notes !== undefined) $changeScene(scene, { notes });
                if (line && title !== undefined) $setText(line, title);
            }),
        insertBlock: (after, { text = "", ...state }) => {
            const id = crypto.randomUUID();
            change(() => {
                const block = $createBlock();
                $setText(block, text);
                $setStatement(block, { ...state, id });
                $insertAfter(after, [block]);
            });
            return id;
        },
        insertFirst: ({ text, kind }) =>
            change(() => {
                const first = [...$lines()].find((line) => !$isTitle(line));
                const block = $createBlock();
                $setText(block, text);
                $setStatement(block, { kind, id: crypto.randomUUID() });
                if (!first) return $insertAfter(null, [block]);
                first.insertBefore(block);
                $selectEnd(block);
            }),
        insertScene: (after, title) =>
            change(() => {
                const line = $createTitle(newScene);
                $setText(line, title);
                $insertAfter(after, [line, $createBlock()]);
            }),
        removeBlock: (id) =>
            change(() => {
                const block = $find(id);
                if (!block || $isTitle(block)) return;
                const neighbour = $next(block) ?? $previous(block);
                block.remove();
                const isLast = [...$lines()].every($isTitle);
                if (isLast) $insertAfter(null, [$createBlock()]);
                else if (neighbour) $selectEnd(neighbour);
            }),
        format: (format) => editor.dispatchCommand(FORMAT_TEXT_COMMAND, format),
        undo: () => editor.dispatchCommand(UNDO_COMMAND, undefined),
        redo: () => editor.dispatchCommand(REDO_COMMAND, undefined),
        focus: () => editor.focus(),
        select: ({ id, start = 0, end = Infinity }) => {
            const line = editor.read(() => $find(id));
            if (!line) return;
            editor.update(
                () => {
                    const size = line.getTextContentSize();
                    $select(line, Math.min(start, size), Math.min(end, size));
                },
                { discrete: true },
            );
            editor.focus();
            editor.getElementByKey(line.getKey())?.scrollIntoView({ block: "center" });
        },
        place: () =>
            editor.read(() => {
                const range = $range();
                return range && { id: $idOf(range.first), start: range.start, end: range.end };
            }),
    };
}
