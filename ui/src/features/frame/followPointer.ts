import type { PointerEvent } from "react";

type Drag = {
    // By how much of the area the pointer has moved since it was pressed.
    onMove: (by: { x: number; y: number }) => void;
    // Escape gives the drag up.
    onEnd: (isKept: boolean) => void;
};

// From the press of the pointer on something until it is let go, wherever it is then.
export function followPointer(event: PointerEvent, area: Element, { onMove, onEnd }: Drag) {
    event.preventDefault();
    event.stopPropagation();
    const { width, height } = area.getBoundingClientRect();
    const dragging = new AbortController();
    const { signal } = dragging;
    const end = (isKept: boolean) => {
        dragging.abort();
        onEnd(isKept);
    };
    const move = ({ clientX, clientY }: globalThis.PointerEvent) =>
        onMove({ x: (clientX - event.clientX) / width, y: (clientY - event.clientY) / height });
    const giveUp = (pressed: KeyboardEvent) => {
        if (pressed.key !== "Escape") return;
        pressed.stopPropagation();
        end(false);
    };
    window.addEventListener("pointermove", move, { signal });
    window.addEventListener("pointerup", () => end(true), { signal });
    window.addEventListener("pointercancel", () => end(false), { signal });
    window.addEventListener("keydown", giveUp, { signal, capture: true });
}
