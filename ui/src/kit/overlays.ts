import { create } from "zustand";

// The modal dialogs that are open, the topmost last. A modal makes the rest of the page unreachable and lies over
// it, so notices have to be drawn inside the topmost one.
const useDialogs = create<HTMLElement[]>(() => []);

export function pushDialog(dialog: HTMLElement) {
    useDialogs.setState((open) => [...open, dialog], true);
    const showScrollbars = hideScrollbars(dialog);
    return () => {
        showScrollbars();
        useDialogs.setState((open) => open.filter((other) => other !== dialog), true);
    };
}

const scrolls = /auto|scroll/;

// The window's engine draws those that take no room above all else, also above a dialog. Nobody can scroll what lies below
// one anyway.
function hideScrollbars(dialog: HTMLElement) {
    const areas = [...document.body.querySelectorAll<HTMLElement>("*")].filter((area) => {
        const isLonger = area.scrollHeight > area.clientHeight || area.scrollWidth > area.clientWidth;
        if (!isLonger || dialog.contains(area)) return false;
        const { overflow, borderLeftWidth: left, borderRightWidth: right } = getComputedStyle(area);
        const room = area.offsetWidth - area.clientWidth - Number.parseFloat(left) - Number.parseFloat(right);
        return scrolls.test(overflow) && room < 1;
    });
    const before = areas.map((area) => area.style.overflow);
    for (const area of areas) area.style.overflow = "hidden";
    return () =>
        areas.forEach((area, index) => {
            area.style.overflow = before[index];
        });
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
