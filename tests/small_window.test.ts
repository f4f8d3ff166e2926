import { existsSync, readdirSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type ViewName, viewAddress } from "../ui/src/labels/addresses";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

const WORD = "Hipogammaglobulinemiatransitoriadelalactanciaconmanifestacionesgastrointestinales";
const TITLE = `Lo que se sabe de la ${WORD} en las personas mayores que viven solas`;

// All but that for developers.
function views() {
    const folder = resolve(import.meta.dirname, "../ui/src/views");
    const names = readdirSync(folder).filter((name) => existsSync(join(folder, name, "index.tsx")));
    return names.filter((name) => name !== "kit").map((name) => viewAddress(name as ViewName));
}

let backend: Backend;
let page: Page;
let addresses: string[];
beforeAll(async () => {
    backend = await Backend.start();
    const line = await backend.call("editorial.line_save", { name: TITLE, audience: "PATIENTS" });
    const project = await backend.call("projects.create", { name: WORD, line_id: line.id });
    const filed = { title: TITLE, project_id: project.id };
    await backend.call("library.idea_create", { title: TITLE, origin: "MANUAL", line_id: line.id });
    await backend.call("evidence.source_add_declared", { title: TITLE, authors: [WORD] });
    const script = await backend.call("editorial.script_create", { ...filed, seed_text: TITLE });
    const deck = await backend.call("slides.deck_create", { ...filed, format_id: "SLIDES_16X9" });
    const { piece } = await backend.call("editorial.publication_create", { ...filed, kind: "CAROUSEL" });
    for (const audience of ["PATIENTS", "PRESS", "CONGRESS"] as const)
        await backend.call("editorial.publication_variant_create", { piece_id: piece.id, audience });
    const session = await backend.call("media.dev_fixture_session", { seconds: 3 });
    const film = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: 2e9 },
        aspect: "HORIZONTAL16X9",
        title: TITLE,
    });
    addresses = [
        ...views(),
        viewAddress("publicaciones", { pieza: piece.id }),
        viewAddress("escritorio", { guion: script.id }),
        viewAddress("laminas", { mazo: deck.id }),
        viewAddress("montaje", { pieza: film.piece.id }),
        viewAddress("revision", { pieza: piece.id }),
        viewAddress("revision", { vista: "fuentes" }),
        viewAddress("archivo", { vista: "kanban" }),
        viewAddress("archivo", { pieza: piece.id }),
    ];
    page = await openPage(backend);
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

// The controls that no scrolling brings into sight as a whole.
function outOfReach() {
    const LEAST = 3;
    const root = document.querySelector("dialog[open]") ?? document.body;
    const isCut = (control: Element) => {
        let { left, right, top, bottom } = control.getBoundingClientRect();
        for (let box = control.parentElement; box; box = box.parentElement) {
            const { overflowX, overflowY, textOverflow, clipPath } = getComputedStyle(box);
            if (clipPath !== "none" && box.clientWidth <= 1) return false;
            const room = box.getBoundingClientRect();
            const isWide = left < room.left - LEAST || right > room.right + LEAST;
            const isHigh = top < room.top - LEAST || bottom > room.bottom + LEAST;
            const endsInDots = textOverflow === "ellipsis";
            if (isWide && !endsInDots && /hidden|clip/.test(overflowX)) return true;
            if (isHigh && /hidden|clip/.test(overflowY)) return true;
            if (endsInDots || /auto|scroll/.test(overflowX + overflowY))
                ({ left, right, top, bottom } = room);
        }
        return false;
    };
    return [...root.querySelectorAll("button, a, input, select, textarea")]
        .filter((control) => control.checkVisibility() && !control.matches(".shell-skip") && isCut(control))
        .map((control) => control.getAttribute("aria-label") ?? control.textContent);
}

// 1366 × 768 enlarged to 150 and to 200 %.
test.for([
    { width: 911, height: 512 },
    { width: 683, height: 384 },
])("in a window of $width × $height every control can be reached, however long the names", async (size) => {
    await page.setViewportSize(size);
    for (const address of addresses) {
        await page.goto(new URL(address, backend.url).href);
        await page.locator("#contenido h1, dialog[open]").first().waitFor();
        await expect.poll(() => page.locator(".vm-loading").count()).toBe(0);
        expect(await page.evaluate(outOfReach), address).toEqual([]);
        if (size.width === 911) await expectAccessible(page);
    }
});
