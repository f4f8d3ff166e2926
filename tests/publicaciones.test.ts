import { readdirSync, readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { toDraft, toSaved } from "../ui/src/views/publicaciones/editor/draft";
import { measure } from "../ui/src/views/publicaciones/text/measure";
import { AiProvider } from "./ai_provider";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";
import { storeScript, storeSource } from "./scripts";

let provider: AiProvider;
let backend: Backend;
let page: Page;
beforeAll(async () => {
    provider = await AiProvider.start();
    backend = await Backend.start({ environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } });
    const [{ config, task_models }] = await backend.call("ai.providers");
    await backend.call("ai.provider_save", { ...config, task_models, base_url: provider.url });
    await backend.call("ai.key_set", { provider_id: config.id, key: "clave-de-prueba" });
    page = await openPage(backend, "/publicaciones");
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    await provider.stop();
});

const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
const tab = (name: string) => page.getByRole("tab", { name }).click();
const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
};
const opened = () => new URL(page.url()).searchParams.get("pieza") ?? "";
const stored = () => backend.call("editorial.publication_get", { piece_id: opened() });
const texts = async () => (await stored()).units.map(({ text }) => text);
const goTo = (path: string) => page.goto(new URL(path, backend.url).href);

test("a thread is made of a script, edited by keyboard, sourced, varied, copied and exported", {
    timeout: 120_000,
}, async () => {
    storeScript(backend.dataDir, "Sal y tensión", [
        ["La sal puede subir la tensión. No en todos igual.", "Niños: 3 g\nAdultos: 5 g"],
    ]);
    const source = storeSource(backend.dataDir, "Sal y presión arterial", "Ruiz");
    await page.getByText("Aún no tienes publicaciones").waitFor();
    await expectAccessible(page);
    await press("Alt+n");
    await page.getByLabel("Tipo de pieza").selectOption("Hilo");
    await page.getByRole("radio", { name: "Guion", exact: true }).click();
    await page.getByRole("radio", { name: "Sal y tensión" }).check();
    await expectAccessible(page);
    await press("Enter");
    await field("Texto de Elemento 1").waitFor();
    // Short paragraphs share a part, until somebody parts them.
    expect(await texts()).toEqual([
        "La sal puede subir la tensión. No en todos igual.\n\nNiños: 3 g\nAdultos: 5 g",
    ]);
    const doses = "Niños: 3 g\nAdultos: 5 g";
    await field("Texto de Elemento 1").focus();
    await press("Control+End");
    for (let letter = 0; letter < doses.length; letter++) await press("ArrowLeft");
    await press("Alt+p");
    await field("Texto de Elemento 1").fill("La sal puede subir la tensión. No en todos igual.");
    await expect.poll(texts).toEqual(["La sal puede subir la tensión. No en todos igual.", doses]);

    await field("Texto de Elemento 1").focus();
    await press("Control+Home");
    for (let letter = 0; letter < "La sal puede subir la tensión.".length; letter++)
        await press("ArrowRight");
    await press("Alt+p");
    await page.keyboard.type("Pero ");
    await expect
        .poll(texts)
        .toEqual(["La sal puede subir la tensión.", "Pero No en todos igual.", "Niños: 3 g\nAdultos: 5 g"]);
    await press("Alt+ArrowDown", "Control+z", "Control+z", "Control+z");
    await expect
        .poll(texts)
        .toEqual(["La sal puede subir la tensión. No en todos igual.", "Niños: 3 g\nAdultos: 5 g"]);
    await field("Texto de Elemento 2").focus();
    await press("Alt+u", "Control+z", "Control+Enter");
    await page.keyboard.type("👇 Míralo");
    await expect.poll(async () => (await texts()).length).toBe(3);

    // Beside the text, the keys belong to the field that one is in.
    await field("Título de trabajo").focus();
    await press("End");
    await page.keyboard.type(" alta");
    await press("Control+z", "Control+z", "Control+Enter", "Alt+ArrowDown");
    expect(await field("Título de trabajo").inputValue()).toBe("Sal y tensión");
    expect(await texts()).toHaveLength(3);
    // And those of the text to the text.
    await page.keyboard.type(" alta");
    await field("Texto de Elemento 3").focus();
    await press("Control+z");
    await expect.poll(async () => (await texts())[2]).not.toBe("👇 Míralo");
    await press("Control+y");
    await expect.poll(async () => (await texts())[2]).toBe("👇 Míralo");
    expect(await field("Título de trabajo").inputValue()).toBe("Sal y tensión alta");
    await field("Título de trabajo").fill("Sal y tensión");
    // The mouse leaves the caret in another part than the one whose tool it presses.
    await field("Texto de Elemento 1").focus();
    await field("Texto de Elemento 3").hover();
    await button("Eliminar Elemento 3").click();
    await page.getByRole("dialog", { name: "¿Eliminar Elemento 3?" }).getByText("👇 Míralo").waitFor();
    await press("Escape");
    await field("Texto de Elemento 3").focus();

    await press("Alt+f");
    await page.getByRole("dialog").getByRole("textbox").fill("ruiz");
    await expectAccessible(page);
    await button("Elegir Sal y presión arterial").press("Enter");
    await button("Hecho").click();
    await tab("Referencias");
    await button("Insertar cita corta").click();
    await expect
        .poll(async () => (await stored()).units[2])
        .toMatchObject({ text: "👇 Míralo (Ruiz, Revista Ejemplo 2024)", source_ids: [source.id] });
    for (const name of ["Referencias", "Voz y claridad", "Revisión", "Versiones", "Plataforma"]) {
        await tab(name);
        await expectAccessible(page);
    }

    await button("Copiar").click();
    await page.getByText("Borrador copiado al portapapeles").waitFor();
    expect(await page.evaluate(() => navigator.clipboard.readText())).toContain("Adultos: 5 g\n2/4");
    await press("Alt+x");
    await page.getByText("Borrador de trabajo: falta la firma de revisión").waitFor();
    await expectAccessible(page);
    for (const name of ["Texto (.txt)", "Markdown (.md)", "Word (.docx)"]) {
        const ending = name.slice(name.indexOf(".") + 1, -1);
        await button(name).click();
        const path = page.locator(".mono", { hasText: `Sal y tensión (Hilo)-BORRADOR.${ending}` });
        await path.waitFor();
        expect(readFileSync((await path.textContent()) ?? "").length).toBeGreaterThan(100);
    }
    await press("Escape");

    const original = opened();
    await press("Alt+v");
    await page.getByLabel("Audiencia de la variante").selectOption("Pacientes");
    await expectAccessible(page);
    await button("Crear variante").click();
    await expect.poll(opened).not.toBe(original);
    await page.getByRole("navigation", { name: "Original y variantes" }).waitFor();
    await field("Texto de Elemento 1").fill("La sal sube la tensión un 20 %.");
    await button("Enviar a revisión").click();
    await page.getByText("La variante cambia cifras, cautelas").first().waitFor();
    await page.getByText("La adaptación contiene cifras").first().waitFor();
    await expectAccessible(page);
});

