import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";

let backend: Backend;
beforeAll(async () => {
    backend = await Backend.start();
});
afterAll(() => backend.stop());

test("keeps the page's preferences, and only those", async () => {
    const value = { b: 1, a: [true, null], ñ: "€" };
    expect(await backend.call("settings.get", { key: "ui.x" })).toBeNull();
    expect(await backend.call("settings.set", { key: "ui.x", value })).toBeNull();
    expect(await backend.call("settings.get", { key: "ui.x" })).toEqual(value);

    const longest = `ui.${"ñ".repeat(58)}a`;
    await backend.call("settings.set", { key: longest, value: null });
    for (const key of ["", "ui", "UI.x", "core.default_project_id", "egress.offline_mode", `${longest}b`])
        for (const method of ["settings.get", "settings.set"])
            expect(await backend.request(method, { key, value: 1 }), key).toMatchObject({
                error: { code: "INVALID_INPUT" },
            });
});
