import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, listen, openPage } from "./browser";

let backend: Backend;
let page: Page;
beforeAll(async () => {
    backend = await Backend.start();
    page = await openPage(backend, "/kit");
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});
beforeEach(async () => {
    await page.goto(new URL("/kit", backend.url).href);
});

const open = (tab: string) => page.getByRole("tab", { name: tab, exact: true }).click();
const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
};
const focused = () =>
    page.evaluate(() => document.activeElement?.textContent || document.activeElement?.ariaLabel);

test("what lies over the page closes one by one, and gives the focus back", async () => {
    await open("Valores");
    await page.getByRole("button", { name: "Nuevo proyecto" }).press("Enter");
    const dialog = page.getByRole("dialog", { name: "Nuevo proyecto" });
    await dialog.getByRole("textbox", { name: "Nombre" }).fill("Sal");
    await dialog.getByRole("combobox", { name: "Especialidad" }).click();
    await page.getByRole("option", { name: "Pediatría" }).waitFor();
    await expectAccessible(page);
    await press("Escape");
    await page.getByRole("listbox").waitFor({ state: "hidden" });
    // The palette would take the dialog with it, and what was typed.
    await press("Control+k");
    expect(await dialog.getByRole("textbox", { name: "Nombre" }).inputValue()).toBe("Sal");
    await press("Escape");
    await dialog.waitFor({ state: "detached" });
    await expect.poll(focused).toBe("Nuevo proyecto");
    await press("Enter");
    await dialog.getByRole("textbox", { name: "Nombre" }).press("Enter");
    await dialog.waitFor({ state: "detached" });
});

test("a double click asks for one thing, however fast it is done", async () => {
    await open("Datos");
    const create = page.getByRole("button", { name: "Crear un proyecto" });
    const isRefused = (detail: number) =>
        create.evaluate(
            (button, detail) =>
                !button.dispatchEvent(new MouseEvent("click", { detail, bubbles: true, cancelable: true })),
            detail,
        );
    expect(await isRefused(1)).toBe(false);
    await page.getByText("Último cambio: project ").waitFor();
    await create.and(page.locator(":not([aria-busy])")).waitFor();
    expect(await isRefused(2)).toBe(true);
    expect(await isRefused(1)).toBe(false);
});

test("no second Enter decides anything, however long it takes", async () => {
    await open("Datos");
    for (const pause of [100, 700]) {
        await page.getByRole("button", { name: "Devolver", exact: true }).focus();
        await press("Enter");
        await page.getByText("Devuelta", { exact: true }).waitFor();
        await page.waitForTimeout(pause);
        await press("Enter");
        expect(await page.getByText("Aprobada", { exact: true }).count()).toBe(0);
        await page.getByRole("button", { name: "Volver a empezar" }).click();
    }
    await page.getByRole("button", { name: "Dar el visto bueno" }).press("Enter");
    await page.getByText("Aprobada", { exact: true }).waitFor();
});

test("what went wrong is told where it was begun, and in no other dialog or view", async () => {
    await open("Datos");
    await page.getByRole("button", { name: "Abrir uno que no existe" }).click();
    const notice = page.getByRole("region", { name: "Avisos", exact: true }).getByRole("alert");
    await notice.waitFor();
    await open("Valores");
    await page.getByRole("button", { name: "Nuevo proyecto" }).click();
    await page.getByRole("dialog", { name: "Nuevo proyecto" }).waitFor();
    expect(await notice.count()).toBe(0);
    await press("Escape");
    await notice.waitFor();
    await page.getByRole("link", { name: "Ideas" }).click();
    await notice.waitFor({ state: "detached" });
    await page.goBack();
    await notice.waitFor();
});

