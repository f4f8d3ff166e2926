import { expect, test } from "vitest";
import type { ExportJob, Job } from "../../../api/contracts";
import { stateOf, waitingExports } from "./exportState";

const job = (id: string, changes: Partial<Job> = {}) =>
    ({ id, kind: "media.export", state: "RUNNING", subject: "export:lista:9x16:final", ...changes }) as Job;

const record = (changes: Partial<ExportJob>) =>
    ({ job_id: "1", completed: false, finished_at: null, output_file: null, ...changes }) as ExportJob;

test.each([
    ["running", record({}), job("1")],
    ["running", record({}), undefined],
    ["done", record({ completed: true, finished_at: "x", output_file: "a.mp4" }), undefined],
    ["incomplete", record({ finished_at: "x", output_file: "a.mp4" }), undefined],
    ["failed", record({ finished_at: "x" }), job("1")],
    ["failed", record({}), job("1", { state: "FAILED" })],
])("an export is %s", (state, stored, itsJob) => {
    expect(stateOf(stored, itsJob)).toBe(state);
});

test("exports wait until they have a record, a second try too", () => {
    const jobs = [
        job("1"),
        job("2", { state: "QUEUED" }),
        job("3", { state: "SUCCEEDED" }),
        job("4", { subject: "export:otra:9x16:final" }),
    ];
    const waiting = (records: ExportJob[]) =>
        waitingExports(Object.fromEntries(jobs.map((one) => [one.id, one])), "lista", records).map(
            ({ id }) => id,
        );
    expect(waiting([record({})])).toEqual(["2"]);
    expect(waiting([record({ finished_at: "x" })]).sort()).toEqual(["1", "2"]);
});
