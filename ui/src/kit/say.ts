// The program's window tells a screen reader of new elements in here, and not of one whose text has changed.
let region: HTMLElement | null = null;

// Says what a key has done, for those who don't see it.
export function say(text: string) {
    if (!region) {
        region = document.createElement("div");
        region.className = "sr-only";
        region.role = "status";
    }
    // Nothing outside of a modal dialog is heard.
    const place = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document.body;
    if (region.parentElement !== place) place.append(region);
    const message = document.createElement("p");
    message.textContent = text;
    region.replaceChildren(message);
}
