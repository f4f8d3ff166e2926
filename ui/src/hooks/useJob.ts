import { useEffect } from "react";
import type { Job } from "../api/contracts";
import { rpc } from "../api/rpc";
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
