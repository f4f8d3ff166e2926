import { expect, test } from "vitest";
import type { Job } from "../api/contracts";
import { useNotices } from "./notify";
import { learnJobs, shellStore, tellStart } from "./program";

const job = (id: string, state: Job["state"], minute: number, subject = "session:1") =>
    ({
        id,
        kind: "analysis.transcribe",
        title: id,
        subject,
        state,
        created_at: `2027-01-02T10:0${minute}:00Z`,
        finished_at: state === "FAILED" ? `2027-01-02T10:0${minute}:30Z` : null,
    }) as Job;

test("a job's failure is told until the same went well, or is tried again", () => {
    const told = () => useNotices.getState().items.map(({ title }) => title.split(":")[0]);
    const fail = (id: string, subject?: string) => {
        learnJobs([job(id, "RUNNING", 1, subject)]);
        learnJobs([job(id, "FAILED", 1, subject)]);
    };
    fail("one");
    fail("other", "session:2");
    // It was begun before the other failed, as a second format of a film is.
    learnJobs([job("beside", "SUCCEEDED", 1)]);
    expect(told()).toEqual(["one", "other"]);
    learnJobs([job("later", "SUCCEEDED", 2)]);
    expect(told()).toEqual(["other"]);
    expect(shellStore.getState().unseenFailures).toEqual(["other"]);
    learnJobs([job("other", "QUEUED", 1, "session:2")]);
    expect(told()).toEqual([]);
    expect(shellStore.getState().unseenFailures).toEqual([]);
});

test("what was asked for is told until it ends, and not if it has ended before the answer", () => {
    useNotices.setState({ items: [] });
    const told = () => useNotices.getState().items.map(({ title }) => title);
    tellStart(job("film", "QUEUED", 1), "Exportación pedida", "");
    expect(told()).toEqual(["Exportación pedida"]);
    learnJobs([job("film", "FAILED", 1)]);
    expect(told()).toEqual(["film: no se ha podido terminar"]);

    learnJobs([job("quick", "SUCCEEDED", 2)]);
    tellStart(job("quick", "QUEUED", 2), "Exportación pedida", "");
    expect(told()).not.toContain("Exportación pedida");
    expect(shellStore.getState().jobs.quick.state).toBe("SUCCEEDED");
});
