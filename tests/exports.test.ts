import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";
import { closeBrowser, expectAccessible, openPage } from "./browser";

let backend: Backend;

beforeAll(async () => {
    backend = await Backend.start({ environment: { VELLAMOR_X264_PRESET: "ultrafast" } });
});

afterAll(async () => {
    await closeBrowser();
    await backend.stop();
});

test("a piece goes out as a checked draft, after a first try that was cancelled", {
    timeout: 180_000,
}, async () => {
    const session = await backend.call("media.dev_fixture_session", { seconds: 5 });
    const { piece } = await backend.call("media.edl_create", {
        session_id: session.id,
        range: { start_ns: 0, end_ns: 5_000_000_000 },
        aspect: "SQUARE1X1",
        title: "Menos sal",
    });
    const page = await openPage(backend, `/montaje?sesion=${session.id}&pieza=${piece.id}&vista=exportar`);
    const start = page.getByRole("button", { name: "Exportar borrador de trabajo" });
    await page.getByText("Solo se puede exportar un borrador de trabajo").waitFor();
    expect(await page.getByRole("button", { name: "Exportar versión final" }).isDisabled()).toBe(true);
    await start.click();
    await page.getByText("Creando el vídeo.").waitFor();
    await page.getByRole("button", { name: "Cancelar" }).click();
    await page.getByText("No válido: descartado").waitFor();

    await start.click();
    // It is whole once it is searched for patients' data.
    await page.getByText(/^(Buscando datos personales|Validado)$/).waitFor({ timeout: 150_000 });
    await page.getByRole("heading", { name: "Menos sal [1x1]-BORRADOR.mp4" }).waitFor();
    await expectAccessible(page);
    await page.close();
});
