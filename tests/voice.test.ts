import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";
import { storeScript } from "./scripts";
import { installModel, readingLine, Speaker, scriptWords } from "./speaker";

const folder = mkdtempSync(join(tmpdir(), "vellamor-speaker-"));
const speaker = new Speaker(folder, scriptWords(400));
let backend: Backend;
let page: Page;
beforeAll(async () => {
    backend = await Backend.start({ environment: { VELLAMOR_VELLAMOR_ASR: speaker.program() } });
    installModel(backend.dataDir);
    storeScript(backend.dataDir, "Sal y tensión", [speaker.passages(40)]);
    page = await openPage(backend, "/plato");
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    rmSync(folder, { recursive: true });
});

const button = (name: string) => page.getByRole("button", { name, exact: true });

const isFollowing = () => page.getByText(/^Siguiendo tu voz · palabra \d+ de 400$/).waitFor();
const place = async () => (await readingLine(page)).offset;
const lastWord = async () => (await readingLine(page)).last;

// How far the speaker is from the line that the text shows him, in words.
async function distance() {
    const { first, last } = await readingLine(page);
    const spoken = speaker.word();
    return Math.max(0, first - spoken, spoken - last);
}

test("the text keeps pace with a speaker, and goes on without his voice", { timeout: 180_000 }, async () => {
    await page.getByRole("button", { name: "Sal y tensión" }).click();
    await page.getByLabel("Cámara", { exact: true }).selectOption("");
    await page.getByLabel("Micrófono", { exact: true }).selectOption("synthetic:mic");
    await button("Comprobar y preparar").click();
    await button("Grabar").waitFor();
    await page.getByRole("tab", { name: "Teleprompter" }).click();
    // With the keyboard, whose letters stay those of the studio.
    await page.getByRole("tab", { name: "Teleprompter" }).press("Tab");
    await page.getByRole("radio", { name: "Velocidad fija" }).press("ArrowRight");
    await expectAccessible(page);

    await page.keyboard.press("r");
    await isFollowing();
    const seconds = speaker.begin([{ readTo: 25 }]);
    await page.waitForTimeout(seconds * 1000);
    await expect.poll(distance, { timeout: 3000 }).toBeLessThan(12);
    // He leaves out a paragraph.
    speaker.begin([{ goTo: 75 }, { readTo: 110 }]);
    await expect.poll(lastWord, { timeout: 15_000 }).toBeGreaterThan(70);
    await expect.poll(distance).toBeLessThan(12);

    // A pause leaves the text where it is, and so does what was said before it.
    await page.keyboard.press("p");
    await button("Reanudar").waitFor();
    const paused = await place();
    speaker.begin([{ goTo: 110 }, { readTo: 150 }]);
    await page.keyboard.press("p");
    await isFollowing();
    expect(await place()).toBeGreaterThan(paused - 1);
    await expect.poll(lastWord, { timeout: 15_000 }).toBeGreaterThan(120);
    await expect.poll(distance).toBeLessThan(12);

    speaker.killProgram();
    await page.getByText(/^El seguimiento por voz ha perdido la referencia/).waitFor();
    const lost = await place();
    await expect.poll(place).toBeGreaterThan(lost + 100);
    await expectAccessible(page);
});

test("the real speech program listens during a recording", { timeout: 180_000 }, async () => {
    const backend = await Backend.start();
    const writer = join(import.meta.dirname, "speech_models.mjs");
    execFileSync("node", [writer, "tiny", installModel(backend.dataDir)]);
    // What the small model hears in every sound.
    const { id } = storeScript(backend.dataDir, "Saludo", [["Hola, señora. Hoy hablamos de la sal."]]);
    const events = await backend.events();
    const { session } = await backend.call("capture.preflight", {
        config: {
            title: "Saludo",
            tracks: [{ kind: "MICROPHONE", device_id: "synthetic:mic" }],
            segment_ms: 2000,
            video_kbps_estimate: 0,
            min_free_disk_mib: 64,
        },
    });
    const session_id = session?.id ?? "";
    await backend.call("capture.start", { session_id });
    const status = await backend.call("analysis.prompter_start", { session_id, script_id: id });
    expect(status).toMatchObject({ mode: "voice", model: "Whisper tiny", total_words: 7 });
    const { payload } = await events.next("PROMPTER_PROGRESS");
    expect(payload).toMatchObject({ session_id, script_id: id, word_index: 6, confidence: 1, mode: "voice" });
    expect(await backend.call("analysis.prompter_stop", { session_id })).toBe(true);
    await events.end();
    await backend.call("capture.stop", { session_id });
    expect(await backend.stop()).toBe(0);
});
