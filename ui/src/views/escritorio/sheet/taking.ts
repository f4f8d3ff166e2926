import { $getRoot } from "lexical";
import type { Script } from "../../../api/contracts";
import { textOf } from "../../../features/writing/pastedHtml";
import { isSame } from "../../../hooks/merge";
import { $range, $select } from "./editing";
import {
    $changeScene,
    $createBlock,
    $firstLine,
    $idOf,
    $isTitle,
    $lines,
    $previous,
    GroupNode,
    type Line,
} from "./nodes";
import { $createLine, $createText, type Passage } from "./passages";
import { $setParts } from "./statements";
import { idOfLine as idOf, linesOf } from "./stored";

type Text = Pick<Script, "scenes" | "editor_state">;

// Of an update that brings what is stored already.
export const TAKEN_TAG = "taken";

// Where a place in one text is in the other, which differs from it in one stretch.
function follow(place: number, from: string, to: string) {
    let start = 0;
    while (start < place && from[start] === to[start]) start++;
    if (start === place) return place;
    const isAfter = from.slice(place) === to.slice(to.length - (from.length - place));
    return isAfter ? to.length - (from.length - place) : Math.min(place, to.length);
}

// The caret stays between the same words.
function $renew(line: Line, passage: Passage) {
    const range = $range();
    const from = line.getTextContent();
    const to = textOf(passage);
    line.clear();
    line.append(...$createText(passage.runs));
    if ($isTitle(line)) $changeScene(line, passage.scene ?? {});
    else $setParts(line, passage.parts ?? []);
    if (range?.first.is(line) && range.last.is(line))
        $select(line, follow(range.start, from, to), follow(range.end, from, to));
}

// Changes the lines that others have changed, added or removed, and leaves all others alone.
export function $take(before: Text, now: Text, $find: (id: string) => Line | null) {
    const old = new Map(linesOf(before).map((passage) => [idOf(passage), passage]));
    const lines = linesOf(now);
    let above: Line | null = null;
    for (const passage of lines) {
        let line = $find(idOf(passage));
        if (line && $isTitle(line) === !!passage.isTitle) {
            if (!isSame(old.get(idOf(passage)), passage)) $renew(line, passage);
        } else {
            line?.remove();
            line = $createLine(passage);
        }
        const first = $firstLine();
        if (above && !($previous(line)?.is(above) && line.isAttached())) above.insertAfter(line);
        else if (!above && !first) $getRoot().append(line);
        else if (!above && !first?.is(line)) first?.insertBefore(line);
        above = line;
    }
    const wanted = new Set(lines.map(idOf));
    for (const line of [...$lines()]) if (!wanted.has($idOf(line))) line.remove();
    for (const node of $getRoot().getChildren())
        if (node instanceof GroupNode && node.isEmpty()) node.remove();
    if (!$firstLine()) $getRoot().append($createBlock());
    if (lines[0] && !lines[0].isTitle) {
        const { id, notes } = now.scenes[0];
        $changeScene($getRoot(), { id, notes });
    }
}
