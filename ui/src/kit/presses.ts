// What was clicked, pressed and focused last, for all who have to tell one from the other, and what follows from it: a
// second click or a second Enter is meant for what the first one hit, whatever stands there by then.

// How long a second press may belong to the first, in milliseconds, and how far a hand moves meanwhile, in pixels. The
// program's window takes as much for a double click.
export const DOUBLE_PRESS = 400;
const TREMBLE = 5;

// All that a click is meant for.
const CONTROLS = "a[href], button, input, label, select, summary, [role=option]";
const BUTTONS = "button, a, summary";
// The keys by which somebody goes to a control.
const WAYS = /^(Tab|Arrow|Home|End|Page)/;

const isPress = (key: string) => key === "Enter" || key === " ";

// With Shift, the program's window has no name for it.
export const isTab = ({ key, code }: Pick<KeyboardEvent, "key" | "code">) => key === "Tab" || code === "Tab";

// Says that it gives something up, accepts or signs it (Button).
export const isDeciding = (element: Element) => element.matches("[data-decides]");

// Without what it counts. A button without a text, such as an arrow, may be meant to go on.
const textOf = (control: Element | null) => control?.textContent.replace(/\d+/g, "") ?? "";

const noPointer = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };

const noKey = { name: "", at: Number.NEGATIVE_INFINITY, control: null as Element | null, said: "" };

export const last = {
    // The key, when it was pressed, and the control that had the focus, with what that said.
    key: noKey,
    pointer: noPointer,
    // Has the focus, or had it until it went or was disabled.
    focused: null as Element | null,
};

// How each control has got the focus: it stays the same when it gets it back.
const ways = new WeakMap<Element, "keys" | "pointer" | "lent">();
let way: "keys" | "pointer" | undefined;

// What somebody has clicked keeps no keys for itself, nor does what got the focus only since another control had gone.
// (The program's window calls a clicked button ":focus-visible".)
export const isReachedByKeys = (element: Element) =>
    element.matches(":focus-visible") && ways.get(element) !== "pointer";
export const isLent = (element: Element) => ways.get(element) === "lent";
export const markLent = (element: Element) => ways.set(element, "lent");

function stop(event: Event) {
    event.preventDefault();
    event.stopImmediatePropagation();
}

// What a key must not press yet.
let spared: { control: Element; until: number } | null = null;

function spare(control: Element) {
    spared = { control, until: performance.now() + DOUBLE_PRESS };
}

// Of a dialog that was sent with Enter: whoever presses it twice doesn't want what has opened it anew.
export function spareSecondEnter(opener: Element | null) {
    if (last.key.name === "Enter" && opener?.matches(BUTTONS)) spare(opener);
}

// Once its work is done, a button may stand for the opposite. Nobody has read that yet.
function spareTurned() {
    const { control, said, name } = last.key;
    if (control?.isConnected && isPress(name) && isDeciding(control) && textOf(control) !== said) {
        last.key = { ...last.key, said: textOf(control) };
        spare(control);
    }
}

function guardKeys(event: KeyboardEvent) {
    const { key: name, repeat, target, timeStamp: at } = event;
    const control = (target as Element).closest?.(BUTTONS) ?? null;
    const before = last.key;
    way = WAYS.test(name) ? "keys" : undefined;
    if (repeat) {
        last.key = { ...before, at };
        // What gets the focus while a key is held must not take that key.
        if (isPress(name) && control && control !== before.control) stop(event);
        return;
    }
    const isSecond = isPress(before.name) && at - before.at < DOUBLE_PRESS;
    const isOther = control !== before.control || textOf(control) !== before.said;
    const isSpared = control !== null && spared?.control === control && at < spared.until;
    if (isPress(name) && (isSpared || (isSecond && isOther && control && isDeciding(control)))) {
        // Nor does a third one press it.
        last.key = { ...before, at };
        return stop(event);
    }
    last.key = { name, at, control, said: textOf(control) };
}

