import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";
import { storeScript, storeSource, writeOthers } from "./scripts";

let backend: Backend;
let page: Page;
beforeAll(async () => {
    backend = await Backend.start();
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

const create = (title: string) =>
    backend.call("editorial.script_create", { title, template_id: "video_corto" });
const blocks = async (id: string) =>
    (await backend.call("store.script", { id })).scenes.flatMap((scene) => scene.blocks);
const sheet = () => page.getByRole("textbox", { name: "Texto del guion" });
const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
};
const openTab = (name: string) => page.getByRole("tab", { name }).click();
const button = (name: string) => page.getByRole("button", { name, exact: true });

test("a script is written, sourced, versioned, approved and exported", { timeout: 120_000 }, async () => {
    const source = storeSource(backend.dataDir, "Sal y presión arterial", "Ruiz");
    page = await openPage(backend, "/escritorio");
    await button("Nuevo guion").first().waitFor();
    await expectAccessible(page);
    await press("Alt+n");
    await page.keyboard.type("Sal y tensión");
    await expectAccessible(page);
    await press("Enter");
    await sheet().waitFor();
    const id = new URL(page.url()).searchParams.get("guion") ?? "";

    // From the title into the text, whose first line is the scene's.
    await page.getByRole("textbox", { name: "Título del guion" }).press("Enter");
    await press("Control+Home", "ArrowDown");
    await page.keyboard.type("La sal sube la tensión.");
    await press("Alt+3", "Alt+f");
    await page.getByRole("dialog").getByRole("textbox").fill("ruiz");
    await expectAccessible(page);
    await button("Elegir Sal y presión arterial").press("Enter");
    // The first one empties the filter.
    await press("Escape", "Escape");
    await expect
        .poll(async () => (await blocks(id))[0])
        .toMatchObject({
            kind: "THESIS",
            text: "La sal sube la tensión.",
            source_ids: [source.id],
        });
    await press("Alt+c");
    await page.keyboard.type("¿En todos?");
    await button("Añadir comentario").click();
    await page.locator('[data-marks="1 fuente · 1 comentario"]').waitFor();
    await expectAccessible(page);

    await openTab("Versiones");
    await page.getByRole("textbox", { name: "Nombre de la versión" }).fill("Antes de aprobar");
    await press("Enter");
    await page.getByText("Antes de aprobar").waitFor();
    await button("Aprobar").click();
    await button("Volver a borrador").waitFor();
    await sheet().getByText("La sal sube").click();
    await press("End");
    await page.keyboard.type(" Mucho.");
    await button("Comparar con el actual").first().click();
    await page.locator("ins", { hasText: "Mucho." }).waitFor();
    await expectAccessible(page);
    await press("Escape");
    // What was approved is another text now.
    await button("Aprobar").waitFor();
    await button("Restaurar").first().click();
    await page.getByRole("dialog").getByRole("button", { name: "Restaurar" }).click();
    await expect.poll(() => sheet().textContent()).not.toContain("Mucho.");
    expect((await blocks(id))[0].text).toBe("La sal sube la tensión.");

    await openTab("Salidas");
    for (const [format, ending] of [
        ["Markdown (.md)", ".md"],
        ["Texto (.txt)", ".txt"],
        ["Word (.docx)", ".docx"],
        ["Locución (.txt)", " (locución).txt"],
    ]) {
        await button(format).click();
        const path = page.locator(".vm-tools").getByText(`/documentos/Sal y tensión${ending}`);
        expect(readFileSync((await path.textContent()) ?? "").length).toBeGreaterThan(20);
    }
    for (const tab of ["Bloque", "Análisis", "Salidas", "Comentarios"]) {
        await openTab(tab);
        await page.getByText("Analizando").waitFor({ state: "detached" });
        await expectAccessible(page);
    }
    await page.close();
});

test("a new script begins below the notes it is made from, and none of a cancelled one stay", async () => {
    page = await openPage(backend, "/escritorio");
    const begin = async () => {
        await button("Nuevo guion").first().click();
        await page.getByRole("dialog").getByLabel("Título").fill("Probióticos");
        return page.getByLabel("Idea o notas de partida");
    };
    await (await begin()).fill("Lo pregunta Carmen Ruiz");
    await button("Cancelar").click();
    const notes = await begin();
    expect(await notes.inputValue()).toBe("");
    await notes.fill("Para la farmacia");
    await button("Crear guion").click();
    await sheet().waitFor();
    await page.keyboard.type("No son para todos.");
    const id = new URL(page.url()).searchParams.get("guion") ?? "";
    await expect
        .poll(async () => (await blocks(id)).slice(0, 2).map(({ kind, text }) => `${kind} ${text}`))
        .toEqual(["NOTE Para la farmacia", "HOOK No son para todos."]);
    await page.close();
});

test("every letter is stored when another script is opened, a version restored or the view left at once", async () => {
    const [first, second] = [await create("Uno"), await create("Dos")];
    page = await openPage(backend, `/escritorio?guion=${first.id}`);
    const write = async (text: string) => {
        await sheet().locator("p").first().click();
        await press("End");
        await page.keyboard.type(text);
    };
    await write("Uno.");
    await press("Alt+g");
    await page.getByRole("dialog").getByRole("button", { name: /^Dos/ }).click();
    await expect.poll(() => sheet().textContent()).not.toContain("Uno.");
    await write("Dos.");
    await page.goBack();
    await expect.poll(() => sheet().textContent()).toContain("Uno.");
    await write(" Y más.");
    await page.getByRole("link", { name: "Ideas" }).click();
    await expect.poll(async () => (await blocks(first.id))[0].text).toBe("Uno. Y más.");
    expect((await blocks(second.id))[0].text).toBe("Dos.");
    await page.close();
});

test("what changes elsewhere joins what is being written, and a text that can't be saved stays in sight", async () => {
    const { id } = await create("Dos a la vez");
    page = await openPage(backend, `/escritorio?guion=${id}`);
    await sheet().locator("p").first().click();
    await page.route("**/rpc/**", (route) =>
        route.request().postData()?.includes("editorial.script_save") ? route.abort() : route.continue(),
    );
    await page.keyboard.type("Aquí.");
    await page.getByText("No se ha podido guardar").waitFor();
    await button("Aprobar").click();
    expect((await backend.call("store.script", { id })).status).toBe("DRAFT");

    await sheet().locator("p").first().click();
    await press("End");
    const stored = await backend.call("store.script", { id });
    stored.scenes[0].blocks[1].text = "En otro sitio.";
    await backend.call("editorial.script_save", { script: stored });
    await expect.poll(() => sheet().textContent()).toContain("En otro sitio.");
    await page.keyboard.type(" Y aquí.");
    await page.unroute("**/rpc/**");
    await button("Reintentar").first().click();
    await expect
        .poll(async () => (await blocks(id)).slice(0, 2).map(({ text }) => text))
        .toEqual(["Aquí. Y aquí.", "En otro sitio."]);
    await page.close();
});

test("two windows that write in one script lose no letter, and both hear of words that gave way", async () => {
    const { id } = storeScript(backend.dataDir, "A la vez", [["Uno", "Dos"]]);
    const pages = await Promise.all([1, 2].map(() => openPage(backend, `/escritorio?guion=${id}`)));
    const write = async (window: number, block: string, text: string) => {
        await pages[window].locator(".sheet p", { hasText: block }).click();
        await pages[window].keyboard.press("End");
        // As fast as people type, so that there are saves in between.
        await pages[window].keyboard.type(text, { delay: 80 });
    };
    const texts = [" y muchas letras que se escriben sin parar", " y otras tantas en el párrafo de al lado"];
    await Promise.all([write(0, "Uno", texts[0]), write(1, "Dos", texts[1])]);
    const seen = (page: Page) =>
        page.locator(".sheet p").evaluateAll((all) => all.map(({ textContent }) => textContent));
    const whole = [`Uno${texts[0]}`, `Dos${texts[1]}`];
    for (const page of pages) await expect.poll(() => seen(page)).toEqual(whole);
    await expect.poll(async () => (await blocks(id)).map(({ text }) => text)).toEqual(whole);

    await Promise.all([write(0, "Uno", ", dice una"), write(1, "Uno", ", dice la otra ventana")]);
    for (const page of pages) await page.getByText(/^Otra ventana ha cambiado/).waitFor();
    for (const page of pages) await page.close();
});

test("a copy that is ready after the user has left doesn't call them back", async () => {
    const { id } = await create("Original");
    page = await openPage(backend, `/escritorio?guion=${id}`);
    await sheet().waitFor();
    let answer = () => {};
    await page.route("**/rpc/**", async (route) => {
        if (route.request().postData()?.includes("editorial.script_duplicate"))
            await new Promise<void>((resume) => {
                answer = resume;
            });
        await route.continue();
    });
    await button("Más acciones con el guion").click();
    await page.getByRole("menuitem", { name: "Duplicar guion" }).click();
    await page.getByRole("link", { name: "Plató" }).click();
    await page.getByRole("tab", { name: "Teleprompter" }).waitFor();
    answer();
    await page.getByText("Guion duplicado").waitFor();
    expect(new URL(page.url()).pathname).toBe("/plato");
    await page.close();
});

test("a script is found wherever it stands among thousands", { timeout: 120_000 }, async () => {
    const first = storeScript(backend.dataDir, "Guion primero", [["Menos sal."]]);
    writeOthers(backend.dataDir, first, 10_000);
    page = await openPage(backend, "/escritorio");
    await page.getByLabel("Buscar guion").fill("primero");
    await page.getByRole("button", { name: /^Guion primero/ }).waitFor();

    await page.goto(backend.page("/publicaciones"));
    await button("Partir de…").click();
    await page.getByRole("radio", { name: "Guion", exact: true }).click();
    await page.getByText(/^Se muestran 200 de 100\d\d\./).waitFor();
    await page.getByLabel("Filtrar por título…").fill("primero");
    await page.getByRole("radio", { name: /^Guion primero/ }).waitFor();

    await page.goto(backend.page("/revision"));
    await page.getByLabel("Buscar una pieza o un guion").fill("primero");
    await page.getByText("Guion primero").waitFor();

    await backend.call("library.onboarding_complete", {});
    await page.goto(backend.page("/"));
    await page.getByLabel("Buscar guion").fill("primero");
    await page.getByRole("link", { name: "Guion primero" }).waitFor();
    await page.close();
});

test("what is said of a text goes when the text is another", async () => {
    const patient = "Caso de Carmen Ruiz Soto, DNI 12345678Z";
    const script = storeScript(backend.dataDir, patient, [["La sal sube la tensión."]]);
    page = await openPage(backend, `/escritorio?guion=${script.id}`);
    const title = page.getByRole("textbox", { name: "Título del guion" });
    const clean = (where = "") =>
        page.getByText(`No se han detectado datos personales${where}`, { exact: true }).waitFor();
    await openTab("Análisis");
    await clean(" en lo que se dice");
    await page.getByText("El título o las notas llevan posibles datos personales").waitFor();
    await title.fill("Sal");
    await clean();

    await openTab("Salidas");
    await button("Texto (.txt)").click();
    await page.getByText("Archivo guardado", { exact: true }).waitFor();
    await title.fill("Sal y tensión");
    await page.getByText("Guardado antes de los últimos cambios").waitFor();
    await title.fill("Sal");
    await page.getByText("Archivo guardado", { exact: true }).waitFor();
});
