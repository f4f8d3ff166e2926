import { closeSync, ftruncateSync, openSync, writeFileSync, writeSync } from "node:fs";
import { request } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Backend } from "./backend";

let backend: Backend;
beforeAll(async () => {
    backend = await Backend.start();
});
afterAll(() => backend.stop());

function statusWith(headers: Record<string, string>) {
    return new Promise((resolve, reject) => {
        request(new URL("/health", backend.url), { headers }, (response) => {
            resolve(response.statusCode);
            response.resume();
        })
            .on("error", reject)
            .end();
    });
}

test("answers only to its own names", async () => {
    const { port } = new URL(backend.url);
    for (const host of [`127.0.0.1:${port}`, `localhost:${port}`])
        expect(await statusWith({ host }), host).toBe(200);
    for (const host of ["127.0.0.1", "localhost:1", `LOCALHOST:${port}`, `mala.example:${port}`])
        expect(await statusWith({ host }), host).toBe(403);
});

test("reads a request with the cookies of many other servers", async () => {
    expect(await statusWith({ cookie: "a".repeat(15_000) })).toBe(200);
});

test("answers only who knows the token", async () => {
    for (const route of ["media", "events"] as const)
        for (const address of [backend.address(route).slice(0, -1), `${backend.address(route)}a`]) {
            const response = await fetch(address);
            expect(response.status, address).toBe(403);
            expect(await response.json()).toMatchObject({ ok: false, error: { code: "PERMISSION_DENIED" } });
        }
    const call = { method: "POST", headers: { "content-type": "application/json" }, body: "{}" };
    expect((await fetch(backend.address("rpc").slice(0, -1), call)).status).toBe(403);
});

test("lets only the page's own origins read replies", async () => {
    const allowed = async (origin: string) =>
        (await fetch(`${backend.url}health`, { headers: { origin } })).headers.get(
            "access-control-allow-origin",
        );
    expect(await allowed("http://localhost:5173")).toBe("http://localhost:5173");
    expect(await allowed("http://localhost:5174")).toBeNull();
});

test("shows the page, with the token in it, to who knows the token", async () => {
    expect((await fetch(`${backend.url}montaje/uno`)).status).toBe(403);
    expect((await fetch(`${backend.url}?token=otro`)).status).toBe(403);
    const visit = await fetch(backend.page("/montaje/uno?sesion=a"), { redirect: "manual" });
    expect(visit.headers.get("location")).toBe(`${backend.url}montaje/uno?sesion=a`);
    const [cookie, ...rules] = visit.headers.get("set-cookie")?.split("; ") ?? [];
    expect(rules).toEqual(["HttpOnly", "SameSite=Strict", "Path=/"]);
    expect(cookie).not.toContain(backend.address("rpc").split("/").pop());
    const response = await fetch(`${backend.url}montaje/uno`, { headers: { cookie } });
    expect(response.headers.get("content-security-policy")).toContain("default-src 'self'");
    expect(await response.text()).toContain(`content="${backend.address("rpc").split("/").pop()}"`);
});

test("refuses a request that is too large before reading it", async () => {
    const args = "a".repeat(33 << 20);
    expect(await backend.request("settings.get", args)).toMatchObject({ error: { code: "INVALID_INPUT" } });
});

test("plays any part of a recording that is larger than the memory it may take", async () => {
    const path = join(backend.dataDir, "Grabación 1+2.MP4");
    const size = 5 * 2 ** 30;
    const far = 2 ** 32 + 100;
    const file = openSync(path, "w");
    ftruncateSync(file, size);
    writeSync(file, "marca", far);
    closeSync(file);

    const part = (range: string) => fetch(backend.media(path), { headers: { range } });
    const response = await part(`bytes=${far}-${far + 4}`);
    expect(response.status).toBe(206);
    expect(response.headers.get("content-type")).toBe("video/mp4");
    expect(response.headers.get("content-range")).toBe(`bytes ${far}-${far + 4}/${size}`);
    expect(await response.text()).toBe("marca");

    const refused = await part(`bytes=${size}-`);
    expect(refused.status).toBe(416);
    expect(refused.headers.get("content-range")).toBe(`bytes */${size}`);

    // Players ask for everything from a place on and hang up when they have enough.
    const before = backend.mostMemory();
    for (let i = 0; i < 8; ++i) {
        const rest = await part(`bytes=${i}-`);
        const reader = rest.body?.getReader();
        for (let read = 0; read < 64 << 20; ) read += (await reader?.read())?.value?.length ?? 0;
        await reader?.cancel();
    }
    expect(backend.mostMemory() - before).toBeLessThan(64 << 20);
});

test("serves files of the allowed folders only", async () => {
    const folder = join(backend.dataDir, "proyectos");
    const empty = join(folder, "vacío.txt");
    writeFileSync(empty, "");
    expect((await fetch(backend.media(empty), { headers: { range: "bytes=0-" } })).status).toBe(200);
    expect((await fetch(backend.address("media"))).status).toBe(400);
    expect((await fetch(backend.media(`${empty}.no`))).status).toBe(404);
    expect((await fetch(backend.media(folder))).status).toBe(404);
    expect((await fetch(backend.media("/etc/hostname"))).status).toBe(403);
    expect((await fetch(backend.media(`${folder}/../vellamor.sqlite`))).status).toBe(403);
});

test("ends at once, whoever is still connected", async () => {
    const other = await Backend.start();
    const events = await other.events();
    // Had it waited for somebody, it would have been cut off.
    expect(await other.stop()).toBe(0);
    await events.end();
});
