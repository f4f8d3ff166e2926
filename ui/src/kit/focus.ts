// As a ref, gives the focus to what appears because the user asked for it.
export function takeFocus(element: HTMLElement | null) {
    element?.focus();
}

// What is typed into some fields counts once they are left. For whoever needs it before.
export function settleField() {
    const field = document.activeElement;
    if (!(field instanceof HTMLInputElement)) return;
    field.blur();
    field.focus({ preventScroll: true });
}
