import { useEffect } from "react";
import type { Job, JobResults } from "../api/contracts";
import { rpc } from "../api/rpc";
import { isActive } from "./jobs";
import { shellStore, useShell } from "./program";

// A job as it stands at this moment, followed until its end.
export function useJob(id: string | null): Job | undefined {
    const job = useShell(({ jobs }) => (id ? jobs[id] : undefined));
    const isUnknown = id !== null && job === undefined;
    useEffect(() => {
        if (!isUnknown) return;
        rpc("jobs.get", { id }).then(
            (found) => shellStore.setState(({ jobs }) => ({ jobs: { [id]: found, ...jobs } })),
            () => {},
        );
    }, [id, isUnknown]);
    return job;
}

// Whether one of that kind is under way, whoever has started it.
export function useIsRunning(kind: keyof JobResults) {
    return useShell(({ jobs }) => Object.values(jobs).some((job) => job.kind === kind && isActive(job)));
}