test("whatever was typed is there, however one leaves", { timeout: 60_000 }, async () => {
    await goTo("/publicaciones?nueva=x");
    const text = field("Texto de Texto");
    await text.fill("Uno");
    await press("Alt+l");
    const link = page.getByRole("link", { name: "Post de X sin título" });
    await link.waitFor();
    await link.click();
    expect(await text.inputValue()).toBe("Uno");
    await press("Control+End");
    await text.press("End");
    await page.keyboard.type(" dos");
    await page.getByLabel("Red", { exact: true }).fill("LinkedIn");
    await page.keyboard.press("Enter");
    await page.getByText("/ 3000 caracteres").first().waitFor();
    expect(await texts()).toEqual(["Uno dos"]);

    // A day that is set in the calendar isn't undone by the next letter.
    const { piece, script_id } = await stored();
    await text.press("End");
    await page.keyboard.type(" tres");
    await expect.poll(texts).toEqual(["Uno dos tres"]);
    const script = await backend.call("store.script", { id: script_id });
    script.scenes[0].blocks[0].text = "Uno dos tres cuatro";
    await backend.call("editorial.script_save", { script });
    await expect.poll(() => text.inputValue()).toBe("Uno dos tres cuatro");
    expect((await stored()).piece.id).toBe(piece.id);
});

