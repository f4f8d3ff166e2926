import { execFileSync } from "node:child_process";
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Job } from "../ui/src/api/contracts";
import { AiProvider } from "./ai_provider";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

const dataDir = mkdtempSync(join(tmpdir(), "vellamor-cloud-"));
const start = () => Backend.start({ dataDir, environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } });

let cloud: AiProvider;
let backend: Backend;
let page: Page;
let session: { session_id: string };
beforeAll(async () => {
    cloud = await AiProvider.start();
    backend = await start();
    const [{ config, task_models }] = await backend.call("ai.providers");
    await backend.call("ai.provider_save", { ...config, task_models, base_url: cloud.url });
    const talk = join(dataDir, "charla.wav");
    const words = "<break time='1s'/> La sal sube la tensión. ".repeat(60);
    execFileSync("espeak-ng", ["-m", "-v", "es", "-w", talk, words]);
    session = { session_id: (await backend.call("analysis.import_talk", { path: talk })).id };
});
afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    await cloud.stop();
    rmSync(dataDir, { recursive: true });
});

async function ended({ id }: Job) {
    for (;;) {
        const job = await backend.call("jobs.get", { id });
        if (job.finished_at) return job;
        await new Promise((resume) => setTimeout(resume, 100));
    }
}

test("a new user learns what the cloud needs and where his voice goes", async () => {
    page = await openPage(backend, "/bienvenida");
    await page.getByRole("button", { name: "Continuar" }).click();
    await page.getByText("solo el audio, nunca el vídeo").waitFor();
    await page.getByText("Falta la clave de Vellamor Cloud").waitFor();
    await page.getByRole("button", { name: "Ahora no" }).waitFor();
    await expectAccessible(page);
    expect((await ended(await backend.call("analysis.transcribe_start", session))).error?.message).toBe(
        "Falta la clave de Vellamor Cloud.",
    );
    expect(cloud.received).toEqual([]);

    await page.getByRole("link", { name: "Añadir la clave" }).click();
    await page.getByRole("button", { name: "Añadir clave" }).click();
    await page.keyboard.type("clave-de-prueba");
    await page.keyboard.press("Enter");
    await page.getByText("Clave guardada").waitFor();
    await page.goto(new URL("/ajustes?seccion=modelos", backend.url).href);
    await page.getByText("Destino del audio: 127.0.0.1").waitFor();
    expect(await page.getByText("Falta la clave").count()).toBe(0);
});

test("what was transcribed before the program was killed is not sent again", {
    timeout: 120_000,
}, async () => {
    const received = (count: number) =>
        expect.poll(() => cloud.received.length, { timeout: 60_000 }).toBeGreaterThanOrEqual(count);
    cloud.answer = { text: "La sal sube la tensión.", seconds: 3 };
    await backend.call("analysis.transcribe_start", session);
    await received(2);
    cloud.answer = { seconds: 600 };
    await received(3);
    await backend.stop("SIGKILL");

    const before = cloud.received.length;
    cloud.answer = { text: "La sal sube la tensión." };
    backend = await start();
    expect(readdirSync(join(dataDir, "cache", "analysis"))).not.toContain("temporal");
    await backend.call("ai.key_set", { provider_id: "vellamor", key: "clave-de-prueba" });
    const job = await ended(await backend.call("analysis.transcribe_start", session));
    expect(job.error).toBeNull();
    const sent = (job.result as { cloud: { requests: number; cache_hits: number } }).cloud;
    expect(sent.cache_hits).toBeGreaterThan(0);
    expect(cloud.received.length - before).toBe(sent.requests);
});