test("a menu is worked with the keys alone", async () => {
    await open("Trabajo");
    await page.getByRole("textbox", { name: "Nombre" }).fill("Sal y tensión");
    await page.getByRole("button", { name: "Más acciones" }).press("Enter");
    await expect.poll(focused).toContain("Deshacer");
    await expectAccessible(page);
    // To the next one, round to the last, and by its first letter.
    await press("ArrowDown", "ArrowUp", "ArrowUp");
    expect(await focused()).toContain("Eliminar");
    await press("m");
    expect(await focused()).toContain("Mostrar las guías");
    await press("Enter");
    await page.getByRole("button", { name: "Mostrar las guías", pressed: true }).waitFor();
    // Beside a field the letter would be a text.
    await press("u");
    await page.getByRole("button", { name: "Mostrar las guías", pressed: false }).waitFor();
    await page.getByRole("textbox", { name: "Nombre" }).press("u");
    await page.getByRole("button", { name: "Mostrar las guías", pressed: false }).waitFor();
});

test("a view that is left in the middle of a word has lost nothing, nor its steps", async () => {
    const { id } = await backend.call("projects.default");
    const stored = async () => (await backend.call("projects.get", { id })).name;
    await open("Trabajo");
    const name = page.getByRole("textbox", { name: "Nombre" });
    await name.fill("Vacunación");
    await name.pressSequentially(" en emb");
    await page.getByRole("link", { name: "Ideas" }).click();
    await expect.poll(stored).toBe("Vacunación en emb");
    // Somebody else changes another part of it meanwhile.
    await backend.call("projects.update", { id, patch: { description: "De otro sitio" } });
    await page.goBack();
    await expect
        .poll(() => page.getByRole("textbox", { name: "Descripción" }).inputValue())
        .toBe("De otro sitio");
    expect(await name.inputValue()).toBe("Vacunación en emb");
    await page.getByRole("button", { name: "Deshacer" }).click();
    await expect.poll(stored).not.toContain("emb");
    expect(await page.getByRole("textbox", { name: "Descripción" }).inputValue()).toBe("De otro sitio");
});

test("thousands of rows are sorted, selected and found again", async () => {
    await open("Listas");
    const table = page.getByRole("grid", { name: "Fuentes" });
    await table.getByRole("button", { name: "Citas" }).click();
    await table.getByRole("button", { name: "Citas" }).click();
    const first = table.locator("[data-index='0']");
    await expect.poll(() => first.textContent()).toContain("1999");
    await first.click();
    await press("Shift+End");
    await page.getByRole("button", { name: "Acciones de la selección" }).click();
    await page.getByRole("menuitem", { name: "Copiar 10.000 fuentes" }).waitFor();
    await press("Escape");
    await table.locator("[data-index]").first().click();
    await table.getByText("Café", { exact: false }).first().click({ button: "right" });
    await page.getByRole("menuitem", { name: "Copiar 1 fuente" }).waitFor();
    await expectAccessible(page);
    await press("Escape");

    await page.getByRole("textbox", { name: "Filtrar fuentes" }).fill("cafe");
    await page.getByRole("heading", { name: "2000 fuentes" }).waitFor();
    await table.evaluate((area) => area.scrollTo(0, 20_000));
    await page.getByRole("link", { name: "Ideas" }).click();
    await page.getByRole("heading", { name: "Ideas", level: 1 }).waitFor();
    await page.goBack();
    await expect.poll(() => table.evaluate((area) => area.scrollTop)).toBe(20_000);
    await page.getByRole("heading", { name: "2000 fuentes" }).waitFor();
});

test("a list of thousands is one stop for the keyboard, and keeps the row that was chosen", async () => {
    await open("Listas");
    const list = page.getByRole("region", { name: "Fuentes por orden de llegada" });
    await list.getByRole("button").first().focus();
    await press("ArrowDown", "ArrowDown", "Enter");
    const chosen = list.locator("[aria-current]");
    const name = await chosen.textContent();
    await press("End");
    await expect.poll(() => list.evaluate((area) => area.scrollTop)).toBeGreaterThan(100_000);
    expect(await focused()).not.toBe(name);
    await press("Tab");
    await expect
        .poll(focused)
        .toContain(await page.getByRole("article").first().getByRole("button").first().textContent());
    await list.evaluate((area) => area.scrollTo(0, 50_000));
    expect(await chosen.count()).toBe(0);
    await press("Shift+Tab", "Home", "ArrowDown", "ArrowDown");
    await expect.poll(focused).toBe(name);
});

