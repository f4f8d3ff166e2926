import type { ExportJob, Job } from "../../../api/contracts";
import { byCreation, isActive } from "../../../hooks/jobs";

export type ExportState = "running" | "done" | "incomplete" | "failed";

// A record that could not be closed, as on a full disk, is as dead as its job.
export function stateOf(record: ExportJob, job?: Job): ExportState {
    if (record.completed) return "done";
    if (!record.finished_at && (!job || isActive(job))) return "running";
    return record.output_file ? "incomplete" : "failed";
}

export const fileName = (path: string) => path.replace(/^.*[/\\]/, "");

// The exports of a list that have no record yet, the newest first.
export function waitingExports(jobs: Record<string, Job>, edlId: string | null, records: ExportJob[]) {
    const begun = new Set(records.filter(({ finished_at }) => !finished_at).map(({ job_id }) => job_id));
    return Object.values(jobs)
        .filter(
            (job) =>
                job.kind === "media.export" &&
                isActive(job) &&
                job.subject?.startsWith(`export:${edlId}:`) &&
                !begun.has(job.id),
        )
        .sort(byCreation)
        .reverse();
}
