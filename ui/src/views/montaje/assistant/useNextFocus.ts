import { useEffect, useRef } from "react";

type Wish = { action: string; place: string; isHere: boolean };

// Whoever goes through a list with the keyboard needs one key only: a button that is gone once it was pressed hands the
// focus on to the next one of its kind. Buttons say their kind in data-action, and stand in a place that has a name in
// data-place.
export function useNextFocus(isBusy: boolean) {
    const area = useRef<HTMLDivElement>(null);
    const wish = useRef<Wish>(null);

    useEffect(() => {
        // Until then they can't take it.
        if (isBusy || !wish.current || !area.current) return;
        const { action, place: name, isHere } = wish.current;
        wish.current = null;
        const place = area.current.querySelector<HTMLElement>(`[data-place="${name}"]`);
        const buttons = [
            ...area.current.querySelectorAll<HTMLElement>(`[data-action=${action}]:not(:disabled)`),
        ];
        const next = buttons.find((button) =>
            place?.contains(button)
                ? isHere
                : place && place.compareDocumentPosition(button) & Node.DOCUMENT_POSITION_FOLLOWING,
        );
        const target = next ?? buttons[0] ?? place;
        // What the button decides on must be in sight, too.
        target?.closest("li")?.scrollIntoView({ block: "nearest" });
        target?.focus();
    });

    return {
        area,
        focusAfter(place: string, action: string) {
            wish.current = { action, place, isHere: false };
        },
        focusIn(place: string, action: string) {
            wish.current = { action, place, isHere: true };
        },
    };
}
