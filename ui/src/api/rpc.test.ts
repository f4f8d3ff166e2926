import { afterEach, expect, test, vi } from "vitest";
import { rpc } from "./rpc";

afterEach(() => void vi.unstubAllGlobals());

const reply = (body: string) => async () => new Response(body);
const appError = { code: "NOT_FOUND", message: "No se ha encontrado: piece", retryable: false };

test("sends the method and its arguments, and gives the result", async () => {
    const fetch = vi.fn(reply('{"ok":true,"data":7}'));
    vi.stubGlobal("fetch", fetch);
    expect(await rpc("settings.get", { key: "ui.x" })).toBe(7);
    expect(fetch).toHaveBeenCalledWith(
        expect.stringContaining("/rpc/"),
        expect.objectContaining({ method: "POST", body: '{"cmd":"settings.get","args":{"key":"ui.x"}}' }),
    );
});

test.each([
    ["the backend's own failure", reply(JSON.stringify({ ok: false, error: appError })), appError],
    ["a failure without a cause", reply('{"ok":false}'), { code: "INTERNAL", retryable: false }],
    ["an answer that is no reply", reply("<html>"), { message: "Respuesta no válida del servidor local." }],
    ["no answer", () => Promise.reject(new TypeError("failed")), { code: "OFFLINE", retryable: true }],
])("fails with %s", async (_, fetch, expected) => {
    vi.stubGlobal("fetch", fetch);
    await expect(rpc("settings.get", { key: "ui.x" })).rejects.toMatchObject({
        name: "RpcError",
        ...expected,
    });
});