// The second click of a double click is meant for what the first one hit. What lies below the pointer by then, such as the
// next entry of a list or the answer to a question, must not take it, nor the focus from what the first one has opened.
// And what the first click has had done, such as an export, is not done twice, however quick it was.
function guardDoubleClicks() {
    let hit: Element | null = null;
    let said = "";
    let hasWorked = false;
    const isElsewhere = ({ target }: Event) => hit !== null && !hit.contains(target as Element);
    function onPointerDown(event: PointerEvent) {
        const { timeStamp: at, clientX: x, clientY: y } = event;
        const isQuick = at - last.pointer.at < DOUBLE_PRESS;
        const isThere = Math.hypot(x - last.pointer.x, y - last.pointer.y) <= TREMBLE;
        last.pointer = { at, x, y };
        way = "pointer";
        // This one isn't told how often it was pressed.
        if (isQuick && isThere && isElsewhere(event)) event.stopImmediatePropagation();
    }
    function onMouseDown(event: MouseEvent) {
        if (event.detail > 1 && isElsewhere(event)) stop(event);
    }
    function onClick(event: MouseEvent) {
        const control = (event.target as Element).closest("button, a");
        // The same button may do the opposite by now, and then it says so.
        const isOther = control !== hit || textOf(control) !== said;
        const isDone = hasWorked && event.detail > 1 && !control?.matches(".vm-btn--icon");
        if (event.detail > 1 && control && (isOther || isDone)) stop(event);
        // Nor does a third click do it again.
        hasWorked = isDone && !isOther;
        hit = control;
        said = textOf(control);
    }
    const work = new MutationObserver((changes) => {
        hasWorked ||= changes.some(({ target }) => target === hit);
    });
    work.observe(document.body, { subtree: true, attributeFilter: ["aria-busy", "disabled"] });
    window.addEventListener("pointerdown", onPointerDown, { capture: true });
    window.addEventListener("mousedown", onMouseDown, { capture: true });
    window.addEventListener("click", onClick, { capture: true });
}

function placeOf(control: Element) {
    const { left, top } = control.getBoundingClientRect();
    return { left, top };
}

// A click elsewhere leaves the field that was being typed in, and what was typed counts: a row or a message appears, and
// pushes away what was clicked before the button of the mouse is let go. The click still goes to what was pressed.
function keepClicks() {
    let pressed: { control: HTMLElement; left: number; top: number } | null = null;

    function onPointerDown({ button, target }: PointerEvent) {
        const control = button === 0 && (target as Element).closest<HTMLElement>(CONTROLS);
        pressed = control ? { control, ...placeOf(control) } : null;
    }
    function onPointerUp({ target, clientX, clientY }: PointerEvent) {
        const was = pressed;
        pressed = null;
        if (!was?.control.isConnected || was.control.contains(target as Node)) return;
        const { left, top } = placeOf(was.control);
        const hasFled = left !== was.left || top !== was.top;
        if (!hasFled || Math.hypot(clientX - last.pointer.x, clientY - last.pointer.y) > TREMBLE) return;
        // The browser's own click would go to whatever holds them both.
        const listening = new AbortController();
        window.addEventListener("click", stop, { capture: true, signal: listening.signal });
        setTimeout(() => {
            listening.abort();
            was.control.click();
        });
    }
    window.addEventListener("pointerdown", onPointerDown, { capture: true, passive: true });
    window.addEventListener("pointerup", onPointerUp, { capture: true, passive: true });
}

export function guardPresses() {
    window.addEventListener(
        "focusin",
        ({ target }) => {
            const element = target as Element;
            last.focused = element;
            if (way) ways.set(element, way);
        },
        { capture: true },
    );
    // What gets the focus later was given it.
    for (const type of ["keyup", "pointerup"])
        window.addEventListener(type, () => (way = undefined), { capture: true });
    window.addEventListener("keydown", guardKeys, { capture: true });
    // Whoever has written or clicked since then means the next key as it is.
    for (const type of ["input", "pointerdown"])
        window.addEventListener(type, () => (last.key = noKey), { capture: true, passive: true });
    const turning = { subtree: true, childList: true, characterData: true };
    new MutationObserver(spareTurned).observe(document.body, turning);
    guardDoubleClicks();
    keepClicks();
}
