import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

let backend: Backend;
let page: Page;
beforeAll(async () => {
    backend = await Backend.start();
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

const steps = ["Nombre y lema", "Color", "Tipografías", "Logotipo", "Vídeo y láminas", "Guardar y exportar"];
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
const goTo = (step: string) =>
    page.getByRole("navigation", { name: "Pasos" }).getByRole("button", { name: step }).click();

test("a brand is chosen once, and kept over a visit elsewhere until it is saved", {
    timeout: 120_000,
}, async () => {
    page = await openPage(backend, "/marca");
    await field("Nombre público").fill("Dra. Ana de la Cruz");
    await page.getByText("Publicación: cabecera y firma").waitFor();
    for (const step of steps) {
        await goTo(step);
        await expectAccessible(page);
    }

    await goTo("Color");
    await page.getByRole("radio", { name: "Fondo claro" }).click();
    await page.getByRole("radio", { name: /^Triádica · fondo claro/ }).check();
    await field("Texto").fill("#bbbbbb");
    await field("Texto").press("Enter");
    const fix = button("Aplicar corrección: Texto sobre fondo");
    await fix.click();
    await fix.waitFor({ state: "detached" });

    await goTo("Nombre y lema");
    await page.getByRole("link", { name: "Abrir Perfil" }).click();
    await page.getByRole("tab", { name: "Tu marca" }).click();
    await page.getByRole("link", { name: "Crear mi marca" }).click();
    expect(await backend.call("brand.get")).toMatchObject({ saved: false });
    await button("Descartar cambios").waitFor();
    await page.keyboard.press("Control+s");
    await page.getByText("Marca guardada", { exact: true }).waitFor();
    const { kit, saved } = await backend.call("brand.get");
    expect(saved).toBe(true);
    expect(kit.public_name).toBe("Dra. Ana de la Cruz");
    expect((await backend.call("editorial.profile_get")).visual.primary_color).toBe(kit.palette.primary);

    await page.getByText("Guardada · revisión 1").waitFor();
    await page.keyboard.press("Control+s");
    await field("Lema").fill("Sin alarmas");
    await page.keyboard.press("Control+s");
    await page.getByText("Guardada · revisión 2").waitFor();
});

test("the sheet holds the brand as it was saved", { timeout: 120_000 }, async () => {
    await goTo("Guardar y exportar");
    await button("Exportar la hoja de marca").click();
    await page.getByText("Hoja de marca exportada").waitFor({ timeout: 60_000 });
    const batch = await backend.call("brand.sheet_latest");
    expect(batch?.files.map(({ file_name: name }) => name).sort()).toEqual([
        "hoja-de-marca.pdf",
        "logotipo-color.png",
        "logotipo-color.svg",
        "logotipo-monocromo.png",
        "logotipo-monocromo.svg",
        "logotipo-negativo.png",
        "logotipo-negativo.svg",
        "manifiesto.json",
        "monograma.png",
        "monograma.svg",
        "tokens.json",
    ]);
});

test("a sheet that was cut short is gone after the next start", async () => {
    const dataDir = mkdtempSync(join(tmpdir(), "vellamor-test-"));
    const killed = await Backend.start({ dataDir });
    const { kit } = await killed.call("brand.get");
    await killed.call("brand.save", { kit });
    const { dir } = await killed.call("brand.sheet_begin", {});
    expect(existsSync(dir)).toBe(true);
    await killed.stop("SIGKILL");
    const next = await Backend.start({ dataDir });
    expect(existsSync(dir)).toBe(false);
    await next.stop();
    rmSync(dataDir, { recursive: true });
});
