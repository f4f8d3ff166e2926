import { afterAll, beforeAll, expect, test } from "vitest";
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
    await page.close();
});
