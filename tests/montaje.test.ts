import { rmSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";
import { storeSource } from "./scripts";

let backend: Backend;

beforeAll(async () => {
    backend = await Backend.start();
});

afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

test("a recording is processed, played and searched with the keyboard alone", {
    timeout: 120_000,
}, async () => {
    const session = await backend.call("media.dev_fixture_session", { seconds: 8 });
    const page = await openPage(backend, `/montaje?sesion=${session.id}`);
    await page.getByRole("button", { name: "Procesar sesión" }).waitFor();
    await expectAccessible(page);
    await page.keyboard.press("p");
    await page.getByRole("button", { name: "Volver a procesar" }).waitFor({ timeout: 100_000 });

    const moment = () => page.locator("video").evaluate((video: HTMLVideoElement) => video.currentTime);
    await page
        .getByRole("group", { name: "Grabación" })
        .getByRole("button", { name: "Reproducir" })
        .waitFor();
    await expect
        .poll(() => page.locator("video").evaluate((video: HTMLVideoElement) => video.duration))
        .toBe(8);
    await page.keyboard.press("ArrowRight");
    await expect.poll(moment).toBeCloseTo(1.5 / 30, 2);
    await page.keyboard.press("Space");
    await expect.poll(moment).toBeGreaterThan(1);
    await expectAccessible(page);
    // What is long scrolls inside the view.
    expect(await page.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0);
    // Beside a text that takes half of a small window, the film keeps its place.
    await page.setViewportSize({ width: 911, height: 512 });
    const isWhole = (video: HTMLVideoElement) => video.clientHeight === video.parentElement?.clientHeight;
    expect(await page.locator("video").evaluate(isWhole)).toBe(true);

    // A copy that is lost is told, also when it was made anew alone.
    const args = { session_id: session.id };
    const { id } = await backend.call("media.build_derivatives", args);
    await expect.poll(async () => (await backend.call("jobs.get", { id })).state).toBe("SUCCEEDED");
    rmSync((await backend.call("media.derivatives", args))?.preview ?? "");
    await page.reload();
    await page.getByText("Las copias ligeras ya no están.").waitFor();
    await page.close();
});

test("a clip becomes a vertical piece with a corrected subtitle, a title, a source and a reviewed mask", {
    timeout: 120_000,
}, async () => {
    const session = await backend.call("media.dev_fixture_session", { seconds: 20 });
    const source = storeSource(backend.dataDir, "Sal y presión arterial", "Ruiz");
    const page = await openPage(backend, `/montaje?sesion=${session.id}`);
    const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
    const enter = async (name: string | RegExp) => {
        await button(name).focus();
        await page.keyboard.press("Enter");
    };
    await button("Crear pieza").first().focus();
    await page.keyboard.press("Enter");
    await page.getByLabel("Título", { exact: true }).fill("Menos sal");
    await page.keyboard.press("Enter");

    await enter("Título");
    await page.keyboard.type("Menos sal");
    await enter(/^Cerrar Título/);
    await enter("Rótulo bibliográfico");
    await enter(`Elegir ${source.title}`);
    await enter(/^Cerrar Rótulo bibliográfico/);
    await enter("Máscara");
    await page.getByLabel("He revisado la máscara en todo su intervalo").press("Space");
    await enter(/^Cerrar Máscara/);
    await page.getByRole("tab", { name: "Elementos" }).click();
    await button(/^Subtítulo/)
        .first()
        .press("Enter");
    await page.keyboard.press("Control+A");
    await page.keyboard.type("Uno de cada tres adultos");
    await expectAccessible(page);
    // Leaving at once loses nothing.
    await page.getByRole("tab", { name: "Transcripción" }).click();

    const [piece] = await backend.call("store.pieces", { key: "session_id", value: session.id });
    const stored = () => backend.call("media.edl_for_piece", { piece_id: piece.id });
    const items = async () => (await stored())?.tracks.flatMap((track) => track.items) ?? [];
    await expect.poll(items).toEqual(
        expect.arrayContaining([
            expect.objectContaining({ kind: expect.objectContaining({ type: "TITLE", text: "Menos sal" }) }),
            expect.objectContaining({ kind: expect.objectContaining({ source_id: source.id }) }),
            expect.objectContaining({
                kind: expect.objectContaining({ type: "MASK", needs_manual_review: false }),
            }),
            expect.objectContaining({
                kind: expect.objectContaining({ type: "SUBTITLE", text: "Uno de cada tres adultos" }),
            }),
        ]),
    );
    expect(await stored()).toMatchObject({ aspect: "VERTICAL9X16", title: "Menos sal" });
    await page.close();
});

test("a recording is cut and corrected by its text", { timeout: 120_000 }, async () => {
    const session = await backend.call("media.dev_fixture_session", { seconds: 20 });
    const args = { session_id: session.id };
    const page = await openPage(backend, `/montaje?sesion=${session.id}&vista=transcripcion`);
    const text = page.getByRole("region", { name: "Transcripción" });
    await text.focus();
    for (const key of ["ArrowDown", "ArrowRight", "Shift+ArrowRight", "Delete"])
        await page.keyboard.press(key);
    const cuts = () => backend.call("analysis.cuts", args);
    await expect.poll(cuts).toMatchObject([{ text: "2015, un", accepted: true }]);
    // A number is missing now.
    await page.getByText("Un corte interno elimina una cifra").waitFor();
    await expectAccessible(page);
    await page.getByRole("button", { name: "Devolver", exact: true }).first().press("Enter");
    await expect.poll(cuts).toEqual([]);
    await page.locator("[aria-label=Transcripción]:focus").waitFor();
    // Each step back finds the cut, though it was made anew.
    await page.keyboard.press("Control+z");
    await expect.poll(cuts).toMatchObject([{ text: "2015, un", accepted: true }]);
    await page.keyboard.press("Control+z");
    await expect.poll(cuts).toEqual([]);

    await page.keyboard.press("Enter");
    await page.keyboard.press("Control+A");
    await page.keyboard.type("Un ensayo");
    // A transcription that ends meanwhile takes the field away from nobody.
    const before = await backend.call("analysis.transcript", args);
    if (!before) throw new Error("no transcript");
    const isRead = page.waitForResponse((response) =>
        Boolean(response.request().postData()?.includes('"analysis.transcript"')),
    );
    const segments = before.segments.map((sentence) => ({ ...sentence, id: "" }));
    await backend.call("analysis.transcript_save", { ...before, segments });
    await (await isRead).finished();
    await page.waitForTimeout(200);
    await page.keyboard.type(" de 2015.");
    await page.getByRole("tab", { name: "Editor" }).click();
    const sentences = async () => (await backend.call("analysis.transcript", args))?.segments ?? [];
    await expect
        .poll(sentences)
        .toContainEqual(expect.objectContaining({ text: "Un ensayo de 2015.", edited: true }));
    await page.close();
});

test("what is corrected and cut in the text of a recording reaches all its pieces", {
    timeout: 120_000,
}, async () => {
    const session = await backend.call("media.dev_fixture_session", { seconds: 20 });
    const range = { start_ns: 0, end_ns: 20e9 };
    const make = (title: string) =>
        backend.call("media.edl_create", {
            session_id: session.id,
            title,
            aspect: "VERTICAL9X16",
            range,
            cuts: [],
        });
    const pieces = [await make("Una"), await make("Otra")];
    const subtitles = () =>
        Promise.all(
            pieces.map(async ({ edl: { id } }) => {
                const { tracks } = await backend.call("media.edl_get", { edl_id: id });
                return tracks
                    .flatMap(({ items }) => items)
                    .flatMap(({ kind }) => (kind.type === "SUBTITLE" ? kind.text.split(/\s+/) : []))
                    .slice(0, 9)
                    .join(" ");
            }),
        );
    const page = await openPage(backend, `/montaje?sesion=${session.id}&vista=transcripcion`);
    const press = async (...keys: string[]) => {
        for (const key of keys) await page.keyboard.press(key);
    };
    await page.getByRole("region", { name: "Transcripción" }).focus();
    await press("Enter", "Control+A");
    await page.keyboard.type("La tensión alta afecta a 1 de cada 3 adultos.");
    await press("Enter");
    await page.getByRole("button", { name: "Corregirlo también en las piezas" }).press("Enter");
    const said = "La tensión alta afecta a 1 de cada 3";
    await expect.poll(subtitles).toEqual([said, said]);

    await page.getByRole("region", { name: "Transcripción" }).focus();
    await press("ArrowRight", "Shift+ArrowRight", "Delete");
    // What was given back isn't offered any more.
    const remove = page.getByRole("button", { name: "Quitarlo también de las piezas" });
    await remove.waitFor();
    await press("Control+z");
    await remove.waitFor({ state: "hidden" });
    await press("Control+y");
    await remove.press("Enter");
    const left = "La afecta a 1 de cada 3 adultos. En";
    await expect.poll(subtitles).toEqual([left, left]);
    await page.close();
});
