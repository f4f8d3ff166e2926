import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

// What a recorded screen shows of a patient must not leave the computer.

let backend: Backend;

beforeAll(async () => {
    backend = await Backend.start({ environment: { VELLAMOR_X264_PRESET: "ultrafast" } });
});

afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

const SECOND = 1_000_000_000;

async function openPiece(view: string) {
    const session = await backend.call("media.dev_fixture_session", { seconds: 3, tutorial: true });
    const { piece } = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: 3 * SECOND },
        aspect: "VERTICAL9X16",
        title: "Menos sal",
    });
    const page = await openPage(backend, `/montaje?sesion=${session.id}&pieza=${piece.id}&vista=${view}`);
    return { page, piece };
}

// As somebody does who has no mouse.
async function tabTo(page: Page, name: string) {
    for (let step = 0; step < 150; step++) {
        await page.keyboard.press("Tab");
        if (await page.evaluate((name) => document.activeElement?.textContent?.trim() === name, name)) return;
    }
    throw new Error(`The Tab key does not lead to «${name}»`);
}

test("what an export shows of a patient is found, masked in the piece, and gone from other formats too", {
    timeout: 300_000,
}, async () => {
    const { page, piece } = await openPiece("exportar");
    await page.getByText("Aún no hay ningún reescaneo de esta pieza").waitFor();
    await page.getByRole("button", { name: "Exportar borrador de trabajo" }).click();
    await page.getByText("El reescaneo ha encontrado").waitFor({ timeout: 150_000 });
    await expectAccessible(page);
    const mask = page.getByRole("button", { name: "Enmascarar en el montaje" });
    const notice = page.getByText("Compruébala en el editor").first();
    while ((await mask.count()) > 0) {
        await mask.first().click();
        // Only then all that stands in the same place is decided.
        await notice.waitFor();
        await notice.waitFor({ state: "hidden" });
    }
    await expectAccessible(page);
    // What lies there in this format lies elsewhere in the other.
    await page.getByRole("checkbox", { name: "9:16 vertical" }).uncheck();
    await page.getByRole("checkbox", { name: "16:9 horizontal" }).check();
    await page.getByRole("button", { name: "Exportar borrador de trabajo" }).click();
    const scan = async () => {
        const { last_scans } = await backend.call("privacy.export_review", { piece_id: piece.id });
        return last_scans.find(({ format }) => format === "16:9");
    };
    await expect.poll(scan, { timeout: 150_000 }).toMatchObject({ critical: 0 });
    await page.close();
});

test("without a mouse, it is found in the recording and masked before anything is exported", {
    timeout: 300_000,
}, async () => {
    const { page, piece } = await openPiece("editor");
    await page.getByRole("tab", { name: "Añadir" }).focus();
    await page.keyboard.press("End");
    await page.getByText("Sin analizar").first().waitFor();
    await expectAccessible(page);
    await tabTo(page, "Buscar");
    await tabTo(page, "Buscar");
    await page.keyboard.press("Enter");
    await page.getByText("DNI / NIE").first().waitFor({ timeout: 100_000 });
    await expectAccessible(page);
    const mask = page.getByRole("button", { name: "Enmascarar en el montaje" });
    while ((await mask.count()) > 0) {
        const left = await mask.count();
        await tabTo(page, "Enmascarar en el montaje");
        await page.keyboard.press("Enter");
        await expect.poll(() => mask.count()).toBe(left - 1);
        // The list is one stop: its arrows lead to the next find.
        await page.keyboard.press("ArrowDown");
    }
    await expectAccessible(page);
    const masked = async () => {
        const list = await backend.call("media.edl_for_piece", { piece_id: piece.id });
        return list?.tracks.find(({ kind }) => kind === "MASKS")?.items.map(({ timeline }) => timeline);
    };
    await expect.poll(masked).toContainEqual({ start_ns: 0, end_ns: 3 * SECOND });
    await page.close();
});

test("from the review it is masked in the piece, and counts again once the mask is undone", {
    timeout: 300_000,
}, async () => {
    const { page, piece } = await openPiece("editor");
    const [session_id = "", track_id = ""] = await backend
        .call("media.edl_for_piece", { piece_id: piece.id })
        .then((list) =>
            (list?.tracks ?? []).flatMap(({ kind, items }) =>
                kind === "SCREEN" && items[0].kind.type === "MEDIA"
                    ? [items[0].kind.session_id, items[0].kind.track_id]
                    : [],
            ),
        );
    const { id } = await backend.call("privacy.scan_frames_start", { session_id, track_id });
    await expect
        .poll(async () => (await backend.call("jobs.get", { id })).state, { timeout: 100_000 })
        .toBe("SUCCEEDED");
    const blocking = async () =>
        (await backend.call("evidence.export_clearance", { piece_id: piece.id })).blocking.join();
    await expect.poll(blocking).toContain("sin revisar en esta pieza");
    await page.close();
    const review = await openPage(backend, `/revision?pieza=${piece.id}`);
    const seen = review.getByRole("region", { name: "En la imagen de la grabación" });
    await seen.getByText("DNI / NIE").first().waitFor();
    await expectAccessible(review);
    await seen
        .getByRole("button", { name: /^Enmascarar .*en el montaje$/ })
        .first()
        .click();
    await review.getByText("Mira cada máscara en todo su intervalo").first().waitFor();
    await expect.poll(blocking).not.toContain("sin revisar en esta pieza");
    await review
        .getByRole("button", { name: /^Deshacer/ })
        .first()
        .click();
    await expect.poll(blocking).toContain("sin revisar en esta pieza");
    await review.close();
});
