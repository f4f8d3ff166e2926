import { isInWebview } from "../api/connection";

// The program has one window. A link that is followed with Ctrl or the middle button, as if there were others, opens
// here: left to the window, it would load the whole page anew, without what is being done in it.
export function followLinksHere() {
    if (!isInWebview) return;
    function follow(event: MouseEvent) {
        const { button, ctrlKey, metaKey, shiftKey, altKey } = event;
        const isPlain = button === 0 && !ctrlKey && !metaKey && !shiftKey && !altKey;
        const link = (event.target as Element).closest<HTMLAnchorElement>("a[href]");
        if (isPlain || button === 2 || link?.host !== location.host) return;
        event.preventDefault();
        event.stopImmediatePropagation();
        link.click();
    }
    window.addEventListener("click", follow, { capture: true });
    window.addEventListener("auxclick", follow, { capture: true });
}
