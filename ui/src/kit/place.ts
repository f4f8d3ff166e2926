const GAP = 6;
const MARGIN = 8;

type Box = Pick<DOMRect, "left" | "right" | "top" | "bottom">;
type Place = { side?: "above" | "below"; align?: "start" | "centre" | "end" };

// Puts what lies over the page beside its anchor: on the other side where there is no room, and never outside the
// window.
export function place(element: HTMLElement, anchor: Box, { side = "below", align = "start" }: Place = {}) {
    const { offsetWidth: width, offsetHeight: height } = element;
    const above = anchor.top - GAP - height;
    const below = anchor.bottom + GAP;
    const fitsBelow = below + height <= window.innerHeight - MARGIN;
    const isBelow = side === "below" ? fitsBelow || above < MARGIN : above < MARGIN;
    const left = {
        start: anchor.left,
        centre: (anchor.left + anchor.right - width) / 2,
        end: anchor.right - width,
    }[align];
    const top = isBelow ? Math.min(below, window.innerHeight - MARGIN - height) : above;
    element.style.top = `${Math.max(MARGIN, top)}px`;
    element.style.left = `${Math.max(MARGIN, Math.min(left, window.innerWidth - MARGIN - width))}px`;
}
