const CONTROLS = "a[href], button, input, select, textarea, [tabindex]";
const CHOSEN = "[aria-current=true], [aria-pressed=true], [data-open]";

export const rowsIn = (area: Element) => [...area.querySelectorAll<HTMLElement>("[data-index]")];

const indexOf = (row: HTMLElement) => Number(row.dataset.index);

// Those that the keyboard reaches. What is out of its way by itself, such as a button with a key of its own, stays so.
export function controlsIn(row: Element) {
    return [...row.querySelectorAll<HTMLElement>(CONTROLS)].filter(
        (control) => control.tabIndex >= 0 || control.dataset.stop !== undefined,
    );
}

// The row that Tab leads to: where the user was last, or what he has opened, or the first in sight.
function stopIn(area: HTMLElement, last: number | null) {
    const rows = rowsIn(area).filter((row) => controlsIn(row).length > 0);
    return (
        rows.find((row) => indexOf(row) === last) ??
        rows.find((row) => row.querySelector(CHOSEN)) ??
        rows
            .toSorted((one, other) => indexOf(one) - indexOf(other))
            .find((row) => row.offsetTop >= area.scrollTop)
    );
}

// A list is one stop on the way through the page, however long it is: only one of its rows is reached with Tab.
export function arrangeStops(area: HTMLElement, last: number | null, hasOwnKeys: boolean) {
    const stop = hasOwnKeys ? undefined : stopIn(area, last);
    for (const row of rowsIn(area))
        for (const control of controlsIn(row)) {
            control.dataset.stop = "";
            control.tabIndex = row === stop ? 0 : -1;
        }
    // Without the focus, the keys would not scroll what holds nothing else.
    area.tabIndex = stop ? -1 : 0;
}
