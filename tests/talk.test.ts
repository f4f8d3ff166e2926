import { execFileSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Job } from "../ui/src/api/contracts";
import { Backend } from "./backend";

const SECOND = 1e9;

let backend: Backend;
beforeAll(async () => {
    backend = await Backend.start();
});
afterAll(() => backend.stop());

const models = () => join(backend.dataDir, "modelos", "whisper");
const write = (script: string, ...args: string[]) =>
    execFileSync("node", [join(import.meta.dirname, script), ...args]);

async function ended({ id }: Job) {
    for (;;) {
        const job = await backend.call("jobs.get", { id });
        if (job.finished_at) return job;
        await new Promise((resume) => setTimeout(resume, 100));
    }
}

// With the real voice model, and a speech model that greets in every half minute.
test("an imported talk becomes text, with a proposed cut in its pause", { timeout: 240_000 }, async () => {
    const talk = join(backend.dataDir, "charla.wav");
    const words = "La sal sube la tensión. <break time='3s'/> Come menos sal.";
    execFileSync("espeak-ng", ["-m", "-v", "es", "-w", talk, words]);
    const session = await backend.call("analysis.import_talk", { path: talk });
    const id = { session_id: session.id };

    for (const detector of ["vad-energy", "silero"]) {
        expect(await ended(await backend.call("analysis.detect_cuts_start", id))).toMatchObject({
            state: "SUCCEEDED",
        });
        const [cut, ...others] = await backend.call("analysis.cuts", id);
        expect(others).toEqual([]);
        expect(cut).toMatchObject({ reason: "SILENCE", detector });
        expect((cut.range.end_ns - cut.range.start_ns) / SECOND).toBeCloseTo(2.7, 0);
        mkdirSync(models(), { recursive: true });
        write("silero.mjs", join(models(), "ggml-silero-v5.1.2.bin"));
    }

    write("speech_models.mjs", "tiny", join(models(), "ggml-tiny.bin"));
    const job = await ended(await backend.call("analysis.transcribe_start", { ...id, mode: "local" }));
    expect(job.error).toBeNull();
    const transcript = await backend.call("analysis.transcript", id);
    expect(transcript?.segments.map(({ text }) => text)).toEqual(["Hola, señora."]);
});
