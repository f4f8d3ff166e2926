import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { AppEvent, Bootstrap, Job, SessionState } from "../api/contracts";
import { RpcError, recoveryOf, rpc } from "../api/rpc";
import { isActive } from "./jobs";
import { dismissNotice, notify, remedyOf } from "./notify";
import { followTakes } from "./takeWarnings";

export type ShellState = {
    boot: Bootstrap | null;
    bootError: { message: string; recovery: string | null } | null;
    offlineMode: boolean;
    jobs: Record<string, Job>;
    // Undefined until the backend has told.
    recording: { sessionId: string; state: SessionState } | null | undefined;
    paletteOpen: boolean;
    jobsOpen: boolean;
    // Jobs that have failed while nobody looked.
    unseenFailures: string[];
};

export const shellStore = createStore<ShellState>(() => ({
    boot: null,
    bootError: null,
    offlineMode: false,
    jobs: {},
    recording: undefined,
    paletteOpen: false,
    jobsOpen: false,
    unseenFailures: [],
}));

export function useShell<Part>(part: (state: ShellState) => Part) {
    return useStore(shellStore, part);
}

// Nothing heavy is done meanwhile. Why something waits is said wherever somebody waits for it.
export const WAITS_FOR_RECORDING = "En espera: hay una grabación en curso";

export function useIsRecording() {
    return useShell(({ recording }) =>
        ["RECORDING", "PAUSED", "FINALIZING"].includes(recording?.state ?? ""),
    );
}

export function setPaletteOpen(paletteOpen: boolean) {
    shellStore.setState({ paletteOpen });
}

export function setJobsOpen(jobsOpen: boolean) {
    shellStore.setState({ jobsOpen, unseenFailures: [] });
}

// The notices of jobs that have failed.
const toldFailures = new Map<string, number>();

// The notices of jobs that were begun with a click.
const toldStarts = new Map<string, number>();

// It was tried again, or the same was asked for later and went well.
function isOver(failed: Job, jobs: Record<string, Job>) {
    const { state, kind, subject, finished_at: end } = failed;
    const wasDoneLater = (job: Job) =>
        job.state === "SUCCEEDED" &&
        job.kind === kind &&
        job.subject === subject &&
        job.created_at > (end ?? "");
    return state !== "FAILED" || (Boolean(subject) && Object.values(jobs).some(wasDoneLater));
}

// Takes in what is known of some jobs now. One that has failed since is told, unless the user is looking at it.
export function learnJobs(news: Job[]) {
    const { jobs: before, jobsOpen, unseenFailures } = shellStore.getState();
    const failed = news.filter(({ id, state }) => state === "FAILED" && before[id] && isActive(before[id]));
    const jobs = { ...before, ...Object.fromEntries(news.map((job) => [job.id, job])) };
    const unseen = [...unseenFailures, ...failed.map(({ id }) => id)].filter((id) => !isOver(jobs[id], jobs));
    shellStore.setState({ jobs, unseenFailures: jobsOpen ? [] : unseen });
    for (const [id, notice] of toldFailures)
        if (isOver(jobs[id], jobs)) {
            dismissNotice(notice);
            toldFailures.delete(id);
        }
    for (const [id, notice] of toldStarts)
        if (!isActive(jobs[id])) {
            dismissNotice(notice);
            toldStarts.delete(id);
        }
    if (jobsOpen) return;
    for (const { id, title, error } of failed)
        toldFailures.set(
            id,
            notify.warn(
                `${title}: no se ha podido terminar`,
                error ? [error.message, recoveryOf(error)].filter(Boolean).join(" ") : undefined,
                error ? remedyOf(new RpcError(error), () => rpc("jobs.retry", { id })) : undefined,
            ),
        );
}

// Takes in a job that was just asked for. What happened to it may have been told before the answer came.
export function learnStart(job: Job) {
    const known = shellStore.getState().jobs[job.id];
    if (!known || known.attempt < job.attempt) learnJobs([job]);
}

// Says that it was asked for, which is no longer said once it has ended. It may still wait for others.
export function tellStart(job: Job, title: string, body: string) {
    learnStart(job);
    if (isActive(shellStore.getState().jobs[job.id])) toldStarts.set(job.id, notify.info(title, body));
}

// The window ends a recording with it, so it asks first. A browser may go: the recording goes on without it.
export function guardRecording() {
    window.addEventListener("vellamor://leaving", (event) => {
        const state = shellStore.getState().recording?.state;
        if (state === "RECORDING" || state === "PAUSED")
            (event as CustomEvent<string[]>).detail.push("Se está grabando. ¿Terminar la grabación?");
    });
}

const liveStates: SessionState[] = ["PREFLIGHT", "READY", "RECORDING", "PAUSED", "FINALIZING"];

export function applyEvent(event: AppEvent) {
    followTakes(event);
    const { type, payload } = event;
    switch (type) {
        case "JOB_UPDATED":
            return learnJobs([payload]);
        case "RECORDING_STATE_CHANGED": {
            const { session_id: sessionId, state } = payload;
            return shellStore.setState({
                recording: liveStates.includes(state) ? { sessionId, state } : null,
            });
        }
        case "NOTICE":
            return void notify[payload.level === "info" ? "info" : "warn"](payload.message);
        case "CONNECTIVITY_CHANGED":
            return shellStore.setState({ offlineMode: !payload.online });
    }
}
