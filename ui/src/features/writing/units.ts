import type { PublicationUnit } from "../../api/contracts";

const BLANK = /\p{White_Space}/u;

// As the backend does it: JavaScript's own trim takes other characters for white space.
export function trimmed(text: string, { start = true, end = true } = {}) {
    let from = 0;
    let to = text.length;
    while (start && from < to && BLANK.test(text[from])) from++;
    while (end && to > from && BLANK.test(text[to - 1])) to--;
    return text.slice(from, to);
}

// Marks that nobody sees are no text.
const SEEN = /[^\p{White_Space}\p{Cf}\p{Variation_Selector}]/u;

export const isEmpty = ({ text, heading }: PublicationUnit) => !SEEN.test(text) && !SEEN.test(heading ?? "");

export function joinSources(...lists: string[][]) {
    return [...new Set(lists.flat())];
}
