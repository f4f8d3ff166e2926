// What can't be selected isn't, but in the program's window, dragging across it selects all that follows on the page.
export function keepUnselected() {
    document.addEventListener("selectstart", (event) => {
        const { target } = event;
        const place = target instanceof Element ? target : (target as Node).parentElement;
        // A field in it has a text of its own.
        if (!place || place.closest("input, textarea, [contenteditable=true]")) return;
        if (getComputedStyle(place).webkitUserSelect === "none") event.preventDefault();
    });
}
