import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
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
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    await provider.stop();
});

const button = (name: string) => page.getByRole("button", { name, exact: true });
const openTab = (name: string) => page.getByRole("tab", { name, exact: true }).click();
const sheet = () => page.getByRole("textbox", { name: "Texto del guion" });

async function openScript(title: string, passages: string[], sourceId?: string) {
    const script = storeScript(backend.dataDir, title, [passages]);
    if (sourceId)
        await backend.call("editorial.script_save", {
            script: {
                ...script,
                scenes: script.scenes.map((scene) => ({
                    ...scene,
                    blocks: scene.blocks.map((block) => ({ ...block, source_ids: [sourceId] })),
                })),
            },
        });
    page = await openPage(backend, `/escritorio?guion=${script.id}`);
    await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
    await sheet().waitFor();
    return script.id;
}

const textOf = async (id: string) =>
    (await backend.call("store.script", { id })).scenes.flatMap(({ blocks }) =>
        blocks.map(({ text }) => text),
    );

test("without an AI a script gets an opening, its questions, a reply and texts for networks", {
    timeout: 60_000,
}, async () => {
    const source = storeSource(backend.dataDir, "Sal y presión arterial", "Ruiz");
    const id = await openScript("Sal y tensión", ["La sal puede subir la tensión un 5 %."], source.id);
    await openTab("Ganchos");
    await button("Generar por reglas").click();
    const hooks = page.getByRole("list", { name: "Ganchos propuestos" });
    await expect.poll(() => hooks.getByRole("button", { name: "Descartar" }).count()).toBeGreaterThan(4);
    await expectAccessible(page);
    const first = await hooks.locator("p").first().textContent();
    // Whoever decides goes on from one to the next without the mouse.
    await hooks.getByRole("button", { name: "Descartar" }).first().press("Enter");
    await expect.poll(() => hooks.locator("p").first().textContent()).not.toBe(first);
    const chosen = await hooks.locator("p").first().textContent();
    expect(
        await hooks
            .getByRole("button", { name: "Descartar" })
            .first()
            .evaluate((one) => one === document.activeElement),
    ).toBe(true);
    await hooks.getByRole("button", { name: "Usar como gancho" }).first().press("Enter");
    await expect.poll(async () => (await textOf(id)).at(0)).toBe(chosen);
    // Corrected in another window, the opening that was judged can't come back.
    await button("Puntuar claridad").click();
    const judged = page.getByRole("list", { name: "Tu gancho puntuado" });
    await judged.waitFor();
    const script = await backend.call("store.script", { id });
    const hook = script.scenes.flatMap(({ blocks }) => blocks).find(({ kind }) => kind === "HOOK");
    if (hook) Object.assign(hook, { text: "¿Cuánta sal tomas?", source_ids: [source.id] });
    await backend.call("editorial.script_save", { script });
    await judged.waitFor({ state: "detached" });
    // Another one takes its place, and not its source.
    await button("Generar por reglas").click();
    const next = hooks
        .getByRole("listitem")
        .filter({ has: page.locator("button:enabled", { hasText: "Usar" }) });
    const other = await next.first().locator("p").first().textContent();
    await next.first().getByRole("button", { name: "Usar como gancho" }).click();
    await expect
        .poll(async () => (await backend.call("store.script", { id })).scenes[0]?.blocks[0])
        .toMatchObject({ text: other, source_ids: [] });

    await openTab("Preguntas");
    await page.getByText("Con una fuente enlazada").first().waitFor();
    await page.getByLabel("Comentario recibido").fill("¿Y en niños?");
    // What the keys have asked for comes into view and stays there, though what has the focus is out of sight then.
    await page.setViewportSize({ width: 1280, height: 420 });
    await page.keyboard.press("Tab");
    await page.keyboard.press("Enter");
    await page.getByText("La fuente principal es: Ruiz.").waitFor();
    const reply = page.getByRole("article", { name: "Respuesta propuesta" });
    const top = await reply.evaluate((one) => one.getBoundingClientRect().top);
    await page.waitForTimeout(500);
    expect(await reply.evaluate((one) => one.getBoundingClientRect().top)).toBe(top);
    await page.setViewportSize({ width: 1280, height: 800 });
    await expectAccessible(page);
    await button("Copiar respuesta").click();
    await page.getByText("Respuesta copiada al portapapeles").waitFor();

    await openTab("Salidas");
    await button("Adaptar").click();
    await page.getByRole("list", { name: "Texto para LinkedIn" }).getByText("Referencias:").waitFor();
    await expectAccessible(page);
    await page.getByLabel("Plataforma", { exact: true }).selectOption("x");
    await button("Adaptar").click();
    await page.getByRole("list", { name: "Referencias aparte" }).getByText("Ruiz").waitFor();
    // What it prints of the author's interests may be out of date, too.
    await backend.call("editorial.conflict_save", {
        entity: "Sales S.A.",
        relationship: "Asesoría",
        topics: ["sal"],
        statement: "Asesoro a Sales S.A.",
    });
    await page.getByText("Lo que declaras sobre tus intereses ha cambiado").waitFor();
    expect(await button("Copiar").first().isDisabled()).toBe(true);
    await button("Volver a adaptar").click();
    await page.getByText("Conflictos de intereses: Asesoro a Sales S.A.").first().waitFor();
    expect(await button("Copiar").first().isDisabled()).toBe(false);
    // Nor may a patient leave in what it prints of a source.
    const { source: typed } = await backend.call("evidence.source_add_declared", {
        title: "Informe de Carmen Ruiz Soto, DNI 12345678Z",
    });
    const cited = await backend.call("store.script", { id });
    cited.scenes[0].blocks[0].source_ids.push(typed.id);
    await backend.call("editorial.script_save", { script: cited });
    await button("Volver a adaptar").click();
    await page.getByText("Una referencia escrita a mano puede decir quién es un paciente").waitFor();
    await expectAccessible(page);
    expect(await button("Copiar").first().isDisabled()).toBe(true);
    await button("Configurar límites por plataforma").click();
    await expectAccessible(page);
    await page.keyboard.press("Escape");
    const { items } = await backend.call("editorial.memory_state");
    expect(items.map(({ kind }) => kind)).toEqual([
        "ACCEPTED_CHANGE",
        "ACCEPTED_CHANGE",
        "ACCEPTED_CHANGE",
        "REJECTED_CHANGE",
    ]);
    await page.close();
});

