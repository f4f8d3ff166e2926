import { create } from "zustand";

// The modal dialogs that are open, the topmost last. A modal makes the rest of the page unreachable and lies over
// it, so notices have to be drawn inside the topmost one.
const useDialogs = create<HTMLElement[]>(() => []);

export function pushDialog(dialog: HTMLElement) {
    useDialogs.setState((open) => [...open, dialog], true);
    return () => useDialogs.setState((open) => open.filter((other) => other !== dialog), true);
}

// Whether something lies over the page that has the keys: a dialog, a menu or a calendar.
export const isCovered = () => document.querySelector("dialog[open], [popover=auto]:popover-open") !== null;

// Escape closes what was opened last, and only that: the program's window would close the dialog below it too, and what
// stands around it may have the key for itself.
export function closeOneByOne() {
    function onKeyDown(event: KeyboardEvent) {
        if (event.key !== "Escape" || event.defaultPrevented) return;
        const last = [...document.querySelectorAll<HTMLElement>("[popover=auto]:popover-open")].at(-1);
        if (!last) return;
        event.preventDefault();
        last.hidePopover();
    }
    window.addEventListener("keydown", onKeyDown, { capture: true });
}

export const overlayRoot = () => useDialogs.getState().at(-1) ?? document.body;

export function useOverlayRoot() {
    return useDialogs((open) => open.at(-1)) ?? document.body;
}
