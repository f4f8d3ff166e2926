import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { mainNavigation, secondaryNavigation } from "../ui/src/labels/navigation";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

let backend: Backend;
let page: Page;
beforeAll(async () => {
    backend = await Backend.start();
    page = await openPage(backend, "/ideas");
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

const heading = (name: string) => page.getByRole("heading", { name, exact: true, level: 1 });
const address = () => new URL(page.url());

async function goTo(path: string) {
    await page.goto(new URL(path, backend.url).href);
    await page.locator("#contenido h1").waitFor();
}
const paletteField = () => page.getByRole("combobox", { name: /^Buscar guiones/ });

test("a new user begins with the welcome view, and the way back does not lead there again", async () => {
    await heading("Ideas").waitFor();
    await page.getByRole("link", { name: "Inicio" }).click();
    await heading("Te damos la bienvenida a Vellamor").waitFor();
    expect(address().pathname).toBe("/bienvenida");
    await page.goBack();
    await heading("Ideas").waitFor();
});

test("every section opens by mouse, says where one is, and is accessible", async () => {
    for (const { to, label } of [...mainNavigation, ...secondaryNavigation].slice(1)) {
        await page.getByRole("link", { name: label, exact: true }).click();
        await page.waitForURL(`**${to}`);
        await expect.poll(() => page.title()).toBe(`${label} · Vellamor`);
        await page.getByLabel("Ruta").getByText(label).waitFor();
        await page.locator("#contenido h1").waitFor();
        await expectAccessible(page);
    }
    await goTo("/nada");
    await heading("Esta página no existe").waitFor();
    expect(await page.title()).toBe("Vellamor");
    await expectAccessible(page);
});

test("G and a letter lead to a section, but not while typing", async () => {
    await goTo("/plato");
    await page.keyboard.press("g");
    await page.keyboard.press("x");
    await page.keyboard.press("d");
    expect(address().pathname).toBe("/plato");
    await page.keyboard.press("g");
    await page.keyboard.press("e");
    await page.locator("#contenido:focus").waitFor();
    await page.keyboard.press("g");
    await page.keyboard.press("Shift+D");
    await heading("Ideas").waitFor();
    // The keys are for the new view now.
    await page.locator("#contenido :focus").waitFor();
    await page.keyboard.press("Control+k");
    await page.keyboard.type("gm");
    expect(await paletteField().inputValue()).toBe("gm");
    await page.keyboard.press("Escape");
    expect(address().pathname).toBe("/ideas");
});

test("the palette finds sections and stored projects without regard to accents", async () => {
    const project = await backend.call("projects.create", { name: "Sal y tensión arterial" });
    await page.keyboard.press("Control+k");
    await page.keyboard.type("revision");
    await page.getByRole("option", { name: "Revisión Afirmaciones", selected: true }).waitFor();
    await paletteField().fill("tension");
    await page.getByRole("option", { name: "Sal y tensión arterial" }).waitFor();
    await expectAccessible(page);
    await page.keyboard.press("ArrowUp");
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("Enter");
    await heading("Archivo").waitFor();
    expect(address().search).toBe(`?proyecto=${project.id}`);
    await page.keyboard.press("Control+k");
    await page.keyboard.type("zzz");
    await page.getByText("Sin resultados para «zzz».").waitFor();

    for (let number = 1; number < 14; number++)
        await backend.call("projects.create", { name: `Congreso ${number}` });
    await paletteField().fill("congreso");
    await page.getByRole("option", { name: "Buscar «congreso» en Archivo" }).click();
    await page.getByText("13 resultados").waitFor();
});

test("offline mode shows everywhere at once, whoever switches it", async () => {
    await goTo("/ajustes?seccion=privacidad");
    const cloud = page.getByRole("link", { name: "Vellamor Cloud: sin conectar" });
    await cloud.waitFor();
    const offline = page.getByRole("switch", { name: "Modo sin conexión" });
    await offline.click();
    await page.getByRole("link", { name: "Sin conexión" }).waitFor();
    // It was disabled meanwhile, and is where the keys go again.
    await page.locator("[role=switch]:focus").waitFor();
    expect((await backend.call("egress.status")).offline_mode).toBe(true);
    await backend.call("egress.set_offline", { offline: false });
    await cloud.waitFor();
    expect(await offline.isChecked()).toBe(false);
});

test("a computer that loses its network still shows what is stored on it", async () => {
    await goTo("/ideas");
    await page.evaluate(() => window.dispatchEvent(new Event("offline")));
    await page.getByRole("link", { name: "Vellamor Cloud: sin conectar" }).click();
    await page.getByRole("link", { name: "Privacidad y red" }).click();
    await page.getByRole("cell", { name: "eutils.ncbi.nlm.nih.gov" }).waitFor();
});

test("the detector shows what it finds in a text, and keeps nothing of it", async () => {
    await goTo("/ajustes?seccion=privacidad");
    const text = page.getByRole("textbox", { name: "Texto de prueba" });
    await text.fill("Lo mío");
    await page.getByRole("button", { name: "Usar un ejemplo ficticio" }).click();
    await page.getByText("3 hallazgos · 3 te avisarían antes de un envío").waitFor();
    await page.getByText("La paciente [NOMBRE], con DNI [DNI/NIE]").waitFor();
    await expectAccessible(page);
    // What a button has put in the place of a text gives it back.
    await text.press("Control+z");
    expect(await text.inputValue()).toBe("Lo mío");
    await text.press("Control+y");
    expect(await text.inputValue()).toContain("La paciente");
    await text.fill("Sal y tensión");
    await page.getByText("3 hallazgos").waitFor({ state: "detached" });
    await page.getByRole("button", { name: "Analizar" }).click();
    await page.getByText("Sin hallazgos").waitFor();
    expect(await backend.call("privacy.findings")).toEqual([]);
});

test("the cache can be emptied, and the licenses and a report on this installation can be read", async () => {
    const forgotten = join(backend.dataDir, "cache", "sesiones", "copia");
    mkdirSync(dirname(forgotten), { recursive: true });
    writeFileSync(forgotten, "a".repeat(2048));
    await goTo("/ajustes?seccion=almacenamiento");
    await page.getByRole("row", { name: "Caché 2 KB 1" }).waitFor();
    await page.getByRole("button", { name: "Vaciar la caché" }).click();
    await page.getByRole("row", { name: "Caché 0 B 0" }).waitFor();
    expect(existsSync(forgotten)).toBe(false);
    await expectAccessible(page);

    await page.getByRole("link", { name: "Licencias" }).click();
    for (const [name, words] of [
        ["react-dom", "Permission is hereby granted"],
        ["FFmpeg", "GNU LESSER GENERAL PUBLIC LICENSE"],
    ]) {
        await page.getByRole("button", { name }).press("Enter");
        await page.getByLabel(`Licencia de ${name}`).getByText(words).waitFor();
    }
    await expectAccessible(page);

    await page.getByRole("link", { name: "Diagnóstico" }).click();
    await page.getByRole("button", { name: "Generar informe" }).click();
    await page.getByText("Integridad de la base de datos: correcta").waitFor();
    await page.getByRole("button", { name: "Guardar en un archivo" }).click();
    await page.getByText("Informe guardado").waitFor();
    expect(readdirSync(join(backend.dataDir, "exportaciones"))).toHaveLength(1);
    await expectAccessible(page);
});

test("what is typed saves itself", async () => {
    await goTo("/kit#datos");
    await page.getByRole("textbox", { name: "Nota" }).fill("Sal, con calma");
    await page.getByText("Guardado", { exact: true }).waitFor();
    expect(await backend.call("settings.get", { key: "ui.kit.nota" })).toBe("Sal, con calma");
});

test("every part of the kit and of the settings is accessible", async () => {
    await goTo("/kit");
    for (const tab of await page.getByRole("tab").all()) {
        await tab.click();
        await expectAccessible(page);
    }
    for (const section of ["Privacidad y red", "Capacidades del equipo", "Atajos de teclado"]) {
        await page.goto(new URL("/ajustes", backend.url).href);
        await page.getByRole("link", { name: section }).click();
        await heading(section).waitFor();
        await page.locator(".vm-loading").first().waitFor({ state: "detached" });
        await expectAccessible(page);
        // It hasn't broken meanwhile.
        await heading(section).waitFor();
    }
});

test("the arrows choose a tab, and a dialog keeps the focus until Escape gives it back", async () => {
    await goTo("/kit");
    const focused = (role: "tab" | "textbox" | "button", name: string) =>
        expect.poll(() => page.getByRole(role, { name }).evaluate((it) => it === document.activeElement));
    await page.getByRole("tab", { name: "Base" }).focus();
    await page.keyboard.press("End");
    await focused("tab", "Datos").toBe(true);
    await page.keyboard.press("ArrowRight");
    await focused("tab", "Base").toBe(true);
    await page.getByRole("tab", { name: "Estructura" }).click();
    await page.getByRole("button", { name: "Diálogo ancho" }).press("Enter");
    await focused("textbox", "DOI o PMID").toBe(true);
    await expectAccessible(page);
    await page.keyboard.press("Escape");
    await focused("button", "Diálogo ancho").toBe(true);
});

test("the home view opens for who has been welcomed, and where nobody knows", async () => {
    const home = await openPage(backend, "/ideas");
    let answer: object = {};
    await home.route("**/rpc/**", (route) =>
        route.request().postDataJSON().cmd === "store.brand_profile"
            ? route.fulfill({ json: answer })
            : route.continue(),
    );
    for (const [given, expected] of [
        [{ ok: true, data: null }, "Bienvenida"],
        [{ ok: true, data: { onboarding_completed_at: "2026-03-01T09:05:00Z" } }, "¿Qué quieres crear hoy?"],
        [{ ok: false }, "¿Qué quieres crear hoy?"],
    ] as const) {
        answer = given;
        await home.getByRole("link", { name: "Inicio" }).click();
        await home.getByRole("heading", { name: expected, level: 1 }).waitFor();
        await home.getByRole("link", { name: "Ideas", exact: true }).click();
        await home.getByRole("heading", { name: "Ideas", level: 1 }).waitFor();
    }
});

test("a failed start says what went wrong", async () => {
    const page = await openPage(backend, "/ideas", { token: "caducada" });
    await page.getByText("Vellamor no ha podido arrancar").waitFor();
    await page.getByText("Acceso no autorizado al servidor local.").waitFor();
    await expectAccessible(page);
});

test("a job is followed, cancelled and tried again", async () => {
    await goTo("/ideas");
    await backend.request("dev.pause", { title: "Prueba larga", seconds: 60 });
    await page.getByRole("button", { name: "1 tarea en curso" }).click();
    const panel = page.getByRole("region", { name: "Tareas" });
    await panel.getByText("Paso 1 de 20").waitFor();
    await expectAccessible(page);
    await panel.getByRole("button", { name: "Cancelar" }).click();
    await panel.getByText("Cancelado").waitFor();
    await page.getByRole("button", { name: "Sin tareas en curso" }).waitFor();
    await panel.getByRole("button", { name: "Reintentar" }).click();
    await panel.getByRole("progressbar", { name: "Progreso de Prueba larga" }).waitFor();
    await panel.getByRole("button", { name: "Cancelar" }).click();

    await backend.request("dev.pause", { title: "Prueba corta", seconds: 0.2, fails: true });
    await panel.getByText("Con error").waitFor();
    await panel.getByText("El trabajo de prueba ha fallado, como se le pidió.").waitFor();
    await page.keyboard.press("Escape");
    await panel.waitFor({ state: "detached" });
    await page.locator("footer button:focus").waitFor();
});
