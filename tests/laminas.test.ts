import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";
import { storeSource } from "./scripts";

let backend: Backend;
let page: Page;
let folder: string;
beforeAll(async () => {
    backend = await Backend.start();
    folder = mkdtempSync(join(tmpdir(), "vellamor-test-"));
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    rmSync(folder, { recursive: true });
});

const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
};
// A second Enter that comes as fast as that of somebody who presses it twice begins nothing anew.
const closed = async (dialog: Locator) => {
    await dialog.waitFor({ state: "detached" });
    await page.waitForTimeout(400);
};
const button = (name: string) => page.getByRole("button", { name, exact: true });
const add = (name: string) =>
    page.getByRole("toolbar", { name: "Añadir componentes" }).getByRole("button", { name }).press("Enter");
const deckId = () => new URL(page.url()).searchParams.get("mazo") ?? "";
const stored = async () => backend.call("slides.deck_get", { id: deckId() });
const contents = async () =>
    (await stored()).slides.flatMap(({ elements }) => elements.map(({ content }) => content));

// Lies down, with the note to turn it that phones write.
async function uprightPhoto() {
    const picture = await page.evaluate(() => {
        const canvas = document.createElement("canvas");
        Object.assign(canvas, { width: 80, height: 40 });
        canvas.getContext("2d")?.fillRect(0, 0, 80, 40);
        return canvas.toDataURL("image/jpeg").split(",")[1];
    });
    const bytes = Buffer.from(picture, "base64");
    const note = Buffer.from(
        "ffe10022457869660000" + "4d4d002a00000008" + "0001" + "011200030000000100060000" + "00000000",
        "hex",
    );
    const path = join(folder, "vertical.jpg");
    writeFileSync(path, Buffer.concat([bytes.subarray(0, 2), note, bytes.subarray(2)]));
    return path;
}

