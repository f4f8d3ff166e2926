import { afterEach, expect, test, vi } from "vitest";
import { shellStore } from "../hooks/program";
import { boot } from "./boot";

afterEach(() => void vi.unstubAllGlobals());

test("what events tell while the jobs are being read is newer than the answer", async () => {
    const stream = { onopen: () => {}, onmessage: (_: { data: string }) => {} };
    vi.stubGlobal("EventSource", new Proxy(Object, { construct: () => stream }));
    const done = { id: "a", state: "SUCCEEDED" };
    const waiting = { id: "b", state: "QUEUED" };
    vi.stubGlobal("fetch", async (_: string, { body }: { body: string }) => {
        const isList = JSON.parse(body).cmd === "jobs.list";
        if (isList) stream.onmessage({ data: JSON.stringify({ type: "JOB_UPDATED", payload: done }) });
        const data = isList ? [{ id: "a", state: "RUNNING" }, waiting] : {};
        return new Response(JSON.stringify({ ok: true, data }));
    });
    await boot();
    stream.onopen();
    await vi.waitFor(() => expect(shellStore.getState().jobs).toEqual({ a: done, b: waiting }));
});
