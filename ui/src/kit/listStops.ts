import { spokenText } from "./say";

const CONTROLS = "a[href], button, input, select, textarea, [tabindex]";
const CHOSEN = "[aria-current=true], [aria-pressed=true], [data-open]";
// What has the arrow keys for itself.
const OWN_ARROWS = "input:not([type=checkbox], [type=button]), select, textarea, [role=radio], [role=tab]";

// Those that the keyboard reaches. What is out of its way by itself, such as a button with a key of its own, stays so.
export function controlsIn(row: Element) {
    return [...row.querySelectorAll<HTMLElement>(CONTROLS)].filter(
        (control) => control.tabIndex >= 0 || control.dataset.stop !== undefined,
    );
}

export const hasOwnArrows = (element: Element) => element.matches(OWN_ARROWS);

// A list is one stop on the way through the page, however long it is: only one of its rows is reached with Tab.
export function arrangeStops(rows: HTMLElement[], stop: HTMLElement | undefined) {
    for (const row of rows)
        for (const control of controlsIn(row)) {
            control.dataset.stop = "";
            control.tabIndex = row === stop ? 0 : -1;
        }
}

// The row that Tab leads to: where the user was last, or what he has opened, or else the first of those given.
export function stopAmong(rows: HTMLElement[], last: HTMLElement | null | undefined) {
    const full = rows.filter((row) => controlsIn(row).length > 0);
    return full.find((row) => row === last) ?? full.find((row) => row.querySelector(CHOSEN)) ?? full[0];
}

const ROW_TEXT = "vm-row-text";

// Whoever comes to a row by keyboard hears what its first control is called, and then what else stands there and how far
// he has come.
export function describeRow(row: HTMLElement, control: Element, place: number, all: number) {
    const [first] = controlsIn(row);
    document.querySelector(`[aria-describedby=${ROW_TEXT}]`)?.removeAttribute("aria-describedby");
    if (control !== first || control.hasAttribute("aria-describedby")) return;
    let text = document.getElementById(ROW_TEXT);
    if (!text) {
        text = document.createElement("p");
        text.id = ROW_TEXT;
        text.hidden = true;
        document.body.append(text);
    }
    const rest = spokenText(row, "a, button, input, label, select, textarea");
    text.textContent = `${rest} ${place} de ${all}`.trim();
    control.setAttribute("aria-describedby", ROW_TEXT);
}

// As a ref, for a list that has all of its entries in the page. The arrows, Home and End lead from one to the next, also
// where they stand side by side.
export function oneStop(list: HTMLElement | null) {
    if (!list) return;
    let last: HTMLElement | null = null;
    const rows = () => [...list.children] as HTMLElement[];
    const arrange = () => arrangeStops(rows(), stopAmong(rows(), last));
    const rowOf = ({ target }: Event) => rows().find((row) => row.contains(target as Node)) ?? null;

    function onFocusIn(event: FocusEvent) {
        last = rowOf(event);
        arrange();
        const all = rows().filter((row) => controlsIn(row).length > 0);
        if (last) describeRow(last, event.target as Element, all.indexOf(last) + 1, all.length);
    }
    function onKeyDown(event: KeyboardEvent) {
        const isOther = event.ctrlKey || event.altKey || event.metaKey || event.shiftKey;
        // What is being moved moves with the same keys.
        if (event.defaultPrevented || isOther || list?.querySelector("[data-dragging]")) return;
        const row = rowOf(event);
        if (!row || hasOwnArrows(event.target as Element)) return;
        const next = neighbour(
            rows().filter((other) => controlsIn(other).length > 0),
            row,
            event.key,
        );
        if (!next) return;
        event.preventDefault();
        controlsIn(next)[0].focus();
    }
    arrange();
    const changes = new MutationObserver(arrange);
    changes.observe(list, { childList: true, subtree: true });
    list.addEventListener("focusin", onFocusIn);
    list.addEventListener("keydown", onKeyDown);
    return () => {
        changes.disconnect();
        list.removeEventListener("focusin", onFocusIn);
        list.removeEventListener("keydown", onKeyDown);
    };
}

// The closest one in the direction of the key.
function neighbour(rows: HTMLElement[], from: HTMLElement, key: string) {
    const end = { Home: rows[0], End: rows.at(-1) }[key];
    if (end) return end;
    const here = from.getBoundingClientRect();
    const distances = rows.map((row) => {
        const { left, right, top, bottom } = row.getBoundingClientRect();
        const gap = {
            ArrowDown: top - here.bottom,
            ArrowUp: here.top - bottom,
            ArrowRight: left - here.right,
            ArrowLeft: here.left - right,
        }[key];
        const isAlong = key === "ArrowDown" || key === "ArrowUp";
        const aside = isAlong ? Math.abs(left - here.left) : Math.abs(top - here.top);
        return row === from || gap === undefined || gap < -1 ? Number.POSITIVE_INFINITY : gap + aside;
    });
    const least = Math.min(...distances);
    return Number.isFinite(least) ? rows[distances.indexOf(least)] : undefined;
}
