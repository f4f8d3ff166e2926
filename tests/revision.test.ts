import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessible, openPage } from "./browser";
import { backend, literature, playLiterature } from "./literature";
import { storeScript } from "./scripts";

let page: Page;
playLiterature();

const salt = { title: "Sal y presión", doi: "10.1000/sal", pmid: "7", openalex_id: "W5" };
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const tab = (name: string | RegExp) => page.getByRole("tab", { name });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
};

test("a passage gets its source by keyboard, and the guardian tells when it is retracted", {
    timeout: 120_000,
}, async () => {
    await literature.add(salt);
    // No piece of it, whose review would watch the source by itself.
    const { id: script } = storeScript(backend.dataDir, "Salud móvil", [
        ["Hola.", "A los 12 meses, la presión arterial bajó 2,8 mm Hg más."],
    ]);
    page = await openPage(backend, "/revision?fuente=eliminada");
    await page.getByText("Esta fuente ya no está en tu biblioteca").waitFor();
    await page.goto(backend.page(`/escritorio?guion=${script}`));
    await page.getByRole("textbox", { name: "Texto del guion" }).getByText("A los 12 meses").click();
    await press("Alt+f");
    await expectAccessible(page);
    await page.getByRole("tab", { name: /^Tu biblioteca/ }).focus();
    await press("ArrowLeft", "ArrowLeft", "Tab");
    await page.keyboard.type("10.1000/sal");
    await press("Enter");
    await expect
        .poll(async () => (await backend.call("store.script", { id: script })).scenes[0].blocks[1].source_ids)
        .toHaveLength(1);
    await press("Escape");
    await page.locator(".source-card", { hasText: "Sal y presión" }).waitFor();

    await page.getByRole("link", { name: "Revisión" }).click();
    await tab("Guardian").click();
    await page.getByText("Nada vigilado todavía").waitFor();
    await expectAccessible(page);
    await page.getByRole("combobox", { name: "Tipo" }).selectOption("DOI");
    await field("DOI").fill("10.1000/sal");
    await press("Enter");
    await page.getByText("Sin comprobar", { exact: true }).waitFor();
    await literature.add({ ...salt, is_retracted: true });
    await button("Comprobar ahora").press("Enter");
    await page.getByText("1 alerta nueva").waitFor();
    await page.getByRole("heading", { name: "«Sal y presión» está retractado o retirado" }).waitFor();
    await tab("Guardian (1)").waitFor();
    await expectAccessible(page);
    await button(/^Revisar «Sal/).click();
    await field("Nota (qué has decidido)").fill("Cambiarla.");
    await expectAccessible(page);
    await button("Marcar como revisada").click();
    await page.getByText("Tu nota: Cambiarla.").waitFor();
    // What was noted goes with the watch, so it is asked for first.
    await button("Dejar de vigilar 10.1000/sal").click();
    await page.getByRole("dialog").getByText("1 nota que escribiste").waitFor();
    await expectAccessible(page);
    await press("Escape");

    await tab("Fuentes").click();
    await page.locator(".source-card", { hasText: "Retractado" }).getByRole("button").click();
    await page.getByText("Esta fuente está retractada o retirada").waitFor();
    await expectAccessible(page);
    await page.goBack();
    await page.goto(backend.page(`/escritorio?guion=${script}`));
    await page.getByRole("textbox", { name: "Texto del guion" }).getByText("A los 12 meses").click();
    await page.locator(".source-card", { hasText: "Retractado" }).waitFor();
    await page.close();
});

test("the library tells what became of each check, and loses nothing that was typed", async () => {
    await literature.add(salt);
    await literature.add({ title: "Solo en PubMed", pmid: "8" });
    page = await openPage(backend, "/revision?vista=fuentes");
    await button("Añadir fuente").click();
    await field("DOI o PMID").fill("8");
    await literature.set("PUBMED", { status: 400 });
    await press("Enter");
    await page.getByRole("dialog").getByText("ha devuelto un error").waitFor();
    await expectAccessible(page);
    await tab("Buscar").click();
    await field("Buscar en PubMed, Crossref y OpenAlex").fill("sal");
    await press("Enter");
    await page.getByText("Algún proveedor no ha respondido").waitFor();
    await expectAccessible(page);
    for (const name of ["Referencia manual", "Tu biblioteca", "DOI o PMID"]) {
        await tab(name).click();
        await expectAccessible(page);
    }
    await expect(await field("DOI o PMID").inputValue()).toBe("8");
    await literature.set("PUBMED", {});
    await button("Comprobar e importar").click();
    await page.getByRole("heading", { name: "Ficha de la fuente" }).waitFor();
    expect(new URL(page.url()).searchParams.get("fuente")).toBeTruthy();

    await button("Revalidar").click();
    await page.getByText("Sin cambios desde la última comprobación").waitFor();
    for (const service of ["PUBMED", "CROSSREF", "OPENALEX"] as const)
        await literature.set(service, { status: 400 });
    await button("Revalidar").click();
    await page.getByText("No se ha podido comprobar ahora").waitFor();
    await button("Revalidar todas").click();
    await page.getByText("No se ha podido comprobar nada").waitFor();
    await page.getByLabel("Formato de exportación de referencias").selectOption("BibTeX");
    await button(/^Generar referencias \(\d\)$/).click();
    await expect.poll(() => field("Referencias en formato BibTeX").inputValue()).toContain("Solo en PubMed");
    await expectAccessible(page);
    await field("Filtrar fuentes").fill("nada de eso");
    await page.getByText("Ninguna fuente coincide con «nada de eso».").waitFor();
    await expectAccessible(page);
    await page.close();
});
