import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

const folder = mkdtempSync(join(tmpdir(), "vellamor-models-"));
const file = join(folder, "voice.bin");
execFileSync("node", [join(import.meta.dirname, "silero.mjs"), file]);
const whole = readFileSync(file);

// What the hub on this machine answers next.
const answers = {
    whole: (response: ServerResponse) => response.end(whole),
    damaged: (response: ServerResponse) => response.end(Buffer.alloc(whole.length)),
    endless: (response: ServerResponse) => response.write(whole.subarray(0, whole.length / 2)),
    brokenOff: (response: ServerResponse) => {
        response.write(whole.subarray(0, 1000));
        setTimeout(() => response.destroy(), 50);
    },
};
let answer: keyof typeof answers = "whole";
const hub = createServer((_, response) => {
    response.setHeader("content-length", whole.length);
    answers[answer](response);
});

let backend: Backend;
let page: Page;
beforeAll(async () => {
    await new Promise<void>((ready) => void hub.listen(0, "127.0.0.1", ready));
    const address = `http://127.0.0.1:${(hub.address() as AddressInfo).port}`;
    const first = await Backend.start({ dataDir: folder });
    await first.stop();
    execFileSync("sqlite3", [
        join(folder, "vellamor.sqlite"),
        `INSERT INTO settings VALUES ('egress.model_hub', '"${address}"', '')`,
    ]);
    backend = await Backend.start({
        dataDir: folder,
        environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" },
    });
    page = await openPage(backend, "/ajustes?seccion=modelos");
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    hub.closeAllConnections();
    hub.close();
    rmSync(folder, { recursive: true });
});

const button = (name: string | RegExp, within: Page | Locator = page) =>
    within.getByRole("button", { name, exact: true });
const rowOf = (label: string) =>
    page.getByRole("listitem").filter({ has: page.getByRole("heading", { name: label }) });
const voice = () => rowOf("Silero VAD v5.1.2");
// What the row says of the last attempt; a notice tells it too.
const failure = (text: string) => voice().locator("> .vm-notice", { hasText: text });

async function download() {
    await button("Descargar Silero VAD v5.1.2…").click();
    const dialog = page.getByRole("dialog");
    await dialog.getByText("127.0.0.1", { exact: true }).waitFor();
    expect(await button("Descargar", dialog).isDisabled()).toBe(true);
    await expectAccessible(page);
    await dialog.getByRole("checkbox").check();
    await button("Descargar", dialog).click();
}

// A model that counts as installed, whatever it holds.
function install(name: string, size: number) {
    const models = join(folder, "modelos", "whisper");
    mkdirSync(models, { recursive: true });
    writeFileSync(join(models, name), "");
    truncateSync(join(models, name), size);
}

beforeEach(() => {
    answer = "whole";
});

test("a model arrives with consent, after one attempt that was cancelled and two that failed", async () => {
    await voice().waitFor();
    await expectAccessible(page);
    answer = "endless";
    await download();
    await voice().getByText("Descargando… 50 %").waitFor();
    await expectAccessible(page);
    await button("Cancelar descarga", voice()).click();
    await button("Descargar Silero VAD v5.1.2…").waitFor();

    answer = "damaged";
    await download();
    await failure("no coincide con su huella").waitFor();
    await expectAccessible(page);
    answer = "brokenOff";
    await download();
    await failure("no coincide").waitFor({ state: "detached" });
    await failure("").waitFor();

    answer = "whole";
    await download();
    await voice().getByText("Instalado").waitFor();
    await button("Verificar", voice()).click();
    await page.getByText("Silero VAD v5.1.2: archivo íntegro").waitFor();
    await button("Eliminar", voice()).click();
    await expectAccessible(page);
    await button("Eliminar modelo").click();
    await button("Descargar Silero VAD v5.1.2…").waitFor();
});

async function tabTo(target: Locator) {
    for (let step = 0; step < 80; ++step) {
        if (await target.evaluate((element) => element === document.activeElement)) return;
        await page.keyboard.press("Tab");
    }
    throw new Error("the keyboard never gets there");
}

test("the keyboard alone installs a model and chooses another as the default", async () => {
    install("ggml-tiny.bin", 77_691_713);
    install("ggml-base.bin", 147_951_465);
    await page.reload();
    await rowOf("Whisper base").getByText("Predeterminado").waitFor();
    await tabTo(button("Usar por defecto", rowOf("Whisper tiny")));
    await page.keyboard.press("Enter");
    await rowOf("Whisper tiny").getByText("Predeterminado").waitFor();

    await tabTo(button("Descargar Silero VAD v5.1.2…"));
    await page.keyboard.press("Enter");
    await tabTo(page.getByRole("checkbox"));
    await page.keyboard.press("Space");
    await page.keyboard.press("Enter");
    await voice().getByText("Instalado").waitFor();
    await expectAccessible(page);
});

test("the vocabulary is kept while one looks elsewhere, and saved on demand", async () => {
    await page.getByLabel("Términos que el reconocimiento debe esperar").fill("FEVI\n FEVI\napixabán");
    await button("Añadir corrección").click();
    await page.getByLabel("Palabra reconocida 1").fill("dos palabras");
    await page.getByText("Las correcciones de varias palabras no se guardan").waitFor();
    await page.getByLabel("Palabra reconocida 1").fill("febi");
    await page.getByLabel("Corrección 1", { exact: true }).fill("FEVI");
    await page.getByRole("link", { name: "Ideas", exact: true }).click();
    await page.goBack();
    await page.getByText("Hay cambios sin guardar.").waitFor();
    await expectAccessible(page);
    await button("Guardar vocabulario").click();
    await page.getByText("Vocabulario guardado").waitFor();
    expect(await backend.call("analysis.vocabulary")).toEqual({
        terms: ["FEVI", "apixabán"],
        replacements: [{ from: "febi", to: "FEVI" }],
    });
    await expect.poll(() => page.getByText("Hay cambios sin guardar.").count()).toBe(0);
});

test("the welcome offers both ways, and installs what transcribing here needs", async () => {
    rmSync(join(folder, "modelos", "whisper"), { recursive: true });
    answer = "damaged";
    await page.goto(new URL("/bienvenida", backend.url).href);
    await button("Continuar").click();
    await page.getByText("Modelo recomendado:").waitFor();
    await expectAccessible(page);
    await page.getByRole("checkbox").check();
    await button(/^Instalar Whisper/).click();
    await button("Reintentar la instalación").waitFor();
    await expectAccessible(page);

    install("ggml-base.bin", 147_951_465);
    await page.reload();
    await button("Continuar").click();
    await button("Usar la transcripción en este equipo").click();
    await page.getByText("Todo listo para transcribir.").waitFor();
    expect((await backend.call("analysis.transcription_mode")).mode).toBe("local");
    await expectAccessible(page);
    await button("Continuar").click();
    await page.getByRole("heading", { name: "Todo listo" }).waitFor();
});
