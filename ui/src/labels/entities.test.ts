import { afterEach, expect, test, vi } from "vitest";
import { addressOf } from "./entities";

afterEach(() => void vi.unstubAllGlobals());

test("a transcript is shown with the recording that it belongs to", async () => {
    vi.stubGlobal("fetch", async () => new Response('{"ok":true,"data":{"session_id":"s"}}'));
    expect(await addressOf("transcript", "t")).toBe("/montaje?sesion=s");
    expect(await addressOf("transcript", "t", 61.25e9)).toBe(
        "/montaje?sesion=s&vista=transcripcion&momento=61.3",
    );
    expect(await addressOf("piece", "p")).toBe("/archivo?pieza=p");
    expect(await addressOf("line", "l")).toBe("/archivo");
});
