import { type RefObject, useEffect } from "react";
import { bridge } from "../api/connection";

// The program's window tells a screen reader of new elements in a region that it knows already, and of nothing else:
// not of a text that changes, and not of a region that comes with its text. So whatever is told is told by this one.

// All that the page says by itself, as it is usually written.
const SPEAKING = "[role=status], [role=alert], [aria-live]";

// In milliseconds. What has the focus by then is told first, and of what changes again only the last is told.
const AFTER_KEYS = 150;
const UNTIL_SETTLED = 500;
// Nobody is interrupted while he types.
const AFTER_TYPING = 900;
const AT_ONCE = 2_000;
// A screen reader asks for a message only after it was told of it.
const LIFETIME = 5_000;

type Message = { due: number; text: () => string };

const waiting = new Map<unknown, Message>();
const told = new WeakMap<Element, string>();
let typedAt = Number.NEGATIVE_INFINITY;
let timer: ReturnType<typeof setTimeout> | undefined;

// Says what a key has done, for those who don't see it. Of what one source says in a row, only the last is told.
export function say(text: string | (() => string), source: unknown = say) {
    wait(source, AFTER_KEYS, typeof text === "string" ? () => text : text);
}

function wait(source: unknown, time: number, text: () => string) {
    waiting.set(source, { due: performance.now() + time, text });
    plan();
}

function plan() {
    clearTimeout(timer);
    if (waiting.size === 0) return;
    const next = Math.min(...[...waiting.values()].map(({ due }) => due));
    timer = setTimeout(tell, Math.max(next, typedAt + AFTER_TYPING) - performance.now());
}

// What a state and the button that has changed it both say.
let last = { text: "", source: null as unknown, at: 0 };

function tell() {
    const now = performance.now();
    const news: string[] = [];
    for (const [source, { due, text }] of typedAt + AFTER_TYPING > now ? [] : waiting) {
        if (due > now) continue;
        waiting.delete(source);
        const said = text();
        const isRepeated = said === last.text && source !== last.source && now - last.at < AT_ONCE;
        if (!said || isRepeated) continue;
        last = { text: said, source, at: now };
        news.push(said);
    }
    // A screen reader asks the window for its message only after it was told of it, when the next one has taken its
    // place.
    if (bridge && news.length > 0) bridge.say(news.map(ended).join(" "));
    else news.forEach(sayInPage);
    plan();
}

function sayInPage(text: string) {
    const message = document.createElement("p");
    message.textContent = text;
    regionInSight().append(message);
    setTimeout(() => message.remove(), LIFETIME);
}

// One for the page, and one for each dialog: nothing outside of a modal dialog is heard, nor a region that has moved
// into one. What is said stands in a tree of its own, so that whoever searches the page finds each text once.
const regions = new WeakMap<Element, HTMLElement>();

function regionInSight() {
    const place = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document.body;
    const known = regions.get(place);
    if (known) return known;
    const host = document.createElement("div");
    host.className = "sr-only";
    const region = document.createElement("div");
    region.ariaLive = "polite";
    host.attachShadow({ mode: "closed" }).append(region);
    place.append(host);
    regions.set(place, region);
    return region;
}

// As it is read aloud: with a pause between its parts, and with what can be done about it.
export const spokenText = (element: Element, without = "") =>
    textOf(element, `[aria-hidden=true], [hidden]${without && `, ${without}`}`).trim();

function textOf(element: Element, without: string): string {
    let text = "";
    for (const part of element.childNodes) {
        if (part instanceof Text) text += part.data;
        if (!(part instanceof HTMLElement) || part.matches(without)) continue;
        const inner = textOf(part, without);
        if (!inner.trim()) text += inner;
        else if (part.matches("button:not([role=row] *)")) text = `${ended(text)} Botón «${inner.trim()}». `;
        else if (part.matches("b, strong, em, i, mark, a")) text += inner;
        else if (part.matches("span, small, time, code")) text += ` ${inner} `;
        else text = `${ended(text)} ${ended(inner)} `;
    }
    return text.replace(/\s+/g, " ");
}

const ended = (text: string) => text.trim().replace(/[^.,:;!?…]$/u, "$&.");

// By the time that a field's error is told, another field may have the focus.
function subjectOf(region: Element) {
    const id = region.querySelector("[id]")?.id;
    const field = id && document.querySelector<HTMLInputElement>(`[aria-describedby~="${CSS.escape(id)}"]`);
    const label = field ? field.labels?.[0]?.textContent : null;
    return label ? `${label}: ` : "";
}

function tellLater(region: Element) {
    wait(region, region.role === "alert" ? AFTER_KEYS : UNTIL_SETTLED, () => {
        if (!region.isConnected || !region.checkVisibility()) return "";
        const text = subjectOf(region) + spokenText(region);
        if (text === told.get(region)) return "";
        told.set(region, text);
        return text;
    });
}

// Tells what the page's own regions say, each thing once. What comes together with more, such as a view or a dialog, is
// read there, and what stands in [data-told] is told by whoever shows it.
export function tellChanges() {
    function take(region: Element, isNew: boolean) {
        region.ariaLive = "off";
        if (region.closest("[data-told]")) return;
        if (isNew) tellLater(region);
        else told.set(region, subjectOf(region) + spokenText(region));
    }
    function onAdded(node: Node) {
        if (!(node instanceof Element)) return;
        const all = node.textContent.length;
        for (const region of [node, ...node.querySelectorAll(SPEAKING)])
            if (region.matches(SPEAKING)) take(region, region.textContent.length * 2 > all);
    }
    new MutationObserver((changes) => {
        for (const { target, addedNodes } of changes) {
            const element = target instanceof Element ? target : target.parentElement;
            const region = element?.closest(SPEAKING);
            if (region) take(region, true);
            else addedNodes.forEach(onAdded);
        }
    }).observe(document.body, { subtree: true, childList: true, characterData: true });
    window.addEventListener("input", () => (typedAt = performance.now()), { capture: true, passive: true });
}

// What filters a list, unlike what writes something.
const FILTERS = "select, search input, [role=combobox], [role=radio], [role=switch]";

// Tells whoever filters a list what is left of it.
export function useToldResult(list: RefObject<HTMLElement | null>, text: string) {
    useEffect(() => {
        const focused = document.activeElement;
        // What stands in another pane shows one of them.
        const paneOf = (element: Element | null) => element?.closest(".vm-split__pane");
        if (focused?.matches(FILTERS) && paneOf(focused) === paneOf(list.current)) say(text);
    }, [list, text]);
}