test("a deck is written by keyboard, restored and begun anew from a template", {
    timeout: 180_000,
}, async () => {
    const source = storeSource(backend.dataDir, "Sal y presión arterial", "Ruiz");
    page = await openPage(backend, "/laminas");
    await button("Crear el primer mazo").waitFor();
    await expectAccessible(page);
    await press("n");
    await page.keyboard.type("Sal y tensión");
    await expectAccessible(page);
    await press("Enter");
    // Letters go into its title, and nowhere else.
    await page.locator(".deck-title input:focus").waitFor();
    await page.keyboard.type(" G");
    await page.getByRole("heading", { name: "Sal y tensión G" }).waitFor();
    await press("Backspace", "Backspace");
    await button("Añadir la primera lámina").press("Enter");
    await page.getByRole("dialog").getByRole("button", { name: "En blanco" }).press("Enter");

    // One adds it and types.
    await add("Título");
    await page.keyboard.type("Cinco ideas");
    await add("Viñetas");
    await page.keyboard.type("Mide");
    await press("Enter");
    await page.keyboard.type("Anota");
    await add("Bibliografía");
    await button("Añadir fuente de la biblioteca").press("Enter");
    await button("Elegir Sal y presión arterial").press("Enter");
    await press("Escape", "Escape");
    await add("Figura");
    await press("Enter");
    const dialog = page.getByRole("dialog", { name: "Imagen de la figura" });
    const chooser = page.waitForEvent("filechooser");
    await dialog.getByRole("button", { name: "Elegir archivo…" }).press("Enter");
    await (await chooser).setFiles(await uprightPhoto());
    await dialog.getByLabel("Licencia").fill("Propia");
    await expectAccessible(page);
    await press("Enter");
    await closed(dialog);
    await expect.poll(contents).toMatchObject([
        { type: "TITLE", text: "Cinco ideas" },
        { type: "BULLETS", items: ["Mide", "Anota"] },
        { type: "BIBLIOGRAPHY", source_ids: [source.id] },
        { type: "FIGURE", image_path: expect.stringContaining("vertical") },
    ]);
    await expectAccessible(page);

    // Whoever begins to write on a chosen component writes into it, and gets into no other view.
    await page.getByRole("button", { name: /^Figura 4/ }).focus();
    await page.keyboard.type("Gramos de sal");
    expect(await page.getByLabel("Texto alternativo").inputValue()).toBe("Gramos de sal");
    await page.getByLabel("Texto alternativo").fill("");

    // A photo that is still on its way isn't called missing.
    let bring = () => {};
    await page.route("**/media/**", async (route) => {
        await new Promise<void>((goOn) => {
            bring = goOn;
        });
        await route.continue();
    });
    await page.reload();
    await button("Exportar").click();
    await page.getByText("Guardando y revisando el mazo…").waitFor();
    await page.waitForTimeout(1_000);
    await page.getByText("Guardando y revisando el mazo…").waitFor();
    bring();
    await page.getByText("La figura no tiene texto alternativo.").waitFor();
    expect(await page.getByRole("dialog").getByText("ya no está disponible").count()).toBe(0);
    await page.unroute("**/media/**");
    await press("Escape");

    // With the keys that move it, a component never gets out of reach.
    await page.locator("[data-element]").first().focus();
    for (let count = 0; count < 70; count++) await press("Shift+ArrowLeft");
    await expect.poll(async () => (await stored()).slides[0].elements[0].frame.x).toBe(-0.5);

    await button("Versiones").click();
    await button("Guardar versión").press("Enter");
    await button("Restaurar").waitFor();
    await expectAccessible(page);
    await press("Escape");
    await page.getByRole("textbox", { name: "Título del mazo" }).fill("Otra cosa");
    // What was typed last is kept before the version comes back.
    await button("Versiones").click();
    await button("Restaurar").press("Enter");
    await page.getByText("Antes de restaurar la versión 1").waitFor();
    await press("Escape");
    expect((await stored()).title).toBe("Sal y tensión");
    await button("Deshacer").click();
    await expect.poll(async () => (await stored()).title).toBe("Otra cosa");

    await button("Guardar como plantilla").click();
    await press("Enter");
    await page.getByText("Plantilla guardada", { exact: true }).waitFor();
    await button("Volver a todos los mazos").click();
    await button("Nuevo mazo").click();
    await page.keyboard.type("Nuevo");
    await page.getByLabel("Punto de partida").selectOption({ label: "Plantilla: Otra cosa (1 lámina)" });
    await press("Enter");
    await page.getByRole("textbox", { name: "Título del mazo" }).waitFor();
    expect((await contents()).map(({ type }) => type)).toEqual([
        "TITLE",
        "BULLETS",
        "BIBLIOGRAPHY",
        "FIGURE",
    ]);
});

test("what two windows write into one deck stays, as does the last word before one leaves", {
    timeout: 120_000,
}, async () => {
    const { id } = await backend.call("slides.deck_create", { title: "Dos", format_id: "SLIDES_16X9" });
    const first = await openPage(backend, `/laminas?mazo=${id}`);
    const second = await openPage(backend, `/laminas?mazo=${id}`);
    for (const [window, name] of [
        [first, "Portada"],
        [second, "Cita"],
    ] as const) {
        await window.getByRole("button", { name: "Lámina", exact: true }).click();
        await window.getByRole("dialog").getByRole("button", { name }).click();
        await window.locator("[data-element]").first().dblclick();
        await window.keyboard.type(`En ${name}`);
    }
    await first.keyboard.type(" a tiempo");
    await first.getByRole("link", { name: "Ideas" }).click();
    await expect
        .poll(async () =>
            (await backend.call("slides.deck_get", { id })).slides
                .flatMap(({ elements }) => elements[0].content)
                .map((content) => "text" in content && content.text)
                .sort(),
        )
        .toEqual(["En Cita", "En Portada a tiempo"]);

    // The slide that is open when one comes stays the one that is moved.
    const order = async () => (await backend.call("slides.deck_get", { id })).slides.map(({ name }) => name);
    const before = await order();
    await second.reload();
    await second.locator("[data-slide]").first().focus();
    for (let time = 0; time < 2; time++) await second.keyboard.press("Shift+PageDown");
    await expect.poll(order).toEqual(before.toReversed());
});

