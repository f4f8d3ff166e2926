import type { Job } from "../api/contracts";
import { rpc } from "../api/rpc";
import { say } from "../kit/say";
import { gapsOf } from "../labels/jobs";
import { byCreation, isActive } from "./jobs";
import { notify } from "./notify";
import { shellStore } from "./program";

// What somebody waits for and would have to ask for again. The program does the rest again by itself.
const KINDS = [
    "media.export",
    "media.pipeline",
    "media.derivatives",
    "analysis.transcribe",
    "library.backup",
];
const TOLD = "ui.interrupted_told";

// The steps of a recording's processing belong to that.
export function longWork(jobs: Job[], isWanted: (job: Job) => boolean) {
    const wanted = jobs.filter((job) => KINDS.includes(job.kind) && isWanted(job)).sort(byCreation);
    const processed = wanted.filter(({ kind }) => kind === "media.pipeline").map(({ subject }) => subject);
    const isStep = ({ kind, subject }: Job) =>
        ["media.derivatives", "analysis.transcribe"].includes(kind) && processed.includes(subject);
    return wanted.filter((job) => !isStep(job));
}

const namesOf = (jobs: Job[]) => jobs.map(({ title }) => title).join(" · ");

// The window ends what runs with it, so it asks first.
export function guardLongWork() {
    window.addEventListener("vellamor://leaving", (event) => {
        const running = longWork(Object.values(shellStore.getState().jobs), isActive);
        if (running.length > 0)
            (event as CustomEvent<string[]>).detail.push(
                `Queda trabajo en marcha: ${namesOf(running)}. ¿Interrumpirlo?`,
            );
    });
}

// Whoever sees the window sees that the work is done.
export function tellFinished() {
    shellStore.subscribe(({ jobs }, { jobs: before }) => {
        if (jobs === before) return;
        const hasEnded = ({ id, state }: Job) => state === "SUCCEEDED" && before[id] && isActive(before[id]);
        if (!Object.values(jobs).some(hasEnded)) return;
        for (const job of longWork(Object.values(jobs), () => true).filter(hasEnded))
            say(`${job.title}: terminado${gapsOf(job).length > 0 ? " con avisos" : ""}`, job.id);
    });
}

// Tells once what the last end of the program has interrupted, and offers to do it.
export async function tellInterrupted(jobs: Job[]) {
    const all = jobs.filter(({ state }) => state === "INTERRUPTED");
    // What one end has interrupted was noted at one moment.
    const last = all
        .map(({ finished_at: at }) => at ?? "")
        .sort()
        .at(-1);
    const interrupted = longWork(all, ({ finished_at: at }) => at === last);
    if (!last || interrupted.length === 0 || (await rpc("settings.get", { key: TOLD })) === last) return;
    await rpc("settings.set", { key: TOLD, value: last });
    // Until each was tried again, here or elsewhere.
    function offer() {
        const known = shellStore.getState().jobs;
        const isLeft = ({ id, kind, subject }: Job) =>
            (known[id]?.state ?? "INTERRUPTED") === "INTERRUPTED" &&
            !Object.values(known).some(
                (job) =>
                    job.kind === kind &&
                    Boolean(subject) &&
                    job.subject === subject &&
                    job.created_at > (last ?? "") &&
                    (isActive(job) || job.state === "SUCCEEDED"),
            );
        const left = interrupted.filter(isLeft);
        notify.state(
            "trabajo a medias",
            left.length > 0
                ? {
                      tone: "warn",
                      title: "Al cerrarse el programa quedó trabajo a medias",
                      body: namesOf(left),
                      action: {
                          label: "Continuar",
                          run: () => Promise.all(left.map(({ id }) => rpc("jobs.retry", { id }))),
                      },
                  }
                : null,
        );
        return left.length > 0;
    }
    const end = shellStore.subscribe(({ jobs }, { jobs: before }) => {
        if (jobs !== before && !offer()) end();
    });
    offer();
}
