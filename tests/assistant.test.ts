import { execFileSync } from "node:child_process";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { EditDecisionList } from "../ui/src/api/contracts";
import { cut } from "../ui/src/views/montaje/list/edits";
import { heardIn } from "../ui/src/views/montaje/list/heard";
import { AiProvider } from "./ai_provider";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

let provider: AiProvider;
let backend: Backend;

beforeAll(async () => {
    provider = await AiProvider.start();
    backend = await Backend.start({ environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } });
});

afterAll(async () => {
    await closeBrowser();
    await backend.stop();
    await provider.stop();
});

const SECOND = 1_000_000_000;

async function openPiece({ seconds = 60, removed = [] as [number, number][] } = {}) {
    const session = await backend.call("media.dev_fixture_session", { seconds });
    const { piece, edl } = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: seconds * SECOND },
        aspect: "HORIZONTAL16X9",
        title: "La sal y la tensión",
    });
    // From the end, so that the times are those of the recording.
    const list = removed.reduceRight(
        (rest, [start, end]) => cut(rest, { start_ns: start * SECOND, end_ns: end * SECOND }),
        edl,
    );
    if (list !== edl) await backend.call("media.edl_save", { edl: list, summary: "Quitar silencios" });
    const page = await openPage(backend, `/montaje?pieza=${piece.id}`);
    await button(page, "Asistente de montaje").waitFor();
    return { page, stored: () => backend.call("media.edl_get", { edl_id: edl.id }) };
}

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const focused = (page: Page) =>
    page.evaluate(() => {
        const place = document.activeElement?.closest("li, section");
        return `${place?.querySelector("h3, p")?.textContent}: ${document.activeElement?.textContent}`;
    });
const titles = ({ tracks }: EditDecisionList) =>
    tracks.flatMap(({ items }) => items.flatMap(({ kind }) => (kind.type === "TITLE" ? [kind.text] : [])));

// A second Enter that comes as fast as that of somebody who presses it twice decides nothing.
const TO_THINK = 400;

test("proposals by rules are accepted with one key, and taken back, without a mouse", async () => {
    const { page, stored } = await openPiece();
    const before = await stored();
    await button(page, "Asistente de montaje").press("Enter");
    await button(page, "Proponer sin conexión").press("Enter");
    await page.getByText("Modo sin conexión · reglas").waitFor();
    await expectAccessible(page);

    await page.waitForTimeout(TO_THINK);
    await button(page, "Rechazar").first().press("Enter");
    await expect.poll(() => focused(page)).toMatch(/^00:10.5 .*No es lo mismo.*: Rechazar$/);
    await page.keyboard.press("Shift+Tab");
    await page.keyboard.press("Enter");
    await expect.poll(() => focused(page)).toMatch(/^00:45.5 .*Mañana.*: Aceptar$/);
    await page.waitForTimeout(TO_THINK);
    await page.keyboard.press("Enter");
    await expect.poll(() => focused(page)).toMatch(/Fundido a negro.*: Aceptar$/);
    await page.keyboard.press("Control+s");
    await expect.poll(async () => titles(await stored())).toHaveLength(2);

    // One by the panel, one by the editor: both know of it.
    await button(page, "Deshacer la última aceptación").press("Enter");
    await expect.poll(() => page.getByText("Aceptada", { exact: true }).count()).toBe(1);
    await page.keyboard.press("Control+z");
    await expect.poll(() => page.getByText("Aceptada", { exact: true }).count()).toBe(0);
    await page.keyboard.press("Control+s");
    await expect.poll(async () => (await stored()).tracks).toEqual(before.tracks);

    // The keys work the piece then. What was decided is still there after a look at something else.
    await button(page, "Cerrar el asistente").press("Enter");
    await page.getByRole("region", { name: "Imagen" }).and(page.locator(":focus")).waitFor();
    await button(page, "Asistente de montaje").press("Enter");
    await page.getByText("Rechazada", { exact: true }).waitFor();
    await page.close();
});

// What an AI would answer that has read the text: a long word of each sentence, at the time that stands beside it.
function stressedIn(body: string) {
    const text: string = JSON.parse(body)
        .messages.map(({ content }: { content: string }) => content)
        .join("\n");
    const sentences = [...text.matchAll(/^s\d+ \[([\d.]+)–([\d.]+)\] (.+)$/gm)];
    const operations = sentences.map(([, start, end, said]) => ({
        type: "SUBTITLE_EMPHASIS",
        start_ms: Number(start) * 1000,
        end_ms: Number(end) * 1000,
        words: said.match(/\p{L}{8,}/gu)?.slice(0, 1),
        reason: "Es lo importante.",
    }));
    return JSON.stringify({ operations });
}

