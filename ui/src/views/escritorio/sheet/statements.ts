import { $getState, $setState, createState, type ParagraphNode } from "lexical";
import { $blockState, $changeBlock, type BlockState, newBlock } from "./nodes";

// Sources are linked to a text, and a block holds more than that once somebody has written before it, or has joined
// it with another. So a block remembers which part of its text each state came with, and gives it back when the text
// is split again.
export type Part = { start: number; end: number; state: BlockState };

type Memory = { text: string; parts: Part[] };

const memoryState = createState("memory", { parse: (value) => (value ?? null) as Memory | null });

// How many signs two texts have in common, read with `at`.
function common(most: number, isSame: (index: number) => boolean) {
    let length = 0;
    while (length < most && isSame(length)) length++;
    return length;
}

// Where the parts are after their text has been edited: found by what it still has in common at both ends, or else by
// their own text.
function follow({ text, parts }: Memory, now: string): Part[] {
    const shorter = Math.min(text.length, now.length);
    const after = now.startsWith(text)
        ? 0
        : common(shorter, (index) => text.at(-1 - index) === now.at(-1 - index));
    const before = common(shorter - after, (index) => text[index] === now[index]);
    const shift = now.length - text.length;
    const rest = text.length - after;
    return parts.map(({ start, end, state }) => {
        const first = start < before ? start : Math.max(start, rest) + shift;
        const last = end > rest ? end + shift : Math.min(end, before);
        if (last - first === end - start) return { start: first, end: last, state };
        const found = start < end ? now.indexOf(text.slice(start, end)) : -1;
        if (found >= 0) return { start: found, end: found + end - start, state };
        return first < last ? { start: first, end: last, state } : { start: before, end: before, state };
    });
}

// What several statements are as one: the first, with the sources of all and the pause that followed them.
function join(states: BlockState[]): BlockState {
    const hints = states.flatMap(({ pronunciation }) => pronunciation);
    return {
        ...(states.find(({ id }) => id) ?? states[0] ?? newBlock),
        source_ids: [...new Set(states.flatMap(({ source_ids }) => source_ids))],
        pronunciation: hints.filter(
            ({ term }, index) => hints.findIndex((hint) => hint.term === term) === index,
        ),
        pause_ms: states.findLast(({ pause_ms }) => pause_ms !== null)?.pause_ms ?? null,
    };
}

export function $partsOf(block: ParagraphNode): Part[] {
    const text = block.getTextContent();
    const memory = $getState(block, memoryState);
    const state = $blockState(block);
    if (!memory?.parts.length) return [{ start: 0, end: text.length, state }];
    const parts = follow(memory, text);
    const { id, claim_ids } = state;
    const owner = parts.find((part) => part.state.id);
    return parts.map((part) => {
        if (parts.length === 1) return { ...part, state };
        return part === owner ? { ...part, state: { ...part.state, id, claim_ids } } : part;
    });
}

// What is left where a statement was taken away: whatever comes to it is more than that.
export function $isRest(block: ParagraphNode) {
    return $getState(block, memoryState)?.parts.length === 0;
}

export function $setParts(block: ParagraphNode, parts: Part[]) {
    const ordered = parts.toSorted((one, other) => one.start - other.start);
    $changeBlock(block, join(ordered.map(({ state }) => state)));
    $setState(block, memoryState, { text: block.getTextContent(), parts: ordered });
}

// What is changed now belongs to all that the block says.
export function $setStatement(block: ParagraphNode, change: Partial<BlockState>) {
    const state = { ...$blockState(block), ...change };
    $setParts(block, [{ start: 0, end: block.getTextContentSize(), state }]);
}

export const move = (parts: Part[], by: number): Part[] =>
    parts.map(({ start, end, state }) => ({ start: start + by, end: end + by, state }));
