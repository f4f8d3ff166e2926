import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";
import { storeScript } from "./scripts";

let backend: Backend;
let page: Page;
beforeAll(async () => {
    backend = await Backend.start();
    const passage = "Reducir un poco la sal ya baja la tensión de muchas personas. ".repeat(6);
    storeScript(backend.dataDir, "Sal y tensión", [[passage, passage], [passage]]);
    storeScript(backend.dataDir, "Dormir bien", [[passage]]);
    page = await openPage(backend, "/plato");
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

const button = (name: string) => page.getByRole("button", { name, exact: true });
const notes = () => page.getByLabel("Notas de la sesión");
const time = () => page.getByRole("timer").innerText();
const tab = (name: string) => page.getByRole("tab", { name }).click();
const status = async () => (await backend.call("capture.status", {})).session;

async function choose(label: string, option: RegExp) {
    const field = page.getByLabel(label, { exact: true });
    await field.selectOption(await field.getByRole("option", { name: option }).innerText());
}

async function prepare() {
    await button("Comprobar y preparar").click();
    await page.locator("button:focus", { hasText: "Grabar" }).waitFor();
}

test("a speaker prepares, records with a text, pauses, marks, writes notes and stops", async () => {
    await page.getByRole("button", { name: "Sal y tensión" }).click();
    await page.getByRole("button", { name: "Dormir bien" }).click();
    await choose("Cámara", /sintética/);
    await choose("Micrófono", /sintético/);
    await expectAccessible(page);
    await prepare();

    // Other devices make another session; what was written goes along.
    await tab("Notas");
    await notes().fill("Sonreír");
    await button("Cambiar dispositivos").click();
    // Whoever looks elsewhere meanwhile stays there, and finds the session prepared.
    const moved = page.waitForResponse(
        (reply) => reply.request().postDataJSON()?.cmd === "capture.notes_set" && reply.ok(),
    );
    await button("Comprobar y preparar").click();
    await page.getByRole("link", { name: "Ideas" }).click();
    await moved;
    await page.getByRole("heading", { name: "Ideas", level: 1 }).waitFor();
    expect(new URL(page.url()).pathname).toBe("/ideas");
    await page.getByRole("link", { name: "Plató" }).click();
    await button("Grabar").waitFor();
    await tab("Notas");
    await expect.poll(() => notes().inputValue()).toBe("Sonreír");
    await tab("Teleprompter");
    await expectAccessible(page);

    await page.keyboard.press("r");
    await button("Detener").waitFor();
    const text = page.getByRole("region", { name: "Teleprompter" });
    const place = () => text.getByText("Parte 1").evaluate((title) => title.getBoundingClientRect().top);
    const before = await place();
    await expect.poll(place).toBeLessThan(before - 20);
    await expect.poll(time).not.toBe("00:00");
    const picture = page.getByRole("img", { name: "Vista previa: Cámara" });
    await expect.poll(() => picture.evaluate((canvas: HTMLCanvasElement) => canvas.height)).toBe(360);
    for (const part of [picture, page.getByRole("meter"), page.getByRole("timer"), button("Detener")]) {
        const box = await part.boundingBox();
        expect(box && box.y >= 0 && box.y + box.height <= 800 && box.x + box.width <= 1280).toBe(true);
    }
    await expectAccessible(page);

    await page.keyboard.press("p");
    await button("Reanudar").waitFor();
    await page.keyboard.press("b");
    const marked = await page.getByText(/^Toma buena · \d/).innerText();
    // A busy page shows the last second a moment after the pause.
    await expect.poll(async () => `Toma buena · ${await time()}`).toBe(marked);
    await page.keyboard.press("n");
    await page.keyboard.press("p");
    await button("Pausar").waitFor();

    // Leaves in mid-word, with the letter for a section that is also a key of the studio, and comes back.
    await tab("Notas");
    await notes().press("End");
    await notes().pressSequentially(" y respi");
    await notes().blur();
    await page.keyboard.type("gm");
    await page.getByRole("heading", { name: "Montaje", level: 1 }).waitFor();
    const session = await status();
    expect(session?.state).toBe("RECORDING");
    await expect
        .poll(async () => (await backend.call("capture.notes_get", { session_id: session?.id ?? "" })).text)
        .toBe("Sonreír y respi");
    await page.getByRole("link", { name: "REC" }).click();
    await button("Detener").waitFor();
    await tab("Teleprompter");
    expect(await page.getByRole("switch", { name: "Modo espejo" }).isChecked()).toBe(false);
    await page.goto(new URL("/plato", backend.url).href);
    await text.getByText("Reducir un poco").first().waitFor();

    await page.keyboard.press("Shift+S");
    await page.getByText("Sesión lista para montar").waitFor();
    await page
        .getByRole("alert")
        .or(page.getByRole("status"))
        .getByText("Ya puedes pasar a Montaje.")
        .waitFor();
    await expectAccessible(page);
    const stored = await backend.call("store.session", { id: session?.id ?? "" });
    expect(stored).toMatchObject({ state: "READY_TO_EDIT", title: "Sal y tensión", pauses: [{}] });
    expect(stored.markers.map(({ kind, label }) => `${kind} ${label}`)).toEqual(
        expect.arrayContaining([
            "SCRIPT_CHANGE Sal y tensión",
            "GOOD_TAKE Toma buena",
            "SCRIPT_CHANGE Dormir bien",
        ]),
    );
}, 120_000);

test("what two windows write at once into the same notes stays", async () => {
    await page.goto(new URL("/plato", backend.url).href);
    await choose("Micrófono", /sintético/);
    await prepare();
    const other = await openPage(backend, "/plato");
    const fields = [page, other].map((window) => window.getByLabel("Notas de la sesión"));
    for (const window of [page, other]) await window.getByRole("tab", { name: "Notas" }).click();
    await Promise.all(
        ["Respirar hondo antes", "Mirar a la cámara"].map((text, index) =>
            fields[index].pressSequentially(text, { delay: 100 }),
        ),
    );
    for (const field of fields)
        await expect
            .poll(async () => (await field.inputValue()).split("\n").sort())
            .toEqual(["Mirar a la cámara", "Respirar hondo antes"]);
});

test("the script that somebody wants to record gives the take its name, whatever was prepared before", async () => {
    const last = await status();
    if (last) await backend.call("capture.cancel", { session_id: last.id });
    const open = async (title: string) => {
        const { id } = storeScript(backend.dataDir, title, [["Cada paso cuenta. "]]);
        await page.goto(new URL(`/plato?guion=${id}`, backend.url).href);
    };
    const isPrepared = async (title: string) => {
        await expect.poll(async () => (await status())?.title, { timeout: 20_000 }).toBe(title);
        await page.getByRole("region", { name: "Teleprompter" }).getByText("Cada paso").waitFor();
    };
    await open("Beber agua");
    await choose("Micrófono", /sintético/);
    await prepare();
    await isPrepared("Beber agua");
    await open("Caminar a diario");
    await isPrepared("Caminar a diario");
});
