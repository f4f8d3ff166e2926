import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type ElementKind, elementKinds } from "../ui/src/features/slides/kinds";
import { compositions, newElement, newSlide } from "../ui/src/features/slides/parts";
import { viewAddress } from "../ui/src/labels/addresses";
import { Backend } from "./backend";
import { Desktop, startScreen } from "./desktop";
import { storeScript } from "./scripts";

let screen: Awaited<ReturnType<typeof startScreen>>;
let desktop: Desktop;
// Each view, and what is pressed there, one after the other, until its fields are in sight.
let forms: [string, ...string[]][];

beforeAll(async () => {
    screen = await startScreen();
    const backend = await Backend.start({ dataDir: mkdtempSync(join(tmpdir(), "vellamor-test-")) });
    const script = storeScript(backend.dataDir, "Sal", [["Menos sal."]]);
    storeScript(backend.dataDir, "Para leer", [["Menos sal. ".repeat(50)]]);
    const { piece } = await backend.call("editorial.publication_create", { kind: "NEWSLETTER" });
    await backend.call("library.idea_create", { title: "Lunares", summary: "", origin: "MANUAL" });
    const deck = await backend.call("slides.deck_create", { title: "Sal", format_id: "SLIDES_16X9" });
    const slide = newSlide(compositions[0], deck.format);
    const kinds: ElementKind[] = ["TITLE", "BULLETS", "FIGURE", "TABLE", "CHART", "CALLOUT", "SHAPE"];
    slide.elements = kinds.map((kind) => {
        const element = newElement(kind, deck.format);
        if (element.content.type === "CHART")
            Object.assign(element.content, {
                categories: ["a", "b"],
                series: [{ name: "c", values: [1, 2] }],
            });
        return element;
    });
    await backend.call("slides.deck_save", { deck: { ...deck, slides: [slide] } });
    const session = await backend.call("media.dev_fixture_session", { seconds: 3 });
    const film = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: 2e9 },
        aspect: "HORIZONTAL16X9",
        title: "Sal",
    });
    await backend.stop();

    const slides = viewAddress("laminas", { mazo: deck.id });
    forms = [
        ...kinds.map((kind, index): [string, string] => [slides, `${elementKinds[kind].label} ${index + 1}`]),
        [slides, "Lámina"],
        [slides, "Tema"],
        ["/laminas", "Nuevo mazo"],
        [viewAddress("escritorio", { guion: script.id }), "Bloque"],
        [viewAddress("escritorio", { guion: script.id }), "Comentarios"],
        [viewAddress("escritorio", { guion: script.id }), "Ganchos"],
        [viewAddress("escritorio", { guion: script.id }), "Preguntas"],
        [viewAddress("publicaciones", { pieza: piece.id })],
        ["/ideas", "Nueva idea"],
        ["/novedades", "Añadir área"],
        ["/plato"],
        [viewAddress("montaje", { pieza: film.piece.id }), "Subtítulo"],
        [viewAddress("revision", { vista: "fuentes" }), "Añadir", "Referencia manual"],
        [viewAddress("archivo", { pieza: piece.id })],
        ["/marca"],
        ["/perfil"],
        [viewAddress("perfil", { seccion: "voz" })],
        [viewAddress("perfil", { seccion: "lineas" }), "Nueva línea"],
        [viewAddress("perfil", { seccion: "conflictos" }), "Nueva declaración"],
        [viewAddress("ajustes", { seccion: "proveedores" }), "Añadir proveedor"],
    ];
    desktop = new Desktop({ DISPLAY: screen.name, VELLAMOR_DATA_DIR: backend.dataDir });
    await desktop.run(async () => {
        while (!document.querySelector("#contenido h1")) await new Promise(requestAnimationFrame);
    });
});
afterAll(() => {
    desktop.stop();
    screen.stop();
});

async function open([address, ...buttons]: string[]) {
    // Whoever comes from elsewhere finds no dialog open.
    await desktop.run(async (address) => {
        history.pushState({}, "", "/inicio-de-nuevo");
        dispatchEvent(new PopStateEvent("popstate", { state: {} }));
        await new Promise(requestAnimationFrame);
        history.pushState({}, "", address);
        dispatchEvent(new PopStateEvent("popstate", { state: {} }));
    }, address);
    for (const name of buttons)
        await desktop.run(async (name) => {
            const until = performance.now() + 15_000;
            for (;;) {
                const all = [...document.querySelectorAll<HTMLElement>("button, [role=tab]")].filter(
                    (button) => button.checkVisibility() && !button.matches(":disabled"),
                );
                const nameOf = (button: HTMLElement) => (button.ariaLabel || button.textContent || "").trim();
                const tabs = all.filter((button) => button.role === "tab");
                const wanted =
                    [...tabs, ...all].find((button) => nameOf(button) === name) ??
                    all.find((button) => nameOf(button).startsWith(name));
                wanted?.focus();
                wanted?.click();
                if (wanted) return;
                if (performance.now() > until) throw new Error(`no button «${name}»`);
                await new Promise(requestAnimationFrame);
            }
        }, name);
    await desktop.run(async () => {
        const until = performance.now() + 15_000;
        const isWaiting = () => document.querySelector(".vm-loading") || !document.querySelector("h1");
        while (isWaiting() && performance.now() < until) await new Promise(requestAnimationFrame);
        await new Promise((resume) => setTimeout(resume, 200));
    });
}

