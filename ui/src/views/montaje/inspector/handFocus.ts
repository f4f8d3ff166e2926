import { type MouseEvent, type RefObject, useLayoutEffect } from "react";
import { isTyping } from "../../../hooks/commands";

export const PICTURE = "imagen-de-la-pieza";

let isHanded = false;
let isNew = false;

// What was added takes the focus, with its text chosen, since whoever adds a text wants to write it.
export function focusNew() {
    isNew = true;
}

// Whoever works with the keyboard goes along when one panel takes the place of another.
export function useHandedFocus(panel: RefObject<HTMLElement | null>) {
    useLayoutEffect(() => {
        if (isHanded || isNew) {
            const first = panel.current?.querySelector<HTMLElement>(
                ".inspector__selected .inspector__controls :is(input, textarea, select, button)",
            );
            // Once nothing is selected, the keys work the piece again.
            (first ?? document.querySelector<HTMLElement>(`#${PICTURE}`))?.focus();
            if (isNew && (first instanceof HTMLInputElement || first instanceof HTMLTextAreaElement))
                first.select();
        }
        isHanded = false;
        isNew = false;
        return () => {
            isHanded = panel.current?.contains(document.activeElement) ?? false;
        };
    }, [panel]);
}

// A mouse click on a tool leaves the focus where it was, so that the keys go on playing and cutting. What was typed in a
// field counts.
export function keepFocus(event: MouseEvent) {
    if (!(event.target as Element).closest("button")) return;
    event.preventDefault();
    if (isTyping()) (document.activeElement as HTMLElement).blur();
}
