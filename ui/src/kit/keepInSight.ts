import { isReachedByKeys } from "./presses";

const SCROLLING = /^(Page|Arrow|Home|End)/;

function scrolledAround(element: HTMLElement) {
    for (let place = element.parentElement; place; place = place.parentElement)
        if (place.scrollHeight > place.clientHeight && /auto|scroll/.test(getComputedStyle(place).overflowY))
            return place;
}

function isSeen(element: HTMLElement) {
    const area = scrolledAround(element)?.getBoundingClientRect();
    const { top, bottom } = element.getBoundingClientRect();
    return !area || (top >= area.top && bottom <= area.bottom);
}

const scrollOf = (element: HTMLElement) => scrolledAround(element)?.scrollTop ?? 0;

// What is worked with stays in sight when a message takes some room, or when what is above it grows. Whoever scrolls
// away from it wants to see something else, and so does what brings an answer into view.
export function keepInSight() {
    let held: HTMLElement | undefined;
    // How far it was scrolled when it was in sight last.
    let scrolled = 0;
    const letGo = () => {
        held = undefined;
    };
    const listen = { capture: true, passive: true };
    for (const type of ["wheel", "pointerdown"]) window.addEventListener(type, letGo, listen);
    function onKeyDown({ key }: KeyboardEvent) {
        if (SCROLLING.test(key)) letGo();
        else if (held) scrolled = scrollOf(held);
    }
    window.addEventListener("keydown", onKeyDown, listen);
    return {
        hold(element: HTMLElement) {
            held = element.matches("button, a, summary, input") ? element : undefined;
            // What gets the focus is scrolled to only then.
            setTimeout(() => {
                if (held === element) scrolled = scrollOf(element);
            });
        },
        show() {
            if (!held || !isReachedByKeys(held)) return;
            if (!isSeen(held)) {
                if (scrollOf(held) !== scrolled) return letGo();
                held.scrollIntoView({ block: "nearest" });
            }
            scrolled = scrollOf(held);
        },
    };
}