test("a question about a part goes with it when another window removes that", async () => {
    await goTo("/publicaciones?nueva=hilo");
    await field("Texto de Elemento 1").fill("Queda");
    const second = field("Texto de Elemento 2");
    await second.fill("Sobra");
    await expect.poll(texts).toContain("Sobra");
    await button("Eliminar Elemento 2").click();
    const question = page.getByRole("dialog", { name: "¿Eliminar Elemento 2?" });
    await question.getByText("Sobra").waitFor();
    const { script_id, units } = await stored();
    const script = await backend.call("store.script", { id: script_id });
    for (const scene of script.scenes) scene.blocks = scene.blocks.filter(({ text }) => text !== "Sobra");
    script.scenes = script.scenes.filter(({ blocks }) => blocks.length > 0);
    await backend.call("editorial.script_save", { script });
    await page.getByRole("dialog").waitFor({ state: "detached" });
    await expect.poll(async () => (await texts()).length).toBe(units.length - 1);
});

test("who sees his words replaced by another window's is told where they are", async () => {
    const { piece, ...first } = await backend.call("editorial.publication_create", { kind: "POST_X" });
    await goTo(`/publicaciones?pieza=${piece.id}`);
    await field("Texto de Texto").fill("Lo mío");
    await expect.poll(texts).toEqual(["Lo mío"]);
    const before = toSaved(toDraft({ piece, ...first }));
    const units = before.units.map((unit) => ({ ...unit, text: "Lo otro" }));
    await backend.call("editorial.publication_save", { ...before, units, before });
    await page.getByText("Lo tuyo está en las versiones de").waitFor();
    expect(await field("Texto de Texto").inputValue()).toBe("Lo otro");
});

test("an AI proposes, and the author decides", { timeout: 120_000 }, async () => {
    const send = async () => {
        const dialog = page.getByRole("dialog", { name: /¿Enviar este texto/ });
        await dialog.getByRole("button", { name: "Autorizar y enviar" }).click();
        await dialog.waitFor({ state: "detached" });
    };
    const answer = (value: unknown) => {
        provider.answer = { text: JSON.stringify(value) };
    };
    await goTo("/publicaciones?nueva=newsletter");
    const section = field("Texto de Sección 1");
    await section.fill("La sal puede subir la tensión.");
    answer({
        subject: "Sal y tensión",
        preheader: "Lo que sabemos",
        units: [{ heading: "Hoy", text: "La sal puede subir la tensión un 40 %." }],
    });
    await button("Borrador con IA…").click();
    await send();
    await page.getByText("Hay cifras que no aparecen en tus notas").waitFor();
    await expectAccessible(page);
    expect(await section.inputValue()).toBe("La sal puede subir la tensión.");
    await button("Sustituir mi texto por la propuesta").click();
    await expect
        .poll(texts)
        .toEqual(["Sal y tensión", "Lo que sabemos", "La sal puede subir la tensión un 40 %."]);
    await press("Control+z");
    await expect.poll(async () => (await texts())[2]).toBe("La sal puede subir la tensión.");

    // Who goes on writing keeps what he wrote.
    answer({ text: "La tensión puede subir con la sal." });
    await section.focus();
    await press("Alt+r");
    await send();
    await page.getByRole("dialog", { name: "Propuesta de reescritura" }).waitFor();
    await expectAccessible(page);
    await button("Sustituir el texto").click();
    // He does so behind what he has taken.
    await page.keyboard.type(" Much");
    await expect.poll(async () => (await texts())[2]).toBe("La tensión puede subir con la sal. Much");
    let goOn = () => {};
    provider.answer.after = new Promise((resolve) => {
        goOn = resolve;
    });
    await press("Alt+r");
    await send();
    await page.keyboard.type("o");
    goOn();
    // His letters don't go into a dialog.
    await button("Ver la propuesta").first().waitFor();
    await page.keyboard.type(".");
    await button("Ver la propuesta").first().click();
    await button("Sustituir el texto").click();
    await page.getByText("No se ha sustituido nada").waitFor();
    await expect.poll(async () => (await texts())[2]).toBe("La tensión puede subir con la sal. Mucho.");
    await button("Descartar").click();

    // Who looks elsewhere meanwhile pays once, and a proposal that he only closes is still there.
    const asked = provider.received.length;
    provider.answer.after = new Promise((resolve) => {
        goOn = resolve;
    });
    await press("Alt+r");
    await send();
    await page.getByRole("link", { name: "Ideas", exact: true }).click();
    await page.getByRole("heading", { name: "Ideas", exact: true }).waitFor();
    await page.goBack();
    await section.waitFor();
    expect(await button("Borrador con IA…").isDisabled()).toBe(true);
    goOn();
    await page.getByRole("dialog", { name: "Propuesta de reescritura" }).waitFor();
    expect(provider.received.length).toBe(asked + 1);
    await press("Escape");
    await button("Ver la propuesta").click();
    await button("Descartar").click();

    answer({ hooks: ["Menos sal, menos tensión en casa", "El secreto de la sal"] });
    await tab("Voz y claridad");
    await button("Proponer con IA…").click();
    await send();
    await button("Usar como apertura").first().click();
    await expect.poll(async () => (await texts())[0]).toBe("Menos sal, menos tensión en casa");

    answer({ units: [{ text: "La tensión puede subir con la sal. Mucho." }] });
    await press("Alt+v");
    await page.getByRole("radio", { name: "Otro formato" }).check();
    await page.getByLabel("Formato de la variante").selectOption("Post de X");
    await button("Proponer con IA…").last().click();
    await send();
    await page.getByRole("dialog", { name: "Propuesta de adaptación" }).waitFor();
    await expectAccessible(page);
    // The answer was paid for: while there is no variant of it, it stays.
    await page.route("**/rpc/**", (route) =>
        route.request().postData()?.includes("variant_create")
            ? route.fulfill({ json: { ok: false, error: { code: "IO", message: "El disco está lleno." } } })
            : route.continue(),
    );
    await button("Crear variante con esta propuesta").click();
    await page.getByText("El disco está lleno.").waitFor();
    await page.unroute("**/rpc/**");
    await button("Crear variante con esta propuesta").click();
    await field("Texto de Texto").waitFor();
    expect(await texts()).toEqual(["La tensión puede subir con la sal. Mucho."]);
});

