import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";

let backend: Backend;
beforeAll(async () => {
    backend = await Backend.start();
});
afterAll(() => backend.stop());

test("a new studio starts with an identity and a project", async () => {
    const first = await backend.call("app.bootstrap");
    expect(first).toMatchObject({
        schema_version: 1,
        platform: { host: "BROWSER_DEV" },
        identity: { display_name: "", orcid_id: null },
        default_project: { name: "Sesiones rápidas" },
        local_base_url: new URL(backend.url).origin,
        data_dir: backend.dataDir,
        offline_mode: false,
        interrupted_jobs: 0,
    });
    expect(backend.address("rpc")).toContain(first.local_token);
    const again = await backend.call("app.bootstrap");
    expect([again.identity, again.default_project]).toEqual([first.identity, first.default_project]);
});

test("changes to projects are announced and found", async () => {
    const events = await backend.events();
    const { id } = await backend.call("projects.create", { name: " Vacunación " });
    expect((await events.next("ENTITY_CHANGED")).payload).toEqual({ entity: "project", id });
    const changed = await backend.call("projects.update", { id, patch: { archived: true } });
    expect((await events.next("ENTITY_CHANGED")).payload).toEqual({ entity: "project", id });
    await events.end();

    expect(changed).toMatchObject({ name: "Vacunación", archived: true });
    expect(await backend.call("projects.get", { id })).toEqual(changed);
    expect(await backend.call("projects.list")).not.toContainEqual(changed);
    expect(await backend.call("projects.list", { include_archived: true })).toContainEqual(changed);
    expect(await backend.call("search.query", { query: "vacunacion" })).toMatchObject([{ entity_id: id }]);
});

test("the offline switch is announced and outlives the program", async () => {
    const dataDir = mkdtempSync(join(tmpdir(), "vellamor-test-"));
    const first = await Backend.start({ dataDir });
    const events = await first.events();
    expect(await first.call("egress.set_offline", { offline: true })).toBe(true);
    expect((await events.next("CONNECTIVITY_CHANGED")).payload).toEqual({ online: false });
    await events.end();
    await first.stop();

    const second = await Backend.start({ dataDir });
    expect(await second.call("egress.status")).toMatchObject({ offline_mode: true, recent: [] });
    expect(await second.call("app.bootstrap")).toMatchObject({ offline_mode: true });
    await second.stop();
    rmSync(dataDir, { recursive: true });
});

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