test("a carousel's text becomes a deck of its piece, which needs its signature", {
    timeout: 120_000,
}, async () => {
    const made = await backend.call("editorial.publication_create", { kind: "CAROUSEL", title: "Sal" });
    const { piece, audience, length_goal, units } = made;
    await backend.call("editorial.publication_save", {
        piece_id: piece.id,
        title: piece.title,
        audience,
        units: units.with(0, { ...units[0], heading: "Menos sal" }),
        length_goal,
        include_references: true,
        include_coi: false,
        number_units: true,
    });
    page = await openPage(backend, `/publicaciones?pieza=${piece.id}`);
    await button("Crear mazo en Láminas").click();
    await page.getByRole("textbox", { name: "Título del mazo" }).waitFor();
    const deck = await stored();
    expect(deck.piece_id).toBe(piece.id);
    expect(deck.slides.map(({ name }) => name)).toEqual(["Portada"]);

    // Until somebody has signed, and again once a slide has changed, it leaves as a draft only.
    const dialog = page.getByRole("dialog", { name: "Exportar láminas" });
    const final = dialog.getByRole("button", { name: "Exportar versión final" });
    const leave = async (name: string) => {
        await dialog.getByRole("button", { name }).press("Enter");
        await dialog.getByText("Exportación verificada").waitFor();
        await expectAccessible(page);
        const files = await dialog.getByRole("list", { name: "Archivos exportados" }).innerText();
        await press("Enter");
        await closed(dialog);
        return files;
    };
    await button("Exportar").press("Enter");
    await dialog.getByText("Solo se puede exportar un borrador de trabajo").waitFor();
    expect(await final.isDisabled()).toBe(true);
    await expectAccessible(page);
    expect(await leave("Exportar borrador")).toContain("01 Portada-BORRADOR.png");

    await button("Exportar").press("Enter");
    await dialog.getByRole("link", { name: "Abrir la revisión de la pieza" }).press("Enter");
    await page.getByLabel("Quién firma la revisión").fill("Dra. Gil");
    await button("Aprobar y firmar").press("Enter");
    await page.getByText("Aprobada por una persona").waitFor();
    await page.goBack();
    await button("Exportar").press("Enter");
    await dialog.getByText("Revisión humana vigente").waitFor();
    expect(await leave("Exportar versión final")).not.toContain("BORRADOR");
    const address = page.url();
    await page.getByRole("link", { name: "Archivo" }).click();
    await page.getByRole("tab", { name: "Tablero" }).click();
    await page.getByRole("region", { name: "Exportada: 1" }).getByText("Sal", { exact: true }).waitFor();
    await page.goto(address);

    await add("Texto");
    await page.keyboard.type("Y menos azúcar");
    await button("Exportar").press("Enter");
    await dialog.getByText("Solo se puede exportar un borrador de trabajo").waitFor();
    expect(await final.isDisabled()).toBe(true);

    // An Enter that follows too quickly decides nothing.
    await page.waitForTimeout(400);
    // A piece that is only passed over keeps its signature. What has to be pressed next has the focus.
    await dialog.getByRole("button", { name: "Desvincular de la pieza" }).press("Enter");
    await dialog.getByLabel("Pieza a la que pertenece").waitFor();
    await press("ArrowDown", "Tab");
    expect((await stored()).piece_id).toBeUndefined();
    await press("Enter");
    await expect.poll(async () => (await stored()).piece_id).toBe(piece.id);
});

// As grey levels, row by row.
const greys = (path: string) =>
    execFileSync("ffmpeg", ["-v", "error", "-i", path, "-f", "rawvideo", "-pix_fmt", "gray", "-"], {
        maxBuffer: 2 ** 26,
    });

// How many black pixels of one picture have nothing but white beside them in the other.
function strayInk(one: Buffer, other: Buffer, width: number) {
    const steps = [-1, 0, 1].flatMap((down) => [-1, 0, 1].map((right) => down * width + right));
    return one.filter((grey, at) => grey < 60 && steps.every((step) => !(other[at + step] < 225))).length;
}

