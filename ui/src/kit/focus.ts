// As a ref, gives the focus to what appears because the user asked for it.
export function takeFocus(element: HTMLElement | null) {
    element?.focus();
}
