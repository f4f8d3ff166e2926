import { isInWebview } from "../api/connection";

const AT_LEAST_BETWEEN_MS = 60_000;
// The view that was opened is drawn by then.
const AFTER_ARRIVAL_MS = 1000;

let last = 0;

// The engine of the program's window keeps the styles of all that a dialog has covered, anew for each dialog. It lets
// go of them when a style sheet goes, which takes it as long as drawing one picture or two.
export function freeStyles() {
    if (!isInWebview || performance.now() - last < AT_LEAST_BETWEEN_MS) return;
    last = performance.now();
    setTimeout(() => {
        document.adoptedStyleSheets = [new CSSStyleSheet()];
        document.adoptedStyleSheets = [];
    }, AFTER_ARRIVAL_MS);
}
