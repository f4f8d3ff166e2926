import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { EditDecisionList } from "../ui/src/api/contracts";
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

async function openPiece() {
    const session = await backend.call("media.dev_fixture_session", { seconds: 60 });
    const { piece, edl } = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: 60 * SECOND },
        aspect: "HORIZONTAL16X9",
        title: "La sal y la tensión",
    });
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

test("proposals by rules are accepted with one key, and taken back, without a mouse", async () => {
    const { page, stored } = await openPiece();
    const before = await stored();
    await button(page, "Asistente de montaje").press("Enter");
    await button(page, "Proponer sin conexión").press("Enter");
    await page.getByText("Modo sin conexión · reglas").waitFor();
    await expectAccessible(page);

    await button(page, "Rechazar").first().press("Enter");
    await expect.poll(() => focused(page)).toMatch(/^00:10.5 .*No es lo mismo.*: Rechazar$/);
    await page.keyboard.press("Shift+Tab");
    await page.keyboard.press("Enter");
    await expect.poll(() => focused(page)).toMatch(/^00:45.5 .*Mañana.*: Aceptar$/);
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

    // What was decided is still there after a look at something else.
    await button(page, "Cerrar el asistente").press("Enter");
    await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe("Añadir");
    await button(page, "Asistente de montaje").press("Enter");
    await page.getByText("Rechazada", { exact: true }).waitFor();
    await page.close();
});
