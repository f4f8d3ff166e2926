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
    $blockState,
    $changeBlock,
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
    type BlockState,
    type Line,
    newBlock,
} from "./nodes";
import { $createLine, $createText, $readLine, type Passage } from "./passages";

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

function $removeText(line: Line, start: number, end: number) {
    const from = $cutText(line, start);
    line.splice(from, $cutText(line, end) - from, []);
}

// The blocks below go to the scene above, with the notes.
function $leaveScene(title: Line) {
    const above = $previous(title);
    const { notes } = $sceneState(title);
    if (!above || !notes) return;
    const scene = $titleOf(above) ?? $getRoot();
    $changeScene(scene, { notes: [$sceneState(scene).notes, notes].filter(Boolean).join("\n\n") });
}

function $remove(line: Line) {
    if ($isTitle(line)) $leaveScene(line);
    line.remove();
}

const union = <Item>(one: Item[], other: Item[], isSame: (one: Item, other: Item) => boolean = Object.is) => [
    ...one,
    ...other.filter((item) => !one.some((known) => isSame(known, item))),
];

// What two statements have in common once they are one. The pause is the one that followed them.
function $shareState(block: Line, theirs: BlockState) {
    if ($isTitle(block)) return;
    const mine = $blockState(block);
    $changeBlock(block, {
        source_ids: union(mine.source_ids, theirs.source_ids),
        pronunciation: union(mine.pronunciation, theirs.pronunciation, (one, two) => one.term === two.term),
        pause_ms: theirs.pause_ms ?? mine.pause_ms,
    });
}

// Takes away the border between two neighbours, and leaves the caret where it was. An empty line goes as a whole. A
// title and a statement never become one.
function $join(first: Line, last: Line) {
    if (isEmpty(last)) {
        $remove(last);
        return $select(first, first.getTextContentSize());
    }
    if (isEmpty(first)) {
        $remove(first);
        return $select(last, 0);
    }
    const place = first.getTextContentSize();
    if ($isTitle(first) === $isTitle(last)) {
        if (!$isTitle(last)) $shareState(first, $blockState(last));
        first.append(...last.getChildren());
        $remove(last);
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

// Removes what is selected in more than one line. Within a line, the editor does it as well.
export function $removeSelectedLines() {
    const range = $range();
    if (!range || range.first.is(range.last)) return false;
    $addUpdateTag(HISTORY_PUSH_TAG);
    const { first, start, last, end } = range;
    const size = last.getTextContentSize();
    for (let line = $next(first); line && !line.is(last); line = $next(first)) line.remove();
    $removeText(first, start, first.getTextContentSize());
    $removeText(last, 0, end);
    // Of whole lines nothing stays, not even what they were.
    if (isEmpty(first) && isEmpty(last) && end === size) {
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
    const neighbour = isBackward ? $previous(line) : $next(line);
    const [first, last] = isBackward ? [neighbour, line] : [line, neighbour];
    if (!first) {
        const next = $next(line);
        if (next && isEmpty(line)) $join(line, next);
    } else if (last) {
        if ($isTitle(last) && !$isTitle(first) && !isEmpty(first) && !isEmpty(last)) $demote(last);
        else $join(first, last);
    }
    return true;
}

// Puts what follows the place into a line of its own.
function $splitLine(line: Line, place: number) {
    const next = $isTitle(line) && place < line.getTextContentSize() ? $createTitle() : $createBlock();
    line.insertAfter(next);
    const index = $cutText(line, place);
    next.append(...line.getChildren().slice(index));
    return next;
}

// At the start of a line, the new one stands above it: what is written keeps what it is.
export function $breakLine() {
    const range = $clearRange();
    if (!range) return;
    $addUpdateTag(HISTORY_PUSH_TAG);
    const { first: line, start } = range;
    if (start === 0 && !isEmpty(line)) {
        line.insertBefore($createBlock());
        $select(line, 0);
    } else $select($splitLine(line, start), 0);
}

// What is selected. Of a single line, only a whole statement takes along what belongs to it.
export function $copy(): Passage[] {
    const range = $range();
    if (!range) return [];
    const { first, start, last, end } = range;
    if (first.is(last)) {
        const passage = $readLine(first, start, end);
        const isStatement = !$isTitle(first) && start === 0 && end === first.getTextContentSize();
        return start === end ? [] : [isStatement ? passage : { runs: passage.runs }];
    }
    const passages = [$readLine(first, start)];
    for (let line = $next(first); line && !line.is(last); line = $next(line)) passages.push($readLine(line));
    if (end > 0) passages.push($readLine(last, 0, end));
    return start > 0 && start === first.getTextContentSize() ? passages.slice(1) : passages;
}

// Removes what $copy has given.
export function $cut() {
    const range = $range();
    if (!range || $removeSelectedLines()) return;
    const { first: line, start, end } = range;
    const isStatement = !$isTitle(line) && start === 0 && end === line.getTextContentSize();
    $removeText(line, start, end);
    if (isStatement) $changeBlock(line, newBlock);
    $select(line, start);
}

function hasLinks({ block }: Passage) {
    return block && [block.source_ids, block.claim_ids, block.pronunciation].some((links) => links.length);
}

// Whether the passage becomes part of the line's own text.
function $fits(line: Line, passage: Passage) {
    if ($isTitle(line)) return !passage.isTitle && !hasLinks(passage);
    return isEmpty(line) ? !passage.isTitle && !passage.block : true;
}

function $insertText(line: Line, place: number, { runs, block }: Passage) {
    const nodes = $createText(
        $isTitle(line) ? runs.map((run) => ({ ...run, text: run.text.replaceAll("\n", " ") })) : runs,
    );
    line.splice($cutText(line, place), 0, nodes);
    if (block) $shareState(line, { ...block, pause_ms: null });
    $select(line, place + nodes.reduce((sum, node) => sum + node.getTextContentSize(), 0));
}

function $insertLines(above: Line, passages: Passage[]) {
    let last = above;
    for (const passage of passages) {
        const line = $createLine(passage);
        last.insertAfter(line);
        last = line;
    }
    if (passages.length) $select(last, last.getTextContentSize());
}

// Puts the passages where the caret is, in place of what is selected. One goes into the line, several stay lines of
// their own: two doses must never run together.
export function $insert(passages: Passage[]) {
    const range = $clearRange();
    if (!range || !passages.length) return;
    const { first: line, start } = range;
    const [passage, ...others] = passages;
    if ($fits(line, passage) && (isEmpty(line) || !others.length)) {
        $insertText(line, start, passage);
        $insertLines(line, others);
    } else if (start > 0 || $isTitle(line)) {
        if (start < line.getTextContentSize()) $splitLine(line, start);
        $insertLines(line, passages);
    } else {
        const above = line.insertBefore($createBlock()) as Line;
        $insertLines(above, passages);
        above.remove();
        if (isEmpty(line)) line.remove();
    }
}
