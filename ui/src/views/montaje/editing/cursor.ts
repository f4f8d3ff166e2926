import { create } from "zustand";
import type { EditDecisionList, TimeRange } from "../../../api/contracts";

// Where the user is in the open list. It changes up to sixty times a second: read it with subscribe() and getState(), and
// in React only what changes rarely (`useCursor((cursor) => cursor.selected)`).
export type Cursor = {
    // The play head, in nanoseconds. While the piece plays, the player moves it.
    at: number;
    // How fast it plays: 0 stands still, 2 is twice as fast, less than 0 goes backwards. The player follows it, and
    // sets it to 0 at the end.
    speed: number;
    // Where playing ends by itself, if that is before the end of the piece.
    until: number | null;
    // The id of an item.
    selected: string | null;
    // The ends of the marked stretch, as far as they are set.
    markedFrom: number | null;
    markedTo: number | null;
    // Shown in place of the open list and of the play head while something is dragged. The drag makes one step of it
    // when it ends.
    draft: EditDecisionList | null;
    shown: number | null;
};

const beginning: Cursor = {
    at: 0,
    speed: 0,
    until: null,
    selected: null,
    markedFrom: null,
    markedTo: null,
    draft: null,
    shown: null,
};

export const useCursor = create<Cursor>(() => beginning);

let opened = "";

// Another list begins at its start. One that is opened again goes on where it was.
export function openCursor(list: string) {
    if (opened !== list) useCursor.setState(beginning);
    opened = list;
    return () => useCursor.setState({ speed: 0, draft: null, shown: null });
}

type Timed = Pick<EditDecisionList, "duration_ns" | "fps">;

// The nearest whole frame of the piece.
export function onFrame({ duration_ns: duration, fps }: Timed, at: number) {
    const frame = 1e9 / fps;
    const last = Math.floor(duration / frame);
    return Math.round(Math.min(Math.max(Math.round(at / frame), 0), last) * frame);
}

// Moves the play head. A piece that plays goes on from there.
export function seek(list: Timed, at: number) {
    useCursor.setState({ at: onFrame(list, at), until: null });
}

export function play({ start_ns: at, end_ns: until }: TimeRange) {
    useCursor.setState({ at, until, speed: 1 });
}

export function select(selected: string | null) {
    useCursor.setState({ selected });
}

// Null unless both ends are set.
export function markedStretch({ markedFrom: start, markedTo: end }: Cursor): TimeRange | null {
    return start !== null && end !== null && start < end ? { start_ns: start, end_ns: end } : null;
}
