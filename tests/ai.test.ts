import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { AiProvider } from "./ai_provider";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

let provider: AiProvider;
let backend: Backend;
let page: Page;
beforeAll(async () => {
    provider = await AiProvider.start();
    backend = await Backend.start({ environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } });
    const [{ config, task_models }] = await backend.call("ai.providers");
    await backend.call("ai.provider_save", { ...config, task_models, base_url: provider.url });
    page = await openPage(backend, "/kit");
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    await provider.stop();
});
beforeEach(() => {
    provider.received.length = 0;
    provider.answer = {};
});

const goTo = (path: string) => page.goto(new URL(path, backend.url).href);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const dialog = () => page.getByRole("dialog", { name: "¿Enviar este texto a Vellamor Cloud?" });
const focused = () => page.evaluate(() => document.activeElement?.textContent);

test("a user connects Vellamor Cloud, reads what the test of the connection says, and lets it go", async () => {
    await goTo("/ajustes?seccion=cloud");
    await page.getByRole("link", { name: "Vellamor Cloud: sin conectar" }).waitFor();
    await button("Añadir clave").press("Enter");
    await page.keyboard.type("clave-de-prueba");
    await expectAccessible(page);
    await page.keyboard.press("Enter");
    await page.getByRole("link", { name: "Vellamor Cloud: con clave, sin probar" }).waitFor();
    await page.getByText("no se volverá a mostrar").waitFor();

    await button("Probar conexión").click();
    await dialog().getByText("Responde únicamente con la palabra: OK").waitFor();
    await expectAccessible(page);
    // Where a hasty Enter sends nothing.
    await expect.poll(focused).toBe("No enviar");
    await page.keyboard.press("Enter");
    await dialog().waitFor({ state: "detached" });
    await expect.poll(focused).toBe("Probar conexión");
    expect(provider.received).toEqual([]);
    expect(await page.getByText("No se ha enviado nada").count()).toBe(0);

    // Nor does a second one ask anew, unless some time has passed.
    await page.waitForTimeout(400);
    await page.keyboard.press("Enter");
    await dialog().getByRole("button", { name: "Autorizar y enviar" }).click();
    await page.getByText("Última prueba: «OK»").waitFor();
    expect(provider.received).toHaveLength(1);
    expect(provider.received[0].headers.authorization).toBe("Bearer clave-de-prueba");
    expect(provider.received[0].body).toContain("Responde únicamente con la palabra: OK");
    const [sent] = (await backend.call("egress.status")).recent;
    expect(sent).toMatchObject({ category: "AI_TEXT", verdict: "ALLOWED", consent_id: expect.any(String) });
});

test("a text that names a patient is masked, or goes as it is when the user insists", async () => {
    await goTo("/kit#ia");
    await button("Con datos de una paciente").click();
    await dialog().getByText("Este texto parece contener 3 datos identificativos").waitFor();
    await dialog().getByText("12345678Z").waitFor();
    expect(await button("Autorizar y enviar").isDisabled()).toBe(true);
    await expectAccessible(page);
    await button("Ocultar datos personales").click();
    await dialog().getByText("La paciente [NOMBRE], con DNI [DNI/NIE]").waitFor();
    await expect.poll(focused).toBe("No enviar");
    expect(provider.received).toEqual([]);
    await button("Autorizar y enviar").click();
    await page.getByText("Respuesta: OK").waitFor();
    expect(provider.received[0].body).toContain("[DNI/NIE]");
    expect(provider.received[0].body).not.toContain("12345678Z");

    await button("Con datos de una paciente").click();
    await button("Enviar igualmente").click();
    await expect.poll(() => provider.received.length).toBe(2);
    expect(provider.received[1].body).toContain("12345678Z");
});

