const SCROLLS_WITHIN = 24;

type Following = {
    onMove: (event: PointerEvent) => void;
    // Not dropped is given up.
    onEnd: (isDropped: boolean) => void;
    // Scrolls by some pixels, if there is anywhere to go.
    scrollBy: (pixels: number) => boolean;
};

// Follows a pressed pointer until it is let go, and scrolls while it is held at either side. Gives what ends it.
export function followPointer(pressed: PointerEvent, { onMove, onEnd, scrollBy }: Following) {
    const element = pressed.currentTarget as HTMLElement;
    const done = new AbortController();
    const { signal } = done;
    let last = pressed;
    let frame = 0;

    function end(isDropped: boolean) {
        if (signal.aborted) return;
        done.abort();
        cancelAnimationFrame(frame);
        onEnd(isDropped);
    }

    function scroll() {
        frame = requestAnimationFrame(scroll);
        const { left, right } = element.getBoundingClientRect();
        const beyond =
            Math.min(0, last.clientX - left - SCROLLS_WITHIN) +
            Math.max(0, last.clientX - right + SCROLLS_WITHIN);
        if (last !== pressed && beyond !== 0 && scrollBy(beyond / 4)) onMove(last);
    }

    function move(event: PointerEvent) {
        last = event;
        onMove(event);
    }

    element.setPointerCapture(pressed.pointerId);
    element.addEventListener("pointermove", move, { signal });
    element.addEventListener("pointerup", () => end(true), { signal });
    element.addEventListener("pointercancel", () => end(false), { signal });
    scroll();
    return () => end(false);
}
