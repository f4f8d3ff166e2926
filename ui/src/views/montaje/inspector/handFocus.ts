import { type RefObject, useLayoutEffect } from "react";

let isHanded = false;

// What appears next takes the focus, with its text chosen, as whoever adds a text wants to write it.
export function handFocus() {
    isHanded = true;
}

// Whoever works with the keyboard goes along when one panel takes the place of another.
export function useHandedFocus(panel: RefObject<HTMLElement | null>) {
    useLayoutEffect(() => {
        if (isHanded) {
            const field = panel.current?.querySelector<HTMLElement>(
                "textarea, [type=text], [role=tab][tabindex='0']",
            );
            (field ?? panel.current?.querySelector<HTMLElement>("input, select, button"))?.focus();
            if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.select();
        }
        isHanded = false;
        return () => {
            isHanded = panel.current?.contains(document.activeElement) ?? false;
        };
    }, [panel]);
}

// A mouse click on a tool leaves the focus where it was, so that the keys go on working there.
export function keepFocus(event: React.MouseEvent) {
    if ((event.target as Element).closest("button")) event.preventDefault();
}
