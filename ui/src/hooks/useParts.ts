import { useEffect, useRef } from "react";
import { forgetUnread } from "../kit/unread";

// For what has parts with forms of their own, each within a FieldsOf by its id: what could not be read there goes with
// its part, however that is deleted.
export function useParts<Whole>(whole: Whole, idsOf: (whole: Whole) => string[]) {
    const last = useRef(whole);
    useEffect(() => {
        const before = last.current;
        last.current = whole;
        if (before === whole) return;
        const left = new Set(idsOf(whole));
        for (const id of idsOf(before)) if (!left.has(id)) forgetUnread(id);
    });
}
