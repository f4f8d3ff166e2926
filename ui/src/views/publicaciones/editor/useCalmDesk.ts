import { useDeferredValue } from "react";
import type { Desk } from "./desk";
import type { Draft } from "./draft";

// What is typed letter by letter.
const texts = ["units", "title", "brief", "stored"];

// A letter shows at once, and what stands around the text follows. Whatever else is changed there shows at once too. So
// does the end of a proposal: while its dialog is open, the text can't take the caret.
export function useCalmDesk(desk: Desk) {
    const later = useDeferredValue(desk);
    const isWriting =
        desk.ai.proposal === later.ai.proposal &&
        Object.entries(desk.draft).every(
            ([name, value]) => texts.includes(name) || value === later.draft[name as keyof Draft],
        );
    return isWriting ? later : desk;
}
