import { lendFocus } from "./focus";
import { keepInSight } from "./keepInSight";
import { DOUBLE_PRESS, isDeciding, isTab, last as press } from "./presses";

// Where the focus was, what that stands in, from the inside out, and all that could have had it there, in order.
type Stop = { at: HTMLElement; around: HTMLElement[]; others: HTMLElement[] };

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
    // To the others of a list, the arrows lead.
    (element.tabIndex >= 0 || element.dataset.stop !== undefined) &&
    !element.matches(":disabled, [role=separator]") &&
    element.checkVisibility({ visibilityProperty: true });

// Whoever presses Enter once more, since he saw nothing change, must not give something up or sign it with that: what
// decides is left out.
//
// What has taken its place, or else what stands next to it in the closest surroundings that are left.
function wayOn({ at, around, others }: Stop) {
    const [parent] = around;
    if (!at.isConnected && parent?.isConnected) {
        const next = [...parent.querySelectorAll<HTMLElement>(CONTROLS)].find(
            (element) => !others.includes(element) && isUsable(element) && !isDeciding(element),
        );
        if (next) return next;
    }
    const index = others.indexOf(at);
    // Whoever was in a list goes on beside it, and whoever comes to one begins where Tab would.
    const isInList = at.dataset.stop !== undefined;
    const nearest = [...others.slice(index + 1), ...others.slice(0, index).reverse()].filter(
        (element) => isUsable(element) && !isDeciding(element) && (isInList || element.tabIndex >= 0),
    );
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
    let isByKeys = false;
    // Was disabled while it had the focus, most often because it works.
    let interrupted: HTMLElement | undefined;
    let isPlanned = false;
    let isTabbing = false;
    const sight = keepInSight();

    function plan(pause: number) {
        if (isPlanned) return;
        isPlanned = true;
        setTimeout(() => {
            isPlanned = false;
            if (document.activeElement === document.body) goOn();
            else sight.show();
        }, pause);
    }
    function goOn() {
        const [last] = stops;
        if (!last || !isByKeys) return;
        if (last.at.isConnected && last.at.ariaBusy) return;
        if (last.at.isConnected && !last.at.matches(":disabled")) {
            // Otherwise it was left on purpose.
            if (last.at === interrupted) last.at.focus({ preventScroll: true });
            return;
        }
        // Nobody who presses Enter twice should find another button below it.
        const rest = press.key.at + DOUBLE_PRESS - performance.now();
        if (rest > 0) plan(rest);
        else lendFocus(stops.map(wayOn).find(Boolean));
    }
    function onKeyDown(event: KeyboardEvent) {
        const { key } = event;
        isTabbing = isTab(event);
        lendFocus(undefined);
        isByKeys ||= ["Enter", " "].includes(key);
    }
    function remember({ target }: FocusEvent) {
        interrupted = undefined;
        // The program's window shows no more of a field than where the cursor stands.
        const element = target as HTMLElement;
        if ((isTabbing || isByKeys) && element.matches("input, textarea"))
            element.scrollIntoView({ block: "nearest", inline: "nearest" });
        sight.hold(element);
        const stop = stopAt(element);
        stops = [stop, ...stops.filter(({ around }) => around.at(-1) !== stop.around.at(-1)).slice(0, 2)];
    }

    const listen = { capture: true, passive: true };
    window.addEventListener("focusin", remember, listen);
    window.addEventListener("keydown", onKeyDown, listen);
    window.addEventListener(
        "pointerdown",
        () => {
            isByKeys = false;
            isTabbing = false;
        },
        listen,
    );
    // A disabled button loses the focus only later.
    new MutationObserver(() => {
        const last = stops[0]?.at;
        if (last?.matches(":disabled")) interrupted = last;
        plan(DOUBLE_PRESS);
    }).observe(document.body, {
        subtree: true,
        childList: true,
        attributeFilter: ["disabled", "aria-busy"],
    });
}