// Says what became of the field that was typed in last, and gives the next one: that which has the focus, or else its place
// for a click.
const goOn = async () => {
    const FIELDS =
        "input:not([type=checkbox], [type=radio], [type=range], [type=color], [type=file], [role=combobox]), textarea, [contenteditable=true]";
    const root = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document.querySelector("main");
    const isNew = (field: Element | null): field is HTMLElement =>
        field instanceof HTMLElement &&
        field.matches(FIELDS) &&
        !field.matches(":disabled, :read-only:not([contenteditable]), [tabindex='-1'], [data-typed]") &&
        field.checkVisibility();
    const textOf = (field: HTMLElement) => (field as HTMLInputElement).value ?? field.textContent;
    const nameOf = (field: HTMLElement) =>
        field.ariaLabel ?? (field as HTMLInputElement).labels?.[0]?.textContent ?? field.id;

    const last = document.querySelector<HTMLElement>("[data-typed=now]");
    const faults: string[] = [];
    if (last) {
        last.dataset.typed = "";
        // A word of a list goes there from its field.
        // Of a number, the blank says nothing.
        const wanted = last.closest(".vm-parsed") ? /7 ?8/ : /7 8/;
        const isThere = () => wanted.test(`${textOf(last)} ${last.closest(".vm-tags")?.textContent}`);
        // The keys are still on their way.
        const until = performance.now() + 2_000;
        while ((document.activeElement === last || !isThere()) && performance.now() < until)
            await new Promise((resume) => setTimeout(resume, 5));
        const focused = document.activeElement;
        if (!isThere()) faults.push(`«${textOf(last)}» stands in ${nameOf(last)}`);
        const isBack = focused && last.compareDocumentPosition(focused) & Node.DOCUMENT_POSITION_PRECEDING;
        if (isBack && !focused.contains(last))
            faults.push(`${nameOf(last)} leads back to ${focused.outerHTML.slice(0, 99)}`);
    }
    const focused = document.activeElement;
    const next = isNew(focused) ? focused : [...(root?.querySelectorAll(FIELDS) ?? [])].find(isNew);
    if (next) next.dataset.typed = "now";
    return { faults, isOver: !next };
};

// Where the next field is to be clicked, unless it has the focus, after a click a moment later.
const placeOfNext = async (isClicked: boolean) => {
    const field = document.querySelector("[data-typed=now]");
    const until = performance.now() + (isClicked ? 500 : 0);
    while (document.activeElement !== field && performance.now() < until)
        await new Promise(requestAnimationFrame);
    if (!field || document.activeElement === field) return null;
    field.scrollIntoView({ block: "center" });
    const { left, top, width, height } = field.getBoundingClientRect();
    return [left + Math.min(width / 2, 40), top + Math.min(height / 2, 12)] as const;
};

test("in a take, the space bar moves the text and pauses nothing", async () => {
    await open(["/plato", "Para leer"]);
    await desktop.run(() => {
        for (const [label, part] of [
            ["Cámara", "sintética"],
            ["Micrófono", "sintético"],
        ]) {
            const lists = [...document.querySelectorAll("select")];
            const list = lists.find(({ labels }) => labels[0]?.textContent === label);
            const option = [...(list?.options ?? [])].find(({ text }) => text.includes(part));
            if (option) option.selected = true;
            list?.dispatchEvent(new Event("change", { bubbles: true }));
        }
    });
    const placeOf = (name: string) =>
        desktop.run((name) => {
            const buttons = [...document.querySelectorAll("button")];
            const button = buttons.find(({ textContent, ariaBusy }) => textContent === name && !ariaBusy);
            const box = button?.getBoundingClientRect();
            return box && !button?.disabled ? ([box.left + 20, box.top + 10] as const) : null;
        }, name);
    const click = async (name: string) => {
        await expect.poll(() => placeOf(name), { timeout: 20_000 }).not.toBeNull();
        await desktop.click(...((await placeOf(name)) ?? ([0, 0] as const)));
    };
    await click("Comprobar y preparar");
    await expect.poll(() => placeOf("Grabar"), { timeout: 20_000 }).not.toBeNull();
    await desktop.press("Return");
    const isMoving = async () => (await placeOf("Detener texto")) !== null;
    // What has taken the focus of "Grabar" gets it only after a while, and the text waits for picture and sound.
    const runOn = async () => {
        const time = () => desktop.run(() => document.querySelector("[role=timer]")?.textContent);
        const before = await time();
        await expect.poll(time, { timeout: 20_000 }).not.toBe(before);
        await new Promise((resume) => setTimeout(resume, 1_000));
        await expect.poll(isMoving).toBe(true);
    };
    await runOn();
    await desktop.press("space");
    await expect.poll(isMoving).toBe(false);
    await desktop.press("space");
    await expect.poll(isMoving).toBe(true);
    await click("Pausar");
    await click("Reanudar");
    await runOn();
    await desktop.press("space");
    await expect.poll(isMoving).toBe(false);
    expect(await placeOf("Pausar")).not.toBeNull();
    await click("Detener");
    await click("Nueva sesión");
});

test("what is typed in any field stands there, and Tab leads on from it", { timeout: 300_000 }, async () => {
    const lost: string[] = [];
    for (const form of forms) {
        await open(form);
        for (;;) {
            const { faults, isOver } = await desktop.run(goOn);
            lost.push(...faults.map((fault) => `${form.join(" › ")}: ${fault}`));
            if (isOver) break;
            // What comes in above a field moves it away from under the pointer.
            for (let clicks = 0; clicks < 5; ++clicks) {
                const place = await desktop.run(placeOfNext, clicks > 0);
                if (!place) break;
                await desktop.click(...place);
            }
            await desktop.press("7 space 8 Tab");
        }
    }
    expect(lost).toEqual([]);
});