test("cards move between columns without a mouse", async () => {
    await open("Listas");
    await page.getByRole("button", { name: "Mover Sal oculta" }).focus();
    const told = await listen(page);
    await press("Space");
    await expect.poll(told).toContain("Has cogido Sal oculta.");
    await press("ArrowRight");
    await expect.poll(told).toContain("Sal oculta está en Guion.");
    await press("Space");
    await page.getByRole("region", { name: "Guion" }).getByText("Sal oculta").waitFor();
    await page.getByRole("region", { name: "Ideas" }).getByText("Sal oculta").waitFor({ state: "detached" });
});

test("what changes is told once, and by name", async () => {
    await open("Avisos y estados");
    const told = await listen(page);
    await page.getByRole("button", { name: "Hecho", exact: true }).click();
    await expect.poll(told).toEqual(["Clave guardada. No se volverá a mostrar."]);
    await open("Listas");
    const search = page.getByRole("textbox", { name: "Filtrar fuentes" });
    await search.pressSequentially("sal", { delay: 50 });
    const left = await page.getByRole("grid", { name: "Fuentes" }).getAttribute("aria-rowcount");
    await expect.poll(told).toEqual([expect.any(String), `Fuentes: ${Number(left) - 1}`]);
    await search.fill("nada se llama así");
    await expect.poll(async () => (await told()).at(-1)).toBe("Fuentes: 0");
    await open("Valores");
    await page.getByRole("textbox", { name: "Tamaño" }).fill("99");
    await press("Tab");
    await expect.poll(async () => (await told()).at(-1)).toBe("Tamaño: Entre 0 y 20.");
    await page.getByRole("button", { name: "Nuevo proyecto" }).press("Enter");
    const dialog = page.getByRole("dialog");
    await dialog.getByRole("textbox", { name: "Empieza el" }).fill("nunca");
    await press("Tab");
    await expect.poll(async () => (await told()).at(-1)).toBe("Empieza el: Escribe un día, como 1/3/2026.");
});

test("a row says what it is and where it stands", async () => {
    await open("Listas");
    const row = page
        .getByRole("region", { name: "Fuentes por orden de llegada" })
        .getByRole("button")
        .first();
    await row.focus();
    await press("ArrowDown");
    const description = await page.evaluate(() => {
        const id = document.activeElement?.getAttribute("aria-describedby") ?? "";
        return document.getElementById(id)?.ariaLabel;
    });
    expect(description).toMatch(/^2 de \d+$/);
    await page.getByRole("grid", { name: "Fuentes" }).press("ArrowDown");
    const active = await page.getByRole("grid", { name: "Fuentes" }).getAttribute("aria-activedescendant");
    expect(await page.locator(`[id="${active}"]`).getAttribute("aria-label")).toMatch(/\. /);
    await expectAccessible(page);
});

test("values are read as people write them", async () => {
    await open("Valores");
    const cases = [
        ["Tamaño", "3,25", "3,25"],
        ["Entrada", "1:2:3.5", "01:02:03,500"],
        ["Publicar el", "5/4/26", "05/04/2026"],
        ["Color", "F00", "#ff0000"],
    ];
    for (const [label, typed, expected] of cases) {
        const field = page.getByRole("textbox", { name: label, exact: true });
        await field.fill(typed);
        await field.press("Tab");
        expect(await field.inputValue(), typed).toBe(expected);
    }
    await page.getByRole("textbox", { name: "Tamaño" }).fill("99");
    await press("Tab");
    await page.getByText("Entre 0 y 20.").waitFor();
    expect(await page.getByRole("textbox", { name: "Tamaño" }).inputValue()).toBe("99");
    await page.getByRole("textbox", { name: "Publicar el" }).fill("31/2/2026");
    await press("Tab");
    await page.getByText("Escribe un día, como 1/3/2026.").waitFor();
    await page.getByRole("button", { name: "Elegir en el calendario" }).press("Enter");
    await page.getByRole("gridcell", { name: "5 abr 2026", exact: true }).waitFor();
    await expectAccessible(page);
    await press("ArrowRight", "PageDown", "Enter");
    await expect
        .poll(() => page.getByRole("textbox", { name: "Publicar el" }).inputValue())
        .toBe("06/05/2026");
});

