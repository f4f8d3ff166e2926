import { create } from "zustand";
import type { EditDecisionList, TimeRange } from "../../../api/contracts";

// What the user points at in the open list. The play head is the player's own.
export type Cursor = {
    // The id of an item.
    selected: string | null;
    // The ends of the marked stretch, as far as they are set.
    markedFrom: number | null;
    markedTo: number | null;
    // While something is dragged, the picture and the timeline show this list, and the picture this moment. The drag
    // makes one step of it when it ends.
    draft: EditDecisionList | null;
    shown: number | null;
    // Framing, shape and gain change the whole track, unless the user means one stretch only.
    onlyThis: boolean;
    // The masks are gone through. Whoever selects something else has ended it.
    isReviewing: boolean;
};

const beginning: Cursor = {
    selected: null,
    markedFrom: null,
    markedTo: null,
    draft: null,
    shown: null,
    onlyThis: false,
    isReviewing: false,
};

// Read it in React where it changes rarely (`useCursor((cursor) => cursor.selected)`), and with subscribe() and getState()
// what changes with every move of the pointer.
export const useCursor = create<Cursor>(() => beginning);

let opened = "";

// One that is opened again goes on where it was.
export function openCursor(list: string) {
    if (opened !== list) useCursor.setState(beginning);
    opened = list;
    return () => useCursor.setState({ draft: null, shown: null });
}

type Left = { at: number; sight: { from: number; perPixel: number } | null };

const left = new Map<string, Left>();

// Where the play head of a list was when its editor was left, and what of the timeline was in sight.
export function whereLeft(list: string): Left {
    const known = left.get(list) ?? { at: 0, sight: null };
    left.set(list, known);
    return known;
}

export function select(selected: string | null) {
    useCursor.setState({ selected, isReviewing: false });
}

// Null unless both ends are set.
export function markedStretch({ markedFrom: start, markedTo: end }: Cursor): TimeRange | null {
    return start !== null && end !== null && start < end ? { start_ns: start, end_ns: end } : null;
}