test("what the user says of a finding counts at once", async () => {
    await button("Con datos de una paciente").click();
    for (const left of [2, 1, 0]) {
        await dialog().getByRole("button", { name: "No es un dato personal" }).first().press("Enter");
        await expect
            .poll(() => dialog().getByRole("button", { name: "No es un dato personal" }).count())
            .toBe(left);
        await expect.poll(focused).toBe("Reabrir");
    }
    await expect.poll(() => button("Autorizar y enviar").isEnabled()).toBe(true);
    await page.keyboard.press("Enter");
    await expect.poll(() => button("Autorizar y enviar").isEnabled()).toBe(false);
    await page.keyboard.press("Escape");
    await page.getByText("El texto no ha salido de tu equipo.").waitFor();
    expect(provider.received).toEqual([]);
    await expect.poll(() => backend.call("privacy.findings", { subject_type: "ai_request" })).toEqual([]);
});

test("the question follows what happens meanwhile, and goes with its view", async () => {
    await page.reload();
    await button("Un texto corriente").click();
    await expect.poll(() => button("Autorizar y enviar").isEnabled()).toBe(true);
    await backend.call("ai.key_delete", { provider_id: "vellamor" });
    await dialog().getByText("Falta la clave de Vellamor Cloud.").waitFor();
    expect(await button("Autorizar y enviar").isDisabled()).toBe(true);
    await expectAccessible(page);
    await backend.call("ai.key_set", { provider_id: "vellamor", key: "clave-de-prueba" });
    await expect.poll(() => button("Autorizar y enviar").isEnabled()).toBe(true);
    await page.evaluate(() => window.history.pushState(null, "", "/ideas"));
    await page.evaluate(() => window.dispatchEvent(new PopStateEvent("popstate")));
    await dialog().waitFor({ state: "detached" });
    await page.getByText("El texto no ha salido de tu equipo.").waitFor();
    expect(provider.received).toEqual([]);
});

test("offline mode holds back what would leave the computer, as long as it lasts", async () => {
    const [{ config, task_models }] = await backend.call("ai.providers");
    const key = { provider_id: config.id, key: "clave-de-prueba" };
    await backend.call("ai.provider_save", { ...config, task_models, base_url: "https://nube.example/v1" });
    await backend.call("ai.key_set", key);
    await goTo("/kit#ia");
    await button("Un texto corriente").click();
    await expect.poll(() => button("Autorizar y enviar").isEnabled()).toBe(true);
    await backend.call("egress.set_offline", { offline: true });
    await dialog().getByText("Todavía no se puede enviar").waitFor();
    expect(await button("Autorizar y enviar").isDisabled()).toBe(true);
    await expectAccessible(page);
    await backend.call("egress.set_offline", { offline: false });
    await expect.poll(() => button("Autorizar y enviar").isEnabled()).toBe(true);
    await page.keyboard.press("Escape");
    await backend.call("ai.provider_save", { ...config, task_models });
    await backend.call("ai.key_set", key);
});

test("what is allowed for a project is sent without a question until that is taken back", async () => {
    await goTo("/kit#ia");
    await button("Un texto corriente").click();
    await page.getByRole("checkbox", { name: "Autorizar siempre esta tarea en este proyecto" }).check();
    await button("Autorizar y enviar").click();
    await page.getByText("Respuesta: OK").waitFor();
    provider.answer = { text: "Sin preguntar" };
    await button("Un texto corriente").click();
    await page.getByText("Respuesta: Sin preguntar").waitFor();

    await goTo("/ajustes?seccion=privacidad");
    await page.getByRole("row", { name: "Resúmenes Un proyecto" }).getByRole("button").click();
    await page.getByText("No hay permisos permanentes").waitFor();
    await goTo("/kit#ia");
    await button("Un texto corriente").click();
    await dialog().waitFor();
    await page.keyboard.press("Escape");
});