test("a player moves by frames, marks a stretch and plays it", async () => {
    await open("Sonido e imagen");
    const player = page.getByRole("group", { name: "Grabación de prueba" });
    await player.getByText("/ 00:30").waitFor();
    await player.getByRole("slider", { name: "Posición" }).focus();
    await press("ArrowRight", "i", "ArrowRight", "o");
    await page.getByText("Entrada 1 · salida 2").waitFor();
    await press("Home", "l");
    await player.getByRole("button", { name: "Pausar" }).waitFor();
    await expect
        .poll(() => player.locator("video").evaluate((video: HTMLVideoElement) => video.currentTime))
        .toBeGreaterThan(0.2);
    await press("k");
    await player.getByRole("button", { name: "Reproducir" }).waitFor();
    // What lies over it has the keys.
    await player.getByRole("button", { name: "Velocidad" }).press("Enter");
    await player.getByRole("menu").waitFor();
    await press("l", "Escape");
    await player.getByRole("menu").waitFor({ state: "hidden" });
    expect(await player.getByRole("button", { name: "Pausar" }).count()).toBe(0);
});

test("notices cover nothing that can be pressed", async () => {
    await open("Avisos y estados");
    for (const name of ["Hecho", "Atención", "Bloqueo"])
        await page.getByRole("button", { name, exact: true }).click();
    await page.getByRole("region", { name: "Avisos", exact: true }).getByText("Envío detenido").waitFor();
    const covered = await page.evaluate(() =>
        [...document.querySelectorAll<HTMLElement>("main button, header button, .status button, nav a")]
            .filter((control) => {
                control.scrollIntoView({ block: "nearest" });
                const { left, top, width, height } = control.getBoundingClientRect();
                const above = document.elementFromPoint(left + width / 2, top + height / 2);
                return above?.closest(".vm-toast");
            })
            .map((control) => control.textContent),
    );
    expect(covered).toEqual([]);
});

test("a job that fails while nobody looks is told, and marked until somebody does", async () => {
    await backend.request("dev.pause", { title: "Exportar vídeo", seconds: 4, fails: true });
    await page.getByText("Exportar vídeo: no se ha podido terminar").waitFor();
    await page.getByRole("button", { name: "1 tarea con error" }).click();
    await page.getByRole("region", { name: "Tareas" }).getByText("Con error").waitFor();
    await page.getByRole("button", { name: "Sin tareas en curso", exact: true }).waitFor();
});

test("everything holds in a narrow window", async () => {
    await page.setViewportSize({ width: 580, height: 800 });
    for (const tab of ["Controles", "Valores", "Listas", "Trabajo", "Sonido e imagen", "Avisos y estados"]) {
        await open(tab);
        const wide = await page
            .locator(".vm-page__body")
            .first()
            .evaluate((body) => body.scrollWidth - body.clientWidth);
        expect(wide, tab).toBeLessThanOrEqual(0);
    }
    await open("Listas");
    const table = page.getByRole("grid", { name: "Fuentes" });
    await table.evaluate((area) => area.scrollTo(10_000, 0));
    const end = (part: Locator) => part.evaluate((element) => element.getBoundingClientRect().right);
    expect(await end(table.locator("[data-index='0'] > :last-child"))).toBe(
        await end(table.getByRole("columnheader").last()),
    );
    await page.setViewportSize({ width: 1280, height: 800 });
});
