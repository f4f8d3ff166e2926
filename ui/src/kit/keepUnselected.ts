// What can't be selected isn't, but in the program's window, dragging across it selects all that follows on the page.
export function keepUnselected() {
    document.addEventListener("selectstart", (event) => {
        const { target } = event;
        const place = target instanceof Element ? target : (target as Node).parentElement;
        if (place && getComputedStyle(place).webkitUserSelect === "none") event.preventDefault();
    });
}
