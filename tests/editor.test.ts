import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { EdlTrackKind } from "../ui/src/api/contracts";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

let backend: Backend;

beforeAll(async () => {
    backend = await Backend.start();
});

afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

const SECOND = 1_000_000_000;

// Without its light copies there is neither picture nor sound, and everything else works.
async function openPiece() {
    const session = await backend.call("media.dev_fixture_session", { seconds: 8 });
    const { piece, edl } = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: 8 * SECOND },
        aspect: "VERTICAL9X16",
        title: "La sal y la tensión",
    });
    const page = await openPage(backend, `/montaje?pieza=${piece.id}`);
    await page.getByRole("button", { name: "Dividir" }).waitFor();
    const stored = () => backend.call("media.edl_get", { edl_id: edl.id });
    const itemsOf = async (kind: EdlTrackKind) =>
        (await stored()).tracks.flatMap((track) => (track.kind === kind ? track.items : []));
    return { page, stored, itemsOf };
}

async function press(page: Page, ...keys: string[]) {
    for (const key of keys) await page.keyboard.press(key);
}

test("a piece is cut with the keyboard alone, and every step can be undone", async () => {
    const { page, stored, itemsOf } = await openPiece();
    await expectAccessible(page);
    const seconds = async () => (await stored()).duration_ns / SECOND;
    await press(page, "Shift+ArrowRight", "Shift+ArrowRight", "b", "Shift+ArrowRight", "q", "Control+s");
    await expect.poll(seconds).toBe(7);
    expect((await itemsOf("AUDIO")).map(({ timeline }) => timeline.start_ns / SECOND)).toEqual([0, 2]);
    await press(page, "i", "Shift+ArrowRight", "o", "Delete", "Control+s");
    await expect.poll(seconds).toBe(6);
    await press(page, "Control+z", "Control+z", "Control+z", "Control+s");
    await expect.poll(seconds).toBe(8);
    await expect.poll(() => itemsOf("AUDIO")).toHaveLength(1);
    await press(page, "Control+Shift+z", "Control+Shift+z", "Control+s");
    await expect.poll(seconds).toBe(7);
    await page.close();
});

test("nothing is lost when the user leaves, or when the program changes the list as well", async () => {
    const { page, itemsOf } = await openPiece();
    const markers = async () => (await itemsOf("MARKERS")).length;
    await press(page, "m");
    await page.getByRole("link", { name: "Ideas" }).click();
    await expect.poll(markers).toBe(1);
    await page.goBack();
    await page.getByRole("button", { name: "Dividir" }).waitFor();

    await press(page, "m");
    await page.evaluate(async () => {
        const saving: Promise<unknown>[] = [];
        window.dispatchEvent(new CustomEvent("vellamor://closing", { detail: saving }));
        await Promise.all(saving);
    });
    expect(await markers()).toBe(2);

    const subtitles = (await itemsOf("SUBTITLES")).length;
    await press(page, "Home", "m", "Escape");
    await page.getByRole("tab", { name: "Pieza", exact: true }).click();
    await page.getByRole("button", { name: "Generar subtítulos desde la transcripción" }).click();
    await page.getByRole("button", { name: "Deshacer: Generar subtítulos" }).waitFor();
    expect(await markers()).toBe(3);
    await press(page, "Control+z", "Control+z", "Control+s");
    await expect.poll(markers).toBe(2);
    expect((await itemsOf("SUBTITLES")).length).toBe(subtitles);

    // Once the fields of an element are closed, the keys work the piece, whatever panel takes their place.
    await press(page, "m");
    await page.getByLabel("Nombre", { exact: true }).press("Escape");
    await page.getByRole("region", { name: "Imagen" }).and(page.locator(":focus")).waitFor();
    await page.close();
});
