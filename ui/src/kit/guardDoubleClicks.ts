// The second click of a double click is meant for what the first one hit. What lies below the pointer by then, such as the
// next entry of a list or the answer to a question, must not take it.
export function guardDoubleClicks() {
    let hit: Element | null = null;
    function onClick(event: MouseEvent) {
        const control = (event.target as Element).closest("button, a");
        if (event.detail > 1 && control && control !== hit) {
            event.preventDefault();
            event.stopImmediatePropagation();
        }
        hit = control;
    }
    window.addEventListener("click", onClick, { capture: true });
}