// Stressed words, and the second of the recording at which their sentence begins.
function stressed(list: EditDecisionList) {
    return list.tracks.flatMap(({ items }) =>
        items.flatMap(({ kind, timeline: { start_ns: at } }) => {
            if (kind.type !== "SUBTITLE_EMPHASIS") return [];
            const stretch = heardIn(list).find(
                ({ timeline }) => timeline.start_ns <= at && at < timeline.end_ns,
            );
            return [
                [
                    kind.words[0],
                    stretch && (stretch.source.start_ns + at - stretch.timeline.start_ns) / SECOND,
                ],
            ];
        }),
    );
}

test("an AI is sent what is left in the piece, and its proposals stay with their sentences", async () => {
    const [{ config, task_models }] = await backend.call("ai.providers");
    await backend.call("ai.provider_save", { ...config, task_models, base_url: provider.url });
    await backend.call("ai.key_set", { provider_id: config.id, key: "clave-de-prueba" });
    let answer = () => {};
    provider.answer = {
        text: stressedIn,
        after: new Promise((resume) => {
            answer = resume;
        }),
    };
    // The silences, and the last figure of the second sentence.
    const { page, stored } = await openPiece({
        seconds: 16,
        removed: [
            [5.15, 5.45],
            [9, 10.45],
        ],
    });
    await button(page, "Asistente de montaje").press("Enter");
    await button(page, "Proponer con IA").press("Enter");
    await button(page, "Autorizar y enviar").waitFor();
    await page.waitForTimeout(TO_THINK);
    await button(page, "Autorizar y enviar").press("Enter");
    await expect.poll(() => provider.received.length).toBe(1);
    const [{ body }] = provider.received;
    expect(body).toContain("La hipertensión arterial afecta a 1 de cada 3 adultos.");
    expect(body).not.toContain("140 mmHg");

    // Meanwhile the first sentence goes, and a marker comes and gets its name.
    await page.keyboard.press("Home");
    await page.keyboard.press("i");
    for (let second = 0; second < 5; second++) await page.keyboard.press("Shift+ArrowRight");
    await page.keyboard.press("o");
    await page.keyboard.press("Delete");
    await page.keyboard.press("m");
    await button(page, "Cerrar el asistente").press("Enter");
    await page.getByLabel("Nombre", { exact: true }).press("Control+a");
    await page.keyboard.type("Dicho con calma");
    await button(page, "Asistente de montaje").press("Enter");
    await page.keyboard.press("Control+s");
    await expect.poll(async () => JSON.stringify(await stored())).toContain("Dicho con calma");
    answer();
    await page.getByText("Con IA · ").waitFor();
    await page.getByRole("button", { name: "propuesta descartada por la validación" }).press("Enter");
    await page.getByText("Ese tramo ya no está en la pieza (se ha cortado o movido).").waitFor();
    await expectAccessible(page);

    // What the rules propose doesn't take the place of what was paid for.
    await button(page, "Proponer sin conexión").press("Enter");
    await page.getByText("2 de ellas de la IA").waitFor();
    await page.waitForTimeout(TO_THINK);
    await button(page, "Aceptar todas las de este tipo").first().press("Enter");
    await page.getByText("Aceptada", { exact: true }).first().waitFor();
    await page.keyboard.press("Control+s");
    await expect
        .poll(async () => stressed(await stored()))
        .toEqual([
            ["2015", 5.5],
            ["aleatorizado", 5.5],
            ["25", 10.5],
            ["relativo", 10.5],
        ]);
    await page.close();
});

test("clips that were paid for and can't be stored wait until they can", async () => {
    const [{ config, task_models }] = await backend.call("ai.providers");
    await backend.call("ai.provider_save", { ...config, task_models, base_url: provider.url });
    await backend.call("ai.key_set", { provider_id: config.id, key: "clave-de-prueba" });
    const clip = { start_id: "1", end_id: "2", title: "Propuesto por la IA", reason: "Aclara" };
    provider.answer = { text: JSON.stringify({ clips: [clip] }) };
    const { id } = await backend.call("media.dev_fixture_session", { seconds: 20 });
    const page = await openPage(backend, `/montaje?sesion=${id}`);
    const database = join(backend.dataDir, "vellamor.sqlite");
    const change = (sql: string) => execFileSync("sqlite3", [database, sql]);
    change("CREATE TRIGGER full BEFORE INSERT ON clip_candidates BEGIN SELECT RAISE(ABORT, 'full'); END");
    const asked = provider.received.length;
    await button(page, "Pedir propuestas a la IA").click();
    await button(page, "Autorizar y enviar").click();
    await page.getByText("La IA ha propuesto clips, pero no se han podido guardar.").waitFor();
    await expectAccessible(page);
    change("DROP TRIGGER full");
    await button(page, "Guardar los clips").click();
    await page.getByText("Clips guardados").waitFor();
    await page.getByText("Propuesto por la IA").first().waitFor();
    expect(await button(page, "Guardar los clips").count()).toBe(0);
    expect(provider.received.length).toBe(asked + 1);
});
