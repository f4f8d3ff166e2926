import { expect, test } from "vitest";
import type { Job } from "../api/contracts";
import { gapsOf } from "./jobs";

const ended = (kind: string, result: unknown) =>
    gapsOf({ kind, state: "SUCCEEDED", result } as Pick<Job, "kind" | "state" | "result">);

test("work that ended without a part of it names that part", () => {
    const steps = [
        { label: "Comprobar originales", state: "WARNING" },
        { label: "Copias ligeras", state: "DONE" },
        { label: "Transcripción", state: "FAILED" },
    ];
    expect(ended("media.pipeline", { steps })).toEqual([
        "«Comprobar originales» con avisos",
        "«Transcripción» sin hacer",
    ]);
    expect(ended("media.pipeline", { steps: [steps[1]] })).toEqual([]);
    expect(ended("library.backup", { missing: [{}] })).toHaveLength(1);
    expect(ended("media.preview", null)).toEqual([]);
});
