import { spokenText } from "./say";

const CONTROLS = "a[href], button, input, select, summary, textarea, [tabindex]";
const CHOSEN = "[aria-current=true], [aria-pressed=true], [data-open]";
// What moves a row is worked with before the row itself, but the arrows lead to the row.
const GRIP = ".vm-sortable__grip";
// What has the arrow keys for itself.
const OWN_ARROWS =
    "input:not([type=checkbox], [type=button]), select, textarea, section, [role=radio], [role=tab]";
// It has only the two that lead through its line.
const ONE_LINE = "input[type=text]:not([role], [list])";

// Those that the keyboard reaches. What is out of its way by itself, such as a button with a key of its own, stays so.
export function controlsIn(row: Element) {
    return [...row.querySelectorAll<HTMLElement>(CONTROLS)].filter(
        (control) => control.tabIndex >= 0 || control.dataset.stop !== undefined,
    );
}

export const hasOwnArrows = (element: Element, key: string) =>
    element.matches(OWN_ARROWS) && !(["ArrowUp", "ArrowDown"].includes(key) && element.matches(ONE_LINE));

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
    const isChosen = (row: HTMLElement) => row.matches(CHOSEN) || row.querySelector(CHOSEN) !== null;
    return full.find((row) => row === last) ?? full.find(isChosen) ?? full[0];
}

// In letters. Who wants to read on does so in the row.
const LONGEST = 200;
let lastNote = 0;

// Whoever comes to a row by keyboard hears what its first control is called, and then what else stands there and how
// far he has come. A description that comes with the focus would be too late.
export function describeRow(row: HTMLElement, place: number, all: number) {
    const [control] = controlsIn(row);
    let note = row.querySelector<HTMLElement>(":scope > [data-row-note]");
    if (!control || (!note && control.hasAttribute("aria-describedby"))) return;
    if (!note) {
        note = document.createElement("span");
        note.id = `vm-row-${++lastNote}`;
        // The program's window describes nothing by what isn't drawn.
        note.className = "sr-only";
        note.ariaHidden = "true";
        note.dataset.rowNote = "";
        row.append(note);
    }
    const rest = spokenText(row, "a, button, input, label, section, select, textarea");
    const short = rest.length > LONGEST ? `${rest.slice(0, LONGEST).trimEnd()}…` : rest;
    const text = `${short} ${place} de ${all}`.trim();
    if (note.ariaLabel !== text) note.ariaLabel = text;
    if (control.getAttribute("aria-describedby") !== note.id)
        control.setAttribute("aria-describedby", note.id);
}

// As a ref, for a list that has all of its entries in the page. The arrows, Home and End lead from one to the next, also
// where they stand side by side. Where lists stand in each other, data-row marks the entries.
export function oneStop(list: HTMLElement | null) {
    if (!list) return;
    let place = 0;
    function rows() {
        const marked = [...(list?.querySelectorAll<HTMLElement>("[data-row]") ?? [])];
        return marked.length > 0 ? marked : ([...(list?.children ?? [])] as HTMLElement[]);
    }
    function arrange() {
        const all = rows();
        // What comes after one that has gone takes its place.
        if (last && !last.isConnected) last = all[Math.min(place, all.length - 1)];
        if (last) place = all.indexOf(last);
        arrangeStops(all, stopAmong(all, last));
    }
    function describe() {
        const full = rows().filter((row) => controlsIn(row).length > 0);
        for (const [index, row] of full.entries()) describeRow(row, index + 1, full.length);
    }
    const rowOf = (target: unknown) => rows().find((row) => row.contains(target as Node));
    // What stands in it may have got the focus already.
    let last = rowOf(document.activeElement);

    function onFocusIn(event: FocusEvent) {
        last = rowOf(event.target);
        arrange();
    }
    function onKeyDown(event: KeyboardEvent) {
        const isOther = event.ctrlKey || event.altKey || event.metaKey || event.shiftKey;
        // What is being moved moves with the same keys.
        if (event.defaultPrevented || isOther || list?.querySelector("[data-dragging]")) return;
        const row = rowOf(event.target);
        const target = event.target as Element;
        // A question or a menu may stand in a row.
        if (!row || hasOwnArrows(target, event.key) || row.contains(target.closest("dialog, [popover]")))
            return;
        const next = neighbour(
            rows().filter((other) => controlsIn(other).length > 0),
            row,
            event.key,
        );
        // At its end the page scrolls on, but the key is no command of the view.
        if (["ArrowUp", "ArrowDown"].includes(event.key)) event.stopPropagation();
        if (!next) return;
        event.preventDefault();
        const isMoving = target.matches(GRIP);
        const controls = controlsIn(next);
        (controls.find((control) => control.matches(GRIP) === isMoving) ?? controls[0]).focus();
    }
    arrange();
    describe();
    const changes = new MutationObserver((records) => {
        // Something else was opened, from elsewhere.
        const isOpened = records.some(({ type }) => type === "attributes");
        if (isOpened && !list.contains(document.activeElement)) last = undefined;
        arrange();
        describe();
    });
    changes.observe(list, {
        childList: true,
        subtree: true,
        attributeFilter: ["aria-current", "aria-pressed", "data-open"],
    });
    list.addEventListener("focusin", onFocusIn);
    // After what stands in the list, which may have the key for itself.
    document.addEventListener("keydown", onKeyDown);
    return () => {
        changes.disconnect();
        list.removeEventListener("focusin", onFocusIn);
        document.removeEventListener("keydown", onKeyDown);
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