test("a slow answer can be given up, and a failure says what to do", async () => {
    provider.answer = { seconds: 30 };
    await button("Un texto corriente").click();
    await button("Autorizar y enviar").click();
    await page.getByText("Esperando la respuesta").waitFor();
    await button("Cancelar").first().click();
    await expect.poll(() => button("Un texto corriente").isEnabled()).toBe(true);
    await page.getByText("Esperando la respuesta").waitFor({ state: "detached" });

    provider.answer = { status: 502 };
    await button("Un texto corriente").click();
    await button("Autorizar y enviar").click();
    const refusal = page.getByText("El proveedor de modelos no ha respondido al servicio de Vellamor.");
    await refusal.waitFor();
    await expect.poll(() => button("Un texto corriente").isEnabled()).toBe(true);

    provider.answer = { text: "Ahora sí" };
    await button("Un texto corriente").click();
    await button("Autorizar y enviar").click();
    await page.getByText("Respuesta: Ahora sí").waitFor();
    await refusal.waitFor({ state: "detached" });
});

test("an answer that comes while the user is elsewhere says where it waits", async () => {
    let answer = () => {};
    provider.answer = { after: new Promise((resolve) => (answer = resolve)) };
    await button("Un texto corriente").click();
    await button("Autorizar y enviar").click();
    await expect.poll(() => provider.received.length).toBe(1);
    await page.getByRole("link", { name: "Ideas", exact: true }).click();
    await page.getByRole("heading", { name: "Ideas", level: 1 }).waitFor();
    answer();
    await page.getByText("Te espera donde la pediste, en Kit.").waitFor();
    await button("Ver la respuesta").click();
    await expect.poll(() => new URL(page.url()).pathname).toBe("/kit");
});

test("an own provider is added, tried and removed, and its destination with it", async () => {
    await goTo("/ajustes?seccion=proveedores");
    await page.getByText("No has añadido ningún proveedor propio").waitFor();
    await button("Añadir proveedor").click();
    const form = page.getByRole("form", { name: "Nuevo proveedor" });
    await form.getByRole("combobox", { name: "Tipo de proveedor" }).fill("openai");
    await page.keyboard.press("Enter");
    await expect
        .poll(() => form.getByRole("textbox", { name: "Dirección del servicio" }).inputValue())
        .toBe("https://");
    await form.getByRole("textbox", { name: "Nombre" }).fill("Servidor propio");
    await form.getByRole("textbox", { name: "Dirección del servicio" }).fill("http://modelos.example/v1");
    await form.getByRole("textbox", { name: "Modelo general" }).fill("modelo-1");
    await form.getByRole("textbox", { name: "Precio de entrada" }).fill("2,5");
    await form.getByRole("switch", { name: "Resúmenes" }).click();
    await expectAccessible(page);
    await button("Guardar proveedor").click();
    await page.getByText("La dirección del servicio debe empezar por https://.").waitFor();
    await form.getByRole("textbox", { name: "Dirección del servicio" }).fill("https://modelos.example/v1");
    await button("Guardar proveedor").click();
    await page.getByRole("heading", { name: "Servidor propio" }).getByText("Falta la clave").waitFor();
    const [own] = (await backend.call("ai.providers")).slice(-1);
    expect(own.capabilities.input_price_per_mtok).toBe(2.5);
    const summaries = page.getByRole("combobox", { name: "Proveedor para Resúmenes" });
    await expect.poll(() => summaries.inputValue()).toBe("Servidor propio");
    await expectAccessible(page);

    await goTo("/ajustes?seccion=privacidad");
    const destination = page.getByRole("cell", { name: "modelos.example" });
    await destination.waitFor();
    await backend.call("ai.provider_delete", { provider_id: own.config.id });
    await destination.waitFor({ state: "detached" });
    await backend.call("ai.provider_save", { ...own.config, id: null });
    await destination.waitFor();

    await goTo("/ajustes?seccion=proveedores");
    await button("Eliminar").click();
    await button("Eliminar proveedor").click();
    await page.getByText("No has añadido ningún proveedor propio").waitFor();
    await expect.poll(() => summaries.inputValue()).toBe("Sin conexión (plantillas y reglas)");
});
