import { useEffect, useRef, useState } from "react";
import { Keys } from "./Key";
import { place } from "./place";
import { isReachedByKeys } from "./presses";
import "./tooltip.css";

const DELAY = 400;
// Whoever moves on to the next control within this time has the tooltips in mind and need not wait again.
const GRACE = 150;

type Shown = { anchor: Element; text: string; shortcut?: string };

// The attributes that give an element a tooltip: <button {...tooltip("Deshacer", "Ctrl Z")}>
export function tooltip(text: string, shortcut?: string) {
    return { "data-tooltip": text, "data-shortcut": shortcut };
}

function isCut(element: HTMLElement) {
    const { textOverflow, webkitLineClamp } = getComputedStyle(element);
    return (
        (textOverflow === "ellipsis" && element.scrollWidth > element.clientWidth) ||
        (webkitLineClamp !== "none" && element.scrollHeight > element.clientHeight)
    );
}

// What has a tooltip, or a text that ends in "…" for want of room.
function anchorOf({ target }: Event) {
    if (!(target instanceof HTMLElement || target instanceof SVGElement)) return null;
    const told = target.closest<HTMLElement>("[data-tooltip]");
    if (told) return told;
    for (
        let element = target.closest<HTMLElement>(":not(svg, svg *)");
        element;
        element = element.parentElement
    )
        if (isCut(element)) return element.title ? null : element;
    return null;
}

// In a field for text, the cursor reaches the rest.
function textOf(anchor: HTMLElement) {
    if (anchor instanceof HTMLSelectElement) return anchor.selectedOptions[0]?.text;
    // biome-ignore lint/performance/useDomNodeTextContent: it would join what stands side by side to one word
    return anchor.innerText;
}

// The one tooltip of the page. That it is shared keeps lists with hundreds of buttons light.
export function TooltipLayer() {
    const bubble = useRef<HTMLDivElement>(null);
    const [shown, setShown] = useState<Shown | null>(null);

    useEffect(() => {
        let anchor: HTMLElement | null = null;
        let timer: ReturnType<typeof setTimeout>;
        let isOpen = false;
        let closedAt = Number.NEGATIVE_INFINITY;

        function close() {
            clearTimeout(timer);
            if (isOpen) closedAt = performance.now();
            isOpen = false;
            setShown(null);
        }

        function open(next: HTMLElement) {
            const { tooltip: text = textOf(next), shortcut } = next.dataset;
            if (!text) return;
            isOpen = true;
            setShown({ anchor: next, text, shortcut });
        }

        function onPointerOver(event: Event) {
            const next = anchorOf(event);
            if (next === anchor) return;
            anchor = next;
            const isFollowing = isOpen || performance.now() - closedAt < GRACE;
            close();
            if (next) timer = setTimeout(() => open(next), isFollowing ? 0 : DELAY);
        }

        function onFocusIn(event: Event) {
            const next = anchorOf(event);
            close();
            if (next && isReachedByKeys(next)) open(next);
        }

        const listening = new AbortController();
        const options = { capture: true, signal: listening.signal };
        document.addEventListener("pointerover", onPointerOver, options);
        document.addEventListener("focusin", onFocusIn, options);
        for (const type of ["focusout", "pointerdown", "keydown", "scroll"])
            document.addEventListener(type, close, options);
        document.documentElement.addEventListener("pointerleave", close, options);
        return () => {
            listening.abort();
            clearTimeout(timer);
        };
    }, []);

    useEffect(() => {
        const element = bubble.current;
        if (!shown || !element) return;
        // As a popover it lies over everything, modal dialogs included.
        element.showPopover();
        place(element, shown.anchor.getBoundingClientRect(), { side: "above", align: "centre" });
        return () => element.hidePopover();
    }, [shown]);

    return (
        // Anchors say the same in their name or description.
        <div ref={bubble} popover="manual" className="vm-tooltip" aria-hidden>
            {shown?.text}
            {shown?.shortcut && (
                <>
                    {" "}
                    <Keys>{shown.shortcut}</Keys>
                </>
            )}
        </div>
    );
}