test("the page counts what the backend counts, whatever is written", { timeout: 60_000 }, async () => {
    const signs = [
        "a",
        "Ñ",
        "é",
        "e\u0301",
        "\u00ad",
        "7",
        "3,5",
        ".",
        "'",
        "#",
        "_",
        "👩‍⚕️",
        "ª",
        "²",
        " ",
        "\u00a0",
        "\n",
        "—",
    ];
    // Always the same numbers, so that a failure comes back.
    let seed = 7;
    const below = (end: number) => {
        seed = (seed * 48_271) % 2_147_483_647;
        return seed % end;
    };
    const text = () => Array.from({ length: below(400) }, () => signs[below(signs.length)]).join("");
    for (const kind of ["THREAD", "NEWSLETTER", "CAROUSEL", "POST_X"] as const) {
        const { piece, units, audience } = await backend.call("editorial.publication_create", { kind });
        const options = { include_references: true, include_coi: true, number_units: true };
        for (let round = 0; round < 12; round++) {
            const saved = await backend.call("editorial.publication_save", {
                ...options,
                piece_id: piece.id,
                title: "Azar",
                audience,
                length_goal: "LONG",
                units: units.map((unit) => ({ ...unit, text: text(), heading: text() })),
            });
            const check = await backend.call("editorial.publication_check", { piece_id: piece.id });
            const measured = measure(saved.rules, saved.units, { ...check, ...options });
            expect(measured).toMatchObject({
                blocks: check.items,
                characters: check.body_chars,
                words: check.words,
                hashtags: check.hashtags,
                isOver: check.over_limit,
            });
        }
    }
});

test("whoever begins a post with a double click can write in it, and exports it once with another", async () => {
    await goTo("/publicaciones");
    await button("Nueva publicación: Post de LinkedIn").click();
    await field("Texto de Texto").waitFor();
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    await page.keyboard.type("Gripe");
    await expect.poll(texts).toEqual(["Gripe"]);
    await button("Exportar…").click();
    await button("Texto (.txt)").click();
    await page.getByText("Archivo guardado").first().waitFor();
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    await button("Markdown (.md)").click();
    const written = (end: string) =>
        readdirSync(backend.dataDir, { recursive: true }).filter((path) =>
            new RegExp(`LinkedIn sin título.*\\.${end}$`).test(String(path)),
        ).length;
    await expect.poll(() => written("md")).toBe(1);
    expect(written("txt")).toBe(1);
});
