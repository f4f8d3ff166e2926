import type { JobState } from "../api/contracts";

export const jobStates: Record<JobState, string> = {
    QUEUED: "En cola",
    RUNNING: "En curso",
    SUCCEEDED: "Terminado",
    FAILED: "Con error",
    CANCELLED: "Cancelado",
    INTERRUPTED: "Interrumpido",
};
