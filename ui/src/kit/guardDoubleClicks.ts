// What the program's window takes for a double click, in milliseconds and pixels.
const PAUSE = 400;
const DISTANCE = 5;

// Without what it counts.
const textOf = (control: Element | null) => control?.textContent.replace(/\d+/g, "");

// The second click of a double click is meant for what the first one hit. What lies below the pointer by then, such as the
// next entry of a list or the answer to a question, must not take it, nor the focus from what the first one has opened.
// Nor must what gets the focus while a key is held take that key. And what the first click has had done, such as an
// export, is not done twice, however quick it was; a button without a text, such as an arrow, may be meant to go on.
export function guardDoubleClicks() {
    let hit: Element | null = null;
    let said: string | undefined;
    let hasWorked = false;
    let pressed: EventTarget | null = null;
    function stop(event: Event) {
        event.preventDefault();
        event.stopImmediatePropagation();
    }
    const isElsewhere = ({ target }: Event) => hit !== null && !hit.contains(target as Element);
    // This one isn't told how often it was pressed.
    let last = new PointerEvent("pointerdown");
    function onPointerDown(event: PointerEvent) {
        const isQuick = event.timeStamp - last.timeStamp < PAUSE;
        const way = Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY);
        last = event;
        if (isQuick && way <= DISTANCE && isElsewhere(event)) event.stopImmediatePropagation();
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
    function onKeyDown(event: KeyboardEvent) {
        if (!["Enter", " "].includes(event.key)) return;
        const { repeat, target } = event;
        if (!repeat) pressed = target;
        else if (target !== pressed && (target as Element).matches("button, a, summary")) stop(event);
    }
    const work = new MutationObserver((changes) => {
        hasWorked ||= changes.some(({ target }) => target === hit);
    });
    work.observe(document.body, { subtree: true, attributeFilter: ["aria-busy", "disabled"] });
    window.addEventListener("pointerdown", onPointerDown, { capture: true });
    window.addEventListener("mousedown", onMouseDown, { capture: true });
    window.addEventListener("click", onClick, { capture: true });
    window.addEventListener("keydown", onKeyDown, { capture: true });
}