test("a deck leaves by keyboard, its letters where they are, and a stop says what there is", {
    timeout: 180_000,
}, async () => {
    const { id, format } = await backend.call("slides.deck_create", {
        title: "Sal",
        format_id: "CAROUSEL_4X5",
        theme_id: "papel",
    });
    page = await openPage(backend, `/laminas?mazo=${id}`);
    await button("Añadir la primera lámina").press("Enter");
    await page.getByRole("dialog").getByRole("button", { name: "En blanco" }).press("Enter");
    await add("Título");
    await page.keyboard.type("¿Ωmega-3? Más de 5 años");

    await button("Exportar").press("Enter");
    const dialog = page.getByRole("dialog", { name: "Exportar láminas" });
    const start = dialog.getByRole("button", { name: "Exportar 1 lámina" });
    await start.waitFor();
    await expectAccessible(page);
    await dialog.getByLabel("Resolución del PNG").selectOption("1");
    await start.press("Enter");
    await dialog.getByText("Exportación verificada").waitFor();
    await expectAccessible(page);
    const files = await backend.call("slides.exports", { id });
    expect(files.map(({ file_name: name }) => name).sort()).toEqual([
        "01 En blanco.png",
        "Sal.pdf",
        "Sal.pptx",
        "manifiesto.json",
    ]);
    const [picture, document] = ["PNG", "PDF"].map(
        (wanted) => files.find((file) => file.format === wanted)?.path ?? "",
    );
    execFileSync("pdftoppm", ["-r", "96", "-png", "-singlefile", document, join(folder, "pagina")]);
    const [drawn, printed] = [picture, join(folder, "pagina.png")].map(greys);
    expect(drawn.length).toBe(format.width * format.height);
    expect(strayInk(drawn, printed, format.width)).toBe(0);
    expect(strayInk(printed, drawn, format.width)).toBe(0);

    await press("Enter");
    await closed(dialog);
    await page.route("**/rpc/**", async (route) => {
        if (route.request().postData()?.includes("slides.export_file_commit")) await press("Escape");
        await route.continue();
    });
    await button("Exportar").press("Enter");
    await start.press("Enter");
    await dialog.getByText("hay 1 archivo de una exportación incompleta").waitFor();
    await expectAccessible(page);
    await page.unrouteAll({ behavior: "wait" });
    await press("Escape");
    await dialog.waitFor({ state: "detached" });

    // What the author declares may stand on a slide: until it can be read, nothing leaves. To ask for it again, nobody has
    // to wait until the deck has been looked through.
    let isAway = true;
    let letSearch = () => {};
    const searching = new Promise<void>((resolve) => (letSearch = resolve));
    await page.route("**/rpc/**", async (route) => {
        const request = route.request().postData();
        if (isAway && request?.includes("store.conflicts"))
            return route.fulfill({
                json: { ok: false, error: { code: "IO", message: "El disco no responde." } },
            });
        if (request?.includes("slides.deck_search")) await searching;
        return route.continue();
    });
    await button("Exportar").press("Enter");
    await dialog.getByText("El disco no responde.").waitFor();
    expect(await start.count()).toBe(0);
    isAway = false;
    await dialog.getByRole("button", { name: "Reintentar" }).press("Enter");
    letSearch();
    await start.waitFor();
    await page.unrouteAll({ behavior: "wait" });

    // A source that the library no longer has is no failure: the deck may leave without it.
    await press("Escape");
    await dialog.waitFor({ state: "detached" });
    const deck = await backend.call("slides.deck_get", { id });
    const [{ content }] = deck.slides[0].elements;
    deck.slides[0].elements[0].content = {
        ...(content as Extract<typeof content, { type: "TITLE" }>),
        type: "QUOTE",
        attribution: "",
        source_id: "perdida",
    };
    await backend.call("slides.deck_save", { deck });
    await page.getByRole("main").getByText("Cita", { exact: true }).first().waitFor();
    await button("Exportar").press("Enter");
    await dialog.getByText("Se cita una fuente que ya no está en tu biblioteca").waitFor();
    await start.waitFor();
});
