import {
    $addUpdateTag,
    $getRoot,
    $getSelection,
    $isElementNode,
    $isRangeSelection,
    $isTextNode,
    HISTORY_PUSH_TAG,
    type LexicalNode,
    type PointType,
    type TextNode,
} from "lexical";
import {
    $changeScene,
    $createBlock,
    $createTitle,
    $isLine,
    $isTitle,
    $lineOf,
    $next,
    $previous,
    $sceneState,
    $titleOf,
    type Line,
} from "./nodes";
import { $createLine, $createText, $readRuns, type Passage } from "./passages";
import { $isRest, $partsOf, $setParts, move, type Part } from "./statements";

// How lines are split, joined, cut and put in, so that what belongs to a statement stays with its text. Each is a step
// for undo, which the editor wouldn't always see by itself.

type Range = { first: Line; start: number; last: Line; end: number };

const isEmpty = (line: Line) => line.getTextContentSize() === 0;

// A point between lines counts to the one that follows, or else to the last.
function $placeOf(point: PointType) {
    let node: LexicalNode | null = point.getNode();
    let index = point.offset;
    if (!$lineOf(node)) {
        while ($isElementNode(node) && !$isLine(node)) {
            const child: LexicalNode | null = node.getChildAtIndex(index);
            index = child ? 0 : Infinity;
            node = child ?? node.getLastChild();
        }
        return $isLine(node) ? { line: node, offset: index && node.getTextContentSize() } : null;
    }
    const before = $isElementNode(node) ? node.getChildren().slice(0, index) : node.getPreviousSiblings();
    const within = $isElementNode(node) ? 0 : index;
    const offset = before.reduce((sum, child) => sum + child.getTextContentSize(), within);
    return { line: $lineOf(node) as Line, offset };
}

// What is selected, in reading order.
export function $range(): Range | null {
    const selection = $getSelection();
    if (!$isRangeSelection(selection)) return null;
    const places = [$placeOf(selection.anchor), $placeOf(selection.focus)];
    const [from, to] = selection.isBackward() ? places.reverse() : places;
    return from && to && { first: from.line, start: from.offset, last: to.line, end: to.offset };
}

function $setPoint(point: PointType, line: Line, place: number) {
    let offset = place;
    let index = 0;
    for (const child of line.getChildren()) {
        const size = child.getTextContentSize();
        if ($isTextNode(child) && offset <= size) return point.set(child.getKey(), offset, "text");
        if (offset <= 0) break;
        offset -= size;
        index++;
    }
    point.set(line.getKey(), index, "element");
}

export function $select(line: Line, start: number, end = start, last = line) {
    const selection = line.select();
    $setPoint(selection.anchor, line, start);
    $setPoint(selection.focus, last, end);
}

// Sees to it that a child of the line begins there, and gives its index.
function $cutText(line: Line, place: number) {
    let offset = place;
    let index = 0;
    for (const child of line.getChildren()) {
        if (offset <= 0) break;
        const size = child.getTextContentSize();
        index++;
        if (offset < size) (child as TextNode).splitText(offset);
        offset -= size;
    }
    return index;
}

// A title's blocks go to the scene above, with its notes.
function $leaveScene(title: Line) {
    const above = $previous(title);
    const { notes } = $sceneState(title);
    if (!above || !notes) return;
    const scene = $titleOf(above) ?? $getRoot();
    $changeScene(scene, { notes: [$sceneState(scene).notes, notes].filter(Boolean).join("\n\n") });
}

function $removeLine(line: Line) {
    if ($isTitle(line)) $leaveScene(line);
    line.remove();
}

// Takes away the border between two neighbours, and leaves the caret where it was. An empty line goes as a whole. A
// title and a statement never become one.
function $join(first: Line, last: Line) {
    if (isEmpty(last)) {
        $removeLine(last);
        return $select(first, first.getTextContentSize());
    }
    if (isEmpty(first)) {
        $removeLine(first);
        return $select(last, 0);
    }
    const place = first.getTextContentSize();
    if ($isTitle(first) && $isTitle(last)) {
        first.append(...last.getChildren());
        $removeLine(last);
    } else if (!$isTitle(first) && !$isTitle(last)) {
        const parts = [
            ...($isRest(first) ? [] : $partsOf(first)),
            ...($isRest(last) ? [] : move($partsOf(last), place)),
        ];
        first.append(...last.getChildren());
        last.remove();
        $setParts(first, parts);
    }
    $select(first, place);
}

