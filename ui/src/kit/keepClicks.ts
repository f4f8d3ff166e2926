// All that a click is meant for.
const CONTROLS = "a[href], button, input, label, select, summary, [role=option]";
// What a hand moves while it clicks.
const TREMBLE = 5;

type Pressed = { control: HTMLElement; x: number; y: number; left: number; top: number };

// A click elsewhere leaves the field that was being typed in, and what was typed counts: a row or a message appears, and
// pushes away what was clicked before the button of the mouse is let go. The click still goes to what was pressed.
export function keepClicks() {
    let pressed: Pressed | null = null;

    function onPointerDown({ button, target, clientX: x, clientY: y }: PointerEvent) {
        const control = button === 0 && (target as Element).closest<HTMLElement>(CONTROLS);
        pressed = control ? { control, x, y, ...placeOf(control) } : null;
    }
    function onPointerUp({ target, clientX, clientY }: PointerEvent) {
        const last = pressed;
        pressed = null;
        if (!last?.control.isConnected || last.control.contains(target as Node)) return;
        const { left, top } = placeOf(last.control);
        const hasFled = left !== last.left || top !== last.top;
        if (!hasFled || Math.hypot(clientX - last.x, clientY - last.y) > TREMBLE) return;
        // The browser's own click would go to whatever holds them both.
        const listening = new AbortController();
        const stop = (event: Event) => {
            event.preventDefault();
            event.stopImmediatePropagation();
        };
        window.addEventListener("click", stop, { capture: true, signal: listening.signal });
        setTimeout(() => {
            listening.abort();
            last.control.click();
        });
    }
    window.addEventListener("pointerdown", onPointerDown, { capture: true, passive: true });
    window.addEventListener("pointerup", onPointerUp, { capture: true, passive: true });
}

function placeOf(control: HTMLElement) {
    const { left, top } = control.getBoundingClientRect();
    return { left, top };
}
