import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { expectAccessible, openPage } from "./browser";
import { backend, literature, playLiterature } from "./literature";

let page: Page;
playLiterature();
beforeAll(async () => {
    await literature.add({ ui: "D002318", name: "Cardiovascular Diseases" });
    await literature.add({ ui: "D006331", name: "Heart Diseases" });
    await literature.add({ title: "Heart diseases and salt", pmid: "7", openalex_id: "W7" });
});

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const heading = (name: string) => page.getByRole("heading", { name, exact: true });

test("a new doctor gets home by keyboard, and has searches then", { timeout: 120_000 }, async () => {
    page = await openPage(backend);
    // The answer comes after the focus has gone on from the button that asked for it.
    await page.route("**/rpc/**", async (route) => {
        if (route.request().postData()?.includes("area_lookup")) await page.waitForTimeout(1_000);
        await route.continue();
    });
    await page.getByRole("textbox", { name: "Tu profesión, con tus palabras" }).focus();
    await page.keyboard.type("Cardióloga");
    await expectAccessible(page);

    await button("Añadir área").press("Enter");
    await page.keyboard.type("cardio");
    await button("Cardiología").press("Enter");
    await page.getByRole("checkbox", { name: /^Heart Diseases/ }).waitFor();
    // From the chosen specialty on, the headings come next.
    await page.keyboard.press("Tab");
    await page.keyboard.press("Space");
    await expectAccessible(page);
    await button("Guardar con 1 descriptor").press("Enter");
    await page.getByText("Se han preparado 4 estrategias de búsqueda").waitFor();
    await page.locator("h3:focus", { hasText: "Cardiología" }).waitFor();

    await backend.call("egress.set_offline", { offline: true });
    await page.getByText("Modo sin conexión activado").waitFor();
    // As fast as by somebody who presses it twice, Enter would not begin anew.
    await page.waitForTimeout(400);
    await button("Añadir área").press("Enter");
    await page.keyboard.type("insuficiencia cardiaca");
    await page.keyboard.press("Enter");
    await button("Resolver MeSH «insuficiencia cardiaca»").waitFor();
    await expectAccessible(page);
    await backend.call("egress.set_offline", { offline: false });

    await button("Continuar").press("Enter");
    await page.locator("h2:focus", { hasText: "Cómo transcribir" }).waitFor();
    await button("Saltar este paso").press("Enter");
    await heading("Todo listo").waitFor();
    await expectAccessible(page);
    await page.getByRole("link", { name: "Ir a Inicio" }).press("Enter");
    await heading("¿Qué quieres crear hoy?").waitFor();
    expect((await backend.call("library.focus_areas")).occupation).toBe("Cardióloga");
});

test("a query is tried, changed and given back, and waits while the search is paused", async () => {
    await backend.call("library.area_lookup", { label: "Corazón" });
    const { area } = await backend.call("library.focus_area_save", {
        label: "Corazón",
        mesh_uis: ["D006331"],
        include_guidelines: false,
    });
    page = await openPage(backend, "/novedades");
    await page.getByRole("tab", { name: "Mis áreas" }).click();
    const card = page.getByRole("article", { name: "Corazón" });
    await card.locator("button[aria-expanded]").first().click();
    const search = card.getByRole("article", { name: "OpenAlex · Artículos" });
    await search.locator("button[aria-expanded]").first().click();
    const window = search.getByLabel("Ventana (días)");
    await window.fill("3651");
    await search.getByText("Entre 1 y 3.650 días.").waitFor();
    await window.fill("30");
    await expectAccessible(page);
    await search.getByRole("switch").click();
    await search.getByText("Pausada").waitFor();
    await button("Probar consulta").click();
    await search.getByText("OpenAlex encuentra 1 resultado").waitFor();
    await window.fill("31");
    expect(await search.getByText("OpenAlex encuentra").count()).toBe(0);
    await button("Probar consulta").click();
    await search.getByText("No se ha guardado nada.").waitFor();
    // Disabled as soon as there is nothing left to be saved, it hands the focus on.
    await button("Guardar cambios").press("Enter");
    await search.getByText("Editada por ti").waitFor();
    await expect.poll(() => search.getByText("No se ha guardado nada.").count()).toBe(0);
    await search.locator("button:focus", { hasText: "Probar consulta" }).waitFor();
    await button("Restablecer a reglas").click();
    await search.getByText("Generada por reglas").waitFor();
    expect(await window.inputValue()).toBe("90");

    await button("Eliminar «Corazón»").click();
    await page.getByRole("dialog").getByRole("button", { name: "Eliminar" }).click();
    await page.getByText("Área eliminada").waitFor();
    await page.locator("button:focus", { hasText: "Añadir área" }).waitFor();
    expect(
        (await backend.call("store.search_strategies", { key: "focus_area_id", value: area.id })).length,
    ).toBe(0);
});
