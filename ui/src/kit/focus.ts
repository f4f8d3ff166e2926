import { renew } from "./freshNames";
import { isReachedByKeys, markLent } from "./presses";

// As a ref, gives the focus to what appears because the user asked for it.
export function takeFocus(element: HTMLElement | null) {
    element?.focus();
}

// As a ref, for the field that is all there is to a tab: whoever clicks on that can write. Whoever walks through the
// tabs by keyboard stays among them.
export function awaitWriter(element: HTMLElement | null) {
    const focused = document.activeElement;
    if (!focused || !isReachedByKeys(focused)) element?.focus();
}

// What has the focus only until something better appears, which may take a while on a busy computer.
let makeshift: Element | null = null;

export function lendFocus(element: HTMLElement | undefined) {
    element?.focus();
    makeshift = element ?? null;
    if (element) markLent(element);
}

// Whoever leaves a field for the next one has the focus nowhere for a moment. What was typed counts just then, and what
// it changes is drawn.
let isOnItsWay = false;
globalThis.document?.addEventListener(
    "focusout",
    ({ relatedTarget }) => (isOnItsWay = relatedTarget !== null),
    {
        capture: true,
    },
);
globalThis.document?.addEventListener("focusin", () => (isOnItsWay = false), { capture: true });

// Gives it the focus unless something has it. What had it may have gone; then the page has it, or what this stands in.
export function catchFocus(element: HTMLElement | null | undefined) {
    if (isOnItsWay) {
        isOnItsWay = false;
        setTimeout(catchFocus, 0, element);
        return;
    }
    const focused = document.activeElement;
    if (element && (focused?.contains(element) || focused === makeshift)) element.focus();
}

// The same button of the next entry of a list, or of the last one that is left when this one goes.
export function sameOfNextEntry(button: Element) {
    const entry = button.closest("li");
    const place = [...(entry?.querySelectorAll("button") ?? [])].indexOf(button as HTMLButtonElement);
    const next = entry?.nextElementSibling ?? entry?.previousElementSibling;
    return next?.querySelectorAll("button")[place];
}

// Before an entry of a list goes.
export function focusNextEntry(button: Element) {
    sameOfNextEntry(button)?.focus();
}

// Of a step that somebody went on to, so that the keys and a screen reader go on from there.
export function focusHeading(step: HTMLElement | null) {
    const heading = step?.querySelector("h2");
    if (!heading) return;
    // It may have been that of the last step.
    renew(heading);
    heading.tabIndex = -1;
    heading.focus();
}

// As a ref, brings an answer into view that appears below what asked for it.
export function comeIntoView(element: HTMLElement | null) {
    element?.scrollIntoView({ block: "nearest" });
}

// Some fields hand over what was typed only when they lose the focus. This makes the focused one do so at once, for
// instance before Ctrl+S saves.
export function settleField() {
    const field = document.activeElement;
    if (!(field instanceof HTMLInputElement)) return;
    field.blur();
    field.focus({ preventScroll: true });
}
