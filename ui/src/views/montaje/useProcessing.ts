import type { SessionOverview } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { activeJobs } from "../../hooks/jobs";
import { useShell } from "../../hooks/program";
import { useAction } from "../../hooks/useAction";

const PIPELINE = "media.pipeline";

// How the work on a recording stands, and what starts and ends it.
export function useProcessing({ session, pipeline }: SessionOverview) {
    const subject = `session:${session.id}`;
    const jobs = useShell((state) => state.jobs);
    const active = activeJobs(jobs).filter((job) => job.subject === subject);
    const start = useAction(() => rpc("media.pipeline_start", { session_id: session.id }));
    const cancel = useAction(() => rpc("media.pipeline_cancel", { session_id: session.id }));
    return {
        isRunning: pipeline.running || active.some(({ kind }) => kind === PIPELINE),
        // What works on the step that is under way.
        stepJob: active.find(({ kind }) => kind !== PIPELINE),
        start,
        cancel,
    };
}

export type ProcessingState = ReturnType<typeof useProcessing>;
