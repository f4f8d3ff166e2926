import { useState } from "react";
import type { Job, PipelineStep, SessionOverview } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useLacksCloudKey } from "../../features/ai/providers";
import { byCreation, isActive } from "../../hooks/jobs";
import { useShell } from "../../hooks/program";
import { queries } from "../../hooks/queries";
import { useAction } from "../../hooks/useAction";

const PIPELINE = "media.pipeline";

// Each step can be done alone too, by a job of its own.
const steps: Record<string, { kind: string; run: (id: string) => Promise<unknown> }> = {
    ingest: { kind: "media.ingest", run: (id) => rpc("media.ingest", { session_id: id }) },
    derivatives: {
        kind: "media.derivatives",
        run: (id) => rpc("media.build_derivatives", { session_id: id }),
    },
    transcribe: {
        kind: "analysis.transcribe",
        run: (id) => rpc("analysis.transcribe_start", { session_id: id }),
    },
    cuts: {
        kind: "analysis.detect_cuts",
        run: (id) => rpc("analysis.detect_cuts_start", { session_id: id }),
    },
    clips: {
        kind: "analysis.propose_clips",
        run: (id) => rpc("analysis.propose_clips_start", { session_id: id }),
    },
};

export type StepNow = PipelineStep & { job?: Job };

// A step as it stands: it may have been done alone since the whole was, and its result may be gone.
function stepNow(
    step: PipelineStep,
    { pipeline, derivatives, missing_folder: away, transcript_id: transcript }: SessionOverview,
    job?: Job,
): StepNow {
    if (job && isActive(job)) return { ...step, state: "RUNNING", message: null, job };
    if (step.state === "RUNNING") return step;
    const isFirst = !pipeline.running && step.state === "PENDING";
    if (job?.finished_at && (isFirst || job.finished_at > pipeline.updated_at)) {
        if (job.state === "SUCCEEDED") step = { ...step, state: "DONE", message: null };
        else if (job.state === "FAILED" && job.error) {
            const { message, recovery } = job.error;
            step = { ...step, state: "FAILED", message: [message, recovery].filter(Boolean).join(" ") };
        }
    }
    // It was left out for want of a transcript.
    if (step.state === "SKIPPED" && (step.id === "cuts" || step.id === "clips") && transcript)
        return { ...step, state: "PENDING", message: null };
    if (step.id === "transcribe" && step.state === "FAILED" && transcript)
        return {
            ...step,
            state: "WARNING",
            message: `${step.message ?? ""} Se conserva la anterior.`.trim(),
        };
    if (step.id === "derivatives" && step.state === "DONE" && !derivatives && !away)
        return { ...step, state: "PENDING", message: "Las copias ligeras ya no están." };
    return step;
}

// What failed for want of a key can be done now that there is one. An earlier text stands as it did.
const withKey = (step: StepNow): StepNow =>
    step.message?.startsWith("Falta la clave")
        ? { ...step, state: step.state === "WARNING" ? "DONE" : "PENDING", message: null }
        : step;

// How the work on a recording stands, and what starts and ends it.
export function useProcessing(overview: SessionOverview) {
    const { session, pipeline, derivatives, transcript_id: transcript } = overview;
    const [corrected, setCorrected] = useState<{ count: number; go: () => Promise<unknown> } | null>(null);
    const jobs = useShell((state) => state.jobs);
    const own = Object.values(jobs)
        .filter(({ subject }) => subject === `session:${session.id}`)
        .sort(byCreation);
    const newestOf = (kind: string) => own.findLast((job) => job.kind === kind);
    const lacksKey = useLacksCloudKey();
    const now = pipeline.steps
        .map((step) => stepNow(step, overview, newestOf(steps[step.id]?.kind)))
        .map((step) => (lacksKey ? step : withKey(step)));
    const isRunning = pipeline.running || own.some((job) => job.kind === PIPELINE && isActive(job));
    const others = now.filter(({ id }) => id !== "derivatives");

    // Not all that was corrected by hand may find its place in a new transcript.
    async function transcribeAnew(go: () => Promise<unknown>) {
        const stored = transcript ? await rpc("analysis.transcript", { session_id: session.id }) : null;
        const count = stored?.segments.filter(({ edited }) => edited).length ?? 0;
        if (count === 0) await go();
        else setCorrected({ count, go });
    }

    const start = useAction(() =>
        !derivatives && others.every(({ state }) => state === "DONE" || state === "WARNING")
            ? steps.derivatives.run(session.id)
            : transcribeAnew(() => rpc("media.pipeline_start", { session_id: session.id })),
    );
    const runStep = useAction((id: string) =>
        id === "transcribe"
            ? transcribeAnew(() => steps.transcribe.run(session.id))
            : steps[id].run(session.id),
    );
    const cancel = useAction(() => rpc("media.pipeline_cancel", { session_id: session.id }));
    const confirm = useAction(async () => {
        await corrected?.go();
        setCorrected(null);
    });
    return {
        steps: now,
        missingFiles: overview.missing_files,
        // What isn't there now, without which nothing can be played or processed.
        away: isRunning ? null : overview.missing_folder,
        look: () => queries.invalidateQueries({ queryKey: ["media.session_overview"] }),
        isRunning,
        // The recording was never processed as a whole, and something is still to be done.
        isNew:
            !isRunning &&
            pipeline.steps.every(({ state }) => state === "PENDING") &&
            now.some(({ state }) => state === "PENDING"),
        start,
        runStep,
        cancel,
        // What waits for the user's word, since so many sentences were corrected.
        question: corrected && {
            count: corrected.count,
            busy: confirm.busy,
            confirm: confirm.run,
            close: () => setCorrected(null),
        },
    };
}

export type ProcessingState = ReturnType<typeof useProcessing>;
