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

// What is worked with stays in sight when a message takes some room, or when what is above it grows. Whoever scrolls away
// from it wants to see something else.
export function keepInSight() {
    let held: HTMLElement | undefined;
    const letGo = () => {
        held = undefined;
    };
    const listen = { capture: true, passive: true };
    for (const type of ["wheel", "pointerdown"]) window.addEventListener(type, letGo, listen);
    window.addEventListener("keydown", ({ key }) => SCROLLING.test(key) && letGo(), listen);
    return {
        hold(element: HTMLElement) {
            held = element.matches("button, a, summary, input") ? element : undefined;
        },
        show() {
            if (held?.matches(":focus-visible") && !isSeen(held)) held.scrollIntoView({ block: "nearest" });
        },
    };
}
