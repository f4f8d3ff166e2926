import type { Job } from "../api/contracts";
import { RpcError, rpc } from "../api/rpc";

export function isActive({ state }: Job) {
    return state === "QUEUED" || state === "RUNNING";
}

export const byCreation = (one: Job, other: Job) =>
    one.created_at < other.created_at ? -1 : Number(one.created_at > other.created_at);

// The oldest first.
export function activeJobs(jobs: Record<string, Job>) {
    return Object.values(jobs).filter(isActive).sort(byCreation);
}

// What the job leaves behind, however long it takes. Its failure is thrown as it was.
export async function resultOf<Result>(job: Job) {
    const { error, result } = await waitForJob(job.id, Number.POSITIVE_INFINITY);
    if (error) throw new RpcError(error);
    return result as Result;
}

// Waits until the job has ended, or gives it as it stands when the time is up. It asks instead of listening, so that
// no lost event can leave anybody waiting.
export async function waitForJob(id: string, milliseconds = 30 * 60_000): Promise<Job> {
    const end = Date.now() + milliseconds;
    for (;;) {
        const job = await rpc("jobs.get", { id });
        if (!isActive(job) || Date.now() >= end) return job;
        await new Promise((resume) => setTimeout(resume, 400));
    }
}

// Queues a job of a kind of which only one runs at a time for its subject. While there is another one, the backend gives
// that, which may have been asked for something else: this one comes after it.
export async function queueInTurn(subject: string, queue: () => Promise<Job>): Promise<Job> {
    const before = await rpc("jobs.list", { only_active: true, subject });
    const job = await queue();
    if (!before.some(({ id }) => id === job.id)) return job;
    await waitForJob(job.id, Number.POSITIVE_INFINITY);
    return queueInTurn(subject, queue);
}
