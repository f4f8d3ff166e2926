import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { AppEvent, Bootstrap, Job, SessionState } from "../api/contracts";

export type ShellState = {
    boot: Bootstrap | null;
    bootError: { message: string; recovery: string | null } | null;
    offlineMode: boolean;
    jobs: Record<string, Job>;
    recording: { sessionId: string; state: SessionState } | null;
    paletteOpen: boolean;
};

export const shellStore = createStore<ShellState>(() => ({
    boot: null,
    bootError: null,
    offlineMode: false,
    jobs: {},
    recording: null,
    paletteOpen: false,
}));

export function useShell<Part>(part: (state: ShellState) => Part) {
    return useStore(shellStore, part);
}

export function setPaletteOpen(paletteOpen: boolean) {
    shellStore.setState({ paletteOpen });
}

const liveStates: SessionState[] = ["PREFLIGHT", "READY", "RECORDING", "PAUSED", "FINALIZING"];

export function applyEvent({ type, payload }: AppEvent) {
    switch (type) {
        case "JOB_UPDATED":
            return shellStore.setState(({ jobs }) => ({ jobs: { ...jobs, [payload.id]: payload } }));
        case "RECORDING_STATE_CHANGED": {
            const { session_id: sessionId, state } = payload;
            return shellStore.setState({
                recording: liveStates.includes(state) ? { sessionId, state } : null,
            });
        }
        case "CONNECTIVITY_CHANGED":
            return shellStore.setState({ offlineMode: !payload.online });
    }
}
