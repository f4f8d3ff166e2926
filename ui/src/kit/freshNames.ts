import { say, spokenText } from "./say";

const awaited = new WeakSet<Element>();

// In the program's window, a screen reader keeps the name and the description with which it met an element first: what
// was called "Reproducir" stays so when it says "Pausar". One that has lost its role, even for no time at all, is new.
export function renew(element: Element) {
    // Under whoever works with it, it must stay the same one.
    if (element === document.activeElement) {
        if (awaited.has(element)) return;
        awaited.add(element);
        // Whoever looks at another window comes back to it.
        const onBlur = () => {
            awaited.delete(element);
            renew(element);
        };
        element.addEventListener("blur", onBlur, { once: true });
        return;
    }
    const role = element.getAttribute("role");
    element.setAttribute("role", role ?? "none");
    element.removeAttribute("role");
    if (role !== null) element.setAttribute("role", role);
}

const NAMED_BY_TEXT = "a, button";

// All that is named or described by a text in here.
function namedBy(place: Element) {
    const found: (Element | null | undefined)[] = [
        place.closest(`${NAMED_BY_TEXT}, h1, h2, h3`),
        place.closest("label")?.control,
    ];
    let around: Element | null = place;
    for (let step = 0; around && step < 3; step++, around = around.parentElement) {
        if (!around.id) continue;
        const id = CSS.escape(around.id);
        found.push(...document.querySelectorAll(`[aria-labelledby~="${id}"], [aria-describedby~="${id}"]`));
    }
    return found.filter((element) => element instanceof HTMLElement);
}

const nameOf = (element: Element) => element.ariaLabel ?? spokenText(element);

export function keepNamesFresh() {
    // The button that somebody is on: what it is called now says what pressing it has done.
    let focused: Element | null = null;
    let name = "";
    window.addEventListener("focusin", ({ target }) => {
        focused = (target as Element).matches(NAMED_BY_TEXT) ? (target as Element) : null;
        if (focused) name = nameOf(focused);
    });
    new MutationObserver((changes) => {
        const places = new Set<Element>();
        const renamed = new Set<HTMLElement>();
        const added = changes.flatMap(({ addedNodes }) => [...addedNodes]);
        for (const { type, target } of changes) {
            const element = target instanceof Element ? target : target.parentElement;
            if (element) places.add(element);
            if (type === "attributes") renamed.add(target as HTMLElement);
        }
        for (const place of places) for (const element of namedBy(place)) renamed.add(element);
        for (const element of renamed) {
            // Nobody has met what has just come.
            if (added.some((node) => node.contains(element))) continue;
            renew(element);
            if (element !== focused || nameOf(element) === name) continue;
            name = nameOf(element);
            say(name, element);
        }
    }).observe(document.body, {
        subtree: true,
        childList: true,
        characterData: true,
        attributeFilter: ["aria-label", "aria-labelledby", "aria-describedby"],
    });
}
