// Where the focus was, what that stands in, from the inside out, and all that could have had it there, in order.
type Stop = { at: HTMLElement; around: HTMLElement[]; others: HTMLElement[] };

// Nobody who presses Enter twice should find another button below it.
const PAUSE = 300;

const CONTROLS = "a[href], button, input, select, textarea, summary, [tabindex]";

function stopAt(at: HTMLElement): Stop {
    const around: HTMLElement[] = [];
    for (let place = at.parentElement; place; place = place.parentElement) {
        around.push(place);
        if (place.matches("dialog, main")) break;
    }
    const others = around.at(-1)?.querySelectorAll<HTMLElement>(CONTROLS);
    return { at, around, others: [...(others ?? [])] };
}

const isUsable = (element: HTMLElement) =>
    element.isConnected &&
    element.tabIndex >= 0 &&
    !element.matches(":disabled") &&
    element.checkVisibility({ visibilityProperty: true });

// What has taken its place, or else what stands next to it in the closest surroundings that are left.
function wayOn({ at, around, others }: Stop) {
    const [parent] = around;
    if (!at.isConnected && parent?.isConnected) {
        const next = [...parent.querySelectorAll<HTMLElement>(CONTROLS)].find(
            (element) =>
                !others.includes(element) && isUsable(element) && !element.matches(".vm-btn--danger"),
        );
        if (next) return next;
    }
    const index = others.indexOf(at);
    const nearest = [...others.slice(index + 1), ...others.slice(0, index).reverse()].filter(isUsable);
    const left = around.filter(({ isConnected }) => isConnected);
    // From one that is disabled, Tab leads to the next.
    for (const place of at.isConnected ? left.slice(-1) : left) {
        const next = nearest.find((element) => place.contains(element));
        if (next) return next;
    }
    return left.at(-1);
}

// A button that goes or is disabled once it was pressed takes the focus with it. Whoever works with the keys goes on
// beside it then, unless the view has a better place, which it gives the focus at once.
export function keepFocus() {
    // The last one first, and then that of the page or dialog below.
    let stops: Stop[] = [];
    // Kept from the first control that is pressed with a key until the mouse is used again. An editor's shortcuts go well
    // with the mouse, and then need the focus nowhere.
    let lastKey: number | undefined;
    let isPlanned = false;

    function plan(pause: number) {
        if (isPlanned) return;
        isPlanned = true;
        setTimeout(() => {
            isPlanned = false;
            if (document.activeElement === document.body) goOn();
        }, pause);
    }
    function goOn() {
        const [last] = stops;
        if (!last || lastKey === undefined) return;
        // One that is still there was left on purpose, and one that works comes back by itself.
        if (last.at.isConnected && (!last.at.matches(":disabled") || last.at.ariaBusy)) return;
        const rest = lastKey + PAUSE - performance.now();
        if (rest > 0) plan(rest);
        else stops.map(wayOn).find(Boolean)?.focus();
    }
    function onKeyDown({ key }: KeyboardEvent) {
        if (lastKey !== undefined || ["Enter", " "].includes(key)) lastKey = performance.now();
    }
    function remember({ target }: FocusEvent) {
        const stop = stopAt(target as HTMLElement);
        stops = [stop, ...stops.filter(({ around }) => around.at(-1) !== stop.around.at(-1)).slice(0, 2)];
    }

    const listen = { capture: true, passive: true };
    window.addEventListener("focusin", remember, listen);
    window.addEventListener("keydown", onKeyDown, listen);
    window.addEventListener("pointerdown", () => (lastKey = undefined), listen);
    // A disabled button loses the focus only later.
    new MutationObserver(() => plan(PAUSE)).observe(document.body, {
        subtree: true,
        childList: true,
        attributeFilter: ["disabled", "aria-busy"],
    });
}