test("an AI proposes, and no letter and no proposal is lost meanwhile", { timeout: 120_000 }, async () => {
    const [{ config, task_models }] = await backend.call("ai.providers");
    await backend.call("ai.provider_save", { ...config, task_models, base_url: provider.url });
    await backend.call("ai.key_set", { provider_id: config.id, key: "clave-de-prueba" });
    const answer = (value: unknown, after?: Promise<void>) => {
        provider.answer = { text: JSON.stringify(value), after };
    };
    const send = () =>
        page
            .getByRole("dialog", { name: /¿Enviar este texto/ })
            .getByRole("button", { name: "Autorizar y enviar" })
            .click();
    const id = await openScript("Sal y riñón", ["La sal puede subir la tensión.", "Y cansa al riñón."]);

    answer({ text: "La tensión puede subir con la sal." });
    await sheet().getByText("La sal puede").click();
    await page.keyboard.press("Alt+r");
    await send();
    await page.getByRole("dialog", { name: "Propuesta de reescritura" }).waitFor();
    await expectAccessible(page);
    await button("Usar esta versión").click();
    await expect.poll(async () => (await textOf(id))[0]).toBe("La tensión puede subir con la sal.");

    // An answer that comes while he writes waits.
    let goOn = () => {};
    answer({ text: "Con la sal, la tensión puede subir." }, new Promise((resolve) => (goOn = resolve)));
    await page.keyboard.press("Alt+r");
    await send();
    await sheet().getByText("Y cansa").click();
    await page.keyboard.press("End");
    await page.keyboard.type(" Mucho.");
    goOn();
    await page.getByText("Hay una propuesta de reescritura").waitFor();
    await page.keyboard.type(" Y más.");
    await expect.poll(async () => (await textOf(id))[1]).toBe("Y cansa al riñón. Mucho. Y más.");
    await sheet().getByText("La tensión").click();
    await page.keyboard.press("End");
    await page.keyboard.type(" Sí.");
    await button("Ver la propuesta").first().click();
    await button("Usar esta versión").click();
    await page.getByText("No se ha sustituido nada").waitFor();
    expect((await textOf(id))[0]).toContain("La tensión puede subir con la sal.");
    await button("Descartar").click();

    answer({ blocks: [{ kind: "THESIS", text: "Sube un 40 %.", source_ids: [] }] });
    await page.getByLabel("Idea o notas de partida").fill("La sal");
    await button("Proponer borrador").click();
    await send();
    await page.getByText("Hay cifras que no aparecen en tus notas").waitFor();
    await expectAccessible(page);

    await openTab("Ganchos");
    answer({ hooks: ["Menos sal, menos tensión en casa"] }, new Promise((resolve) => (goOn = resolve)));
    await button("Proponer con IA").click();
    await send();
    await openTab("Preguntas");
    goOn();
    await openTab("Ganchos");
    await page.getByText("Menos sal, menos tensión en casa").waitFor();

    await openTab("Preguntas");
    answer({ questions: [{ persona: "CRITIC", question: "¿Seguro?", answer_guidance: "", source_ids: [] }] });
    await button("Más con IA").click();
    await send();
    await page.getByText("¿Seguro?").waitFor();
    answer({ reply: "Un 9 % menos." });
    await page.getByLabel("Comentario recibido").fill("¿Cuánto?");
    await button("Proponer con IA").click();
    await send();
    await page.getByText("cifras que no están en tu guion (9 %)").waitFor();

    await openTab("Salidas");
    answer({ text: "La sal puede subir la tensión." });
    await button("Proponer redacción con IA").click();
    await send();
    await page.getByText("Propuesta de redacción").waitFor();
    await expectAccessible(page);

    await openTab("Bloque");
    await page.getByRole("list", { name: "Bloques propuestos" }).getByText("Sube un 40 %.").waitFor();
    await page.close();
});