// A title that is joined to the text above becomes a statement first.
function $demote(title: Line) {
    $leaveScene(title);
    const block = $createBlock();
    title.insertBefore(block);
    block.append(...title.getChildren());
    title.remove();
    $select(block, 0);
}

// Puts what follows the place into a line of its own, with the statements that begin there.
function $split(line: Line, place: number): Line {
    const isWithin = place < line.getTextContentSize();
    const next = $isTitle(line) && isWithin ? $createTitle() : $createBlock();
    const parts = $isTitle(line) || !isWithin ? [] : $partsOf(line);
    line.insertAfter(next);
    const index = $cutText(line, place);
    next.append(...line.getChildren().slice(index));
    const isMoved = ({ start }: Part) => start >= place;
    if ($isTitle(line) || $isTitle(next) || !parts.some(isMoved)) return next;
    $setParts(next, move(parts.filter(isMoved), -place));
    $setParts(
        line,
        parts.filter((part) => !isMoved(part)),
    );
    return next;
}

// The text between two places, with the statements that are there for the most part.
function $read(line: Line, start: number, end: number): Passage {
    const size = line.getTextContentSize();
    const passage = { runs: $readRuns(line, start, end), isStart: start === 0, isEnd: end === size };
    if ($isTitle(line)) return { ...passage, isTitle: true, scene: $sceneState(line) };
    const parts = $partsOf(line)
        .filter((part) => isTaken(part, start, end, size))
        .map((part) => ({ ...part, start: Math.max(part.start, start), end: Math.min(part.end, end) }));
    return { ...passage, ...(parts.length && { parts: move(parts, -start) }) };
}

function isTaken(part: Part, start: number, end: number, size: number) {
    const taken = Math.min(part.end, end) - Math.max(part.start, start);
    return end - start === size || taken * 2 > part.end - part.start;
}

function $removeText(line: Line, start: number, end: number) {
    const from = $cutText(line, start);
    line.splice(from, $cutText(line, end) - from, []);
}

// Removes the text between two places, and with it what $read gives.
function $take(line: Line, start: number, end: number) {
    const size = line.getTextContentSize();
    const parts = $isTitle(line) ? [] : $partsOf(line);
    const rest = parts.filter((part) => !isTaken(part, start, end, size));
    const after = (place: number) => Math.max(Math.min(place, start), place - (end - start));
    $removeText(line, start, end);
    if (!$isTitle(line) && rest.length < parts.length)
        $setParts(
            line,
            rest.map((part) => ({ ...part, start: after(part.start), end: after(part.end) })),
        );
}

// Removes what is selected in more than one line. Within a line, the editor does it as well.
export function $removeSelectedLines($remove = $removeText) {
    const range = $range();
    if (!range || range.first.is(range.last)) return false;
    $addUpdateTag(HISTORY_PUSH_TAG);
    const { first, start, last, end } = range;
    for (let line = $next(first); line && !line.is(last); line = $next(first)) line.remove();
    $remove(first, start, first.getTextContentSize());
    $remove(last, 0, end);
    // Of whole lines nothing stays, not even what they were.
    if (isEmpty(first) && isEmpty(last)) {
        const block = $createBlock();
        last.insertAfter(block);
        first.remove();
        last.remove();
        $select(block, 0);
    } else $join(first, last);
    return true;
}

// Where the caret is, once nothing is selected.
function $clearRange() {
    $removeSelectedLines();
    const range = $range();
    if (range && range.end > range.start) $removeText(range.first, range.start, range.end);
    return range;
}

