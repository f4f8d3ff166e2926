import { beforeEach, expect, test, vi } from "vitest";
import type { Job } from "../api/contracts";
import { rpc } from "../api/rpc";
import { tellInterrupted } from "./longWork";
import { useNotices } from "./notify";
import { shellStore } from "./program";

vi.mock("../api/rpc", async (original) => ({ ...(await original<object>()), rpc: vi.fn() }));

const settings = new Map<string, unknown>();
const retried: string[] = [];
beforeEach(() => {
    vi.mocked(rpc as (method: string, args?: object) => Promise<unknown>).mockImplementation(
        async (method, args) => {
            const { key = "", value, id = "" } = args as { key?: string; value?: unknown; id?: string };
            if (method === "settings.set") settings.set(key, value);
            if (method === "jobs.retry") retried.push(id);
            return settings.get(key) ?? null;
        },
    );
});

const job = (id: string, kind: string, finished_at: string, subject = "") =>
    ({ id, kind, subject, finished_at, title: id, state: "INTERRUPTED", created_at: id }) as Job;

test("what the last end interrupted is told once, and goes on when asked to", async () => {
    const jobs = [
        job("1 Procesar", "media.pipeline", "2027-01-02", "sal"),
        job("2 Transcribir", "analysis.transcribe", "2027-01-02", "sal"),
        job("3 Exportar", "media.export", "2027-01-02"),
        job("4 Exportar", "media.export", "2027-01-01"),
        job("5 Novedades", "library.novelties_refresh", "2027-01-02"),
    ];
    await tellInterrupted(jobs);
    await tellInterrupted(jobs);
    const { items } = useNotices.getState();
    expect(items.map(({ body }) => body)).toEqual(["1 Procesar · 3 Exportar"]);
    items[0].action?.run();
    expect(retried).toEqual(["1 Procesar", "3 Exportar"]);
    // Whoever has done one of them again elsewhere isn't offered it.
    shellStore.setState({ jobs: { "3 Exportar": { ...jobs[2], state: "SUCCEEDED" } } });
    expect(useNotices.getState().items.map(({ body }) => body)).toEqual(["1 Procesar"]);
    shellStore.setState({
        jobs: Object.fromEntries(jobs.map((one) => [one.id, { ...one, state: "QUEUED" }])),
    });
    expect(useNotices.getState().items).toEqual([]);
});
