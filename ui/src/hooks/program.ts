import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { AppEvent, Bootstrap, Job, SessionState } from "../api/contracts";
import { recoveryOf } from "../api/rpc";
import { isActive } from "./jobs";
import { notify } from "./notify";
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

// Takes in what is known of some jobs now. One that has failed since is told, unless the user is looking at it.
export function learnJobs(news: Job[]) {
    const { jobs, jobsOpen, unseenFailures } = shellStore.getState();
    const failed = news.filter(({ id, state }) => state === "FAILED" && jobs[id] && isActive(jobs[id]));
    shellStore.setState({
        jobs: { ...jobs, ...Object.fromEntries(news.map((job) => [job.id, job])) },
        unseenFailures: jobsOpen ? [] : [...unseenFailures, ...failed.map(({ id }) => id)],
    });
    if (jobsOpen) return;
    for (const { title, error } of failed)
        notify.warn(
            `${title}: no se ha podido terminar`,
            error ? [error.message, recoveryOf(error)].filter(Boolean).join(" ") : undefined,
        );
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