// Whether it was a border between lines that had to go.
export function $deleteBorder(isBackward: boolean) {
    const range = $range();
    if (!range) return false;
    const { first: line, start } = range;
    if (start !== (isBackward ? 0 : line.getTextContentSize())) return false;
    $addUpdateTag(HISTORY_PUSH_TAG);
    const [first, last] = isBackward ? [$previous(line), line] : [line, $next(line)];
    if (!first) {
        const next = $next(line);
        if (next && isEmpty(line)) $join(line, next);
    } else if (last) {
        if ($isTitle(last) && !$isTitle(first) && !isEmpty(first) && !isEmpty(last)) $demote(last);
        else $join(first, last);
    }
    return true;
}

export function $breakLine() {
    const range = $clearRange();
    if (!range) return;
    $addUpdateTag(HISTORY_PUSH_TAG);
    const { first: line, start } = range;
    if ($isTitle(line) && start === 0 && !isEmpty(line)) line.insertBefore($createBlock());
    else $select($split(line, start), 0);
}

// What is selected.
export function $copy(): Passage[] {
    const range = $range();
    if (!range) return [];
    const { first, start, last, end } = range;
    if (first.is(last)) {
        const { runs, parts } = $read(first, start, end);
        return start === end ? [] : [{ runs, parts }];
    }
    const passages = [$read(first, start, first.getTextContentSize())];
    for (let line = $next(first); line && !line.is(last); line = $next(line))
        passages.push($read(line, 0, line.getTextContentSize()));
    return [...passages, $read(last, 0, end)];
}

// Removes what $copy has given.
export function $cut() {
    const range = $range();
    if (!range || $removeSelectedLines($take)) return;
    $addUpdateTag(HISTORY_PUSH_TAG);
    $take(range.first, range.start, range.end);
    $select(range.first, range.start);
}

function $insertText(line: Line, place: number, { runs, parts }: Passage) {
    const nodes = $createText(
        $isTitle(line) ? runs.map((run) => ({ ...run, text: run.text.replaceAll("\n", " ") })) : runs,
    );
    const size = nodes.reduce((sum, node) => sum + node.getTextContentSize(), 0);
    // What an empty line was for gives way to what the text brings along.
    const own = $isTitle(line) || isEmpty(line) ? [] : $partsOf(line);
    line.splice($cutText(line, place), 0, nodes);
    if (!$isTitle(line) && parts) {
        const after = (at: number) => (at >= place ? at + size : at);
        const around = own.map((part) => ({ ...part, start: after(part.start), end: after(part.end) }));
        $setParts(line, [...around, ...move(parts, place)]);
    }
    $select(line, place + size);
}

function $insertLines(line: Line, start: number, passages: Passage[]) {
    if ($isTitle(line) && start === 0 && !isEmpty(line)) {
        const above = $createBlock();
        line.insertBefore(above);
        return $insertLines(above, 0, passages);
    }
    const next = start < line.getTextContentSize() ? $split(line, start) : null;
    const lines = passages.map($createLine);
    for (const added of lines.toReversed()) line.insertAfter(added);
    if (isEmpty(line) && !$isTitle(line)) line.remove();
    else if (passages[0].isStart === false) $join(line, lines[0]);
    const last = lines[lines.length - 1];
    $select(last, last.getTextContentSize());
    if (next && passages.at(-1)?.isEnd === false) $join(last, next);
    else if (isEmpty(last)) $removeLine(last);
}

// A title can only take in what nothing else belongs to.
function isText({ isTitle, parts = [] }: Passage, line: Line) {
    const links = parts.flatMap(({ state }) =>
        [state.source_ids, state.claim_ids, state.pronunciation].flat(),
    );
    return !isTitle && (!parts.length || ($isTitle(line) && !links.length));
}

// Puts the passages where the caret is, in place of what is selected. One goes into the line, several stay lines of
// their own: two doses must never run together.
export function $insert(passages: Passage[]) {
    const range = $clearRange();
    if (!range || !passages.length) return;
    $addUpdateTag(HISTORY_PUSH_TAG);
    const { first: line, start } = range;
    const [passage, ...others] = passages;
    if (isEmpty(line) && isText(passage, line)) {
        $insertText(line, 0, passage);
        if (others.length) $insertLines(line, line.getTextContentSize(), others);
    } else if (others.length || passage.isTitle || ($isTitle(line) && !isText(passage, line)))
        $insertLines(line, start, passages);
    else $insertText(line, start, passage);
}
