import { isInWebview } from "../api/connection";

const AT_LEAST_BETWEEN_MS = 60_000;

let last = 0;

// The engine of the program's window keeps the styles of all that a dialog has covered, anew for each dialog. It lets
// go of them when a style sheet goes, and then finds those of the whole page anew. With a long script in it that takes
// up to a second, in which no letter appears. A view that was just opened has none yet.
export function freeStyles() {
    if (!isInWebview || performance.now() - last < AT_LEAST_BETWEEN_MS) return;
    last = performance.now();
    document.adoptedStyleSheets = [new CSSStyleSheet()];
    document.adoptedStyleSheets = [];
}
