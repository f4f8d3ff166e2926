import { type RefObject, useEffect, useEffectEvent, useRef } from "react";
import type { Job, JobState } from "../api/contracts";
import { rpc } from "../api/rpc";
import { byCreation, isActive } from "../hooks/jobs";
import { useShell } from "../hooks/program";
import { useAction } from "../hooks/useAction";
import { Badge, type BadgeTone } from "../kit/Badge";
import { Button } from "../kit/Button";
import { formatDate } from "../kit/format";
import type { IconName } from "../kit/icons";
import { isCovered } from "../kit/overlays";
import { Progress } from "../kit/Progress";
import { labelOf } from "../labels/codes";
import { gapsOf, jobStates } from "../labels/jobs";

// Those that haven't ended are shown in any case.
const MOST_SHOWN = 12;

const looks: Record<JobState, { tone: BadgeTone; icon?: IconName }> = {
    QUEUED: { tone: "neutral" },
    RUNNING: { tone: "info" },
    SUCCEEDED: { tone: "ok", icon: "check" },
    FAILED: { tone: "danger", icon: "triangle" },
    CANCELLED: { tone: "outline" },
    INTERRUPTED: { tone: "warn", icon: "triangle" },
};

// "Leyendo…" is no news of what has ended.
const wasUnderWay = (step: string | null) => step !== null && /^\p{L}+ndo\b/u.test(step);

function JobRow({ job }: { job: Job }) {
    const cancel = useAction(() => rpc("jobs.cancel", { id: job.id }));
    const retry = useAction(() => rpc("jobs.retry", { id: job.id }));
    const active = isActive(job);
    const missing = gapsOf(job);
    const step = job.state === "SUCCEEDED" && wasUnderWay(job.step) ? null : job.step;
    const details = [
        missing.length > 0 ? missing.join(", ") : step,
        job.error?.message,
        !active && job.finished_at && formatDate(job.finished_at, { time: true }),
    ];
    const canRetry = ["FAILED", "CANCELLED", "INTERRUPTED"].includes(job.state);
    return (
        <li className="vm-list__item jobs-row">
            <div>
                <p className="jobs-title">{job.title}</p>
                <p className="jobs-details">
                    {missing.length > 0 ? (
                        <Badge {...looks.INTERRUPTED}>Terminado con avisos</Badge>
                    ) : (
                        <Badge {...looks[job.state]}>{labelOf(jobStates, job.state)}</Badge>
                    )}
                    <span className="muted">{details.filter(Boolean).join(" · ")}</span>
                </p>
                {active && (
                    <Progress
                        label={`Progreso de ${job.title}`}
                        value={job.state === "RUNNING" ? job.progress : null}
                    />
                )}
            </div>
            {active && job.cancellable && (
                <Button size="sm" busy={cancel.busy} onClick={cancel.run}>
                    Cancelar
                </Button>
            )}
            {canRetry && (
                <Button size="sm" busy={retry.busy} onClick={retry.run}>
                    Reintentar
                </Button>
            )}
        </li>
    );
}

type Props = { button: RefObject<HTMLButtonElement | null>; onClose: () => void };

export function JobsPanel({ button, onClose }: Props) {
    const panel = useRef<HTMLElement>(null);
    const jobs = useShell((state) => state.jobs);
    const all = Object.values(jobs).sort(byCreation).reverse();
    const shown = all.filter((job, index) => index < MOST_SHOWN || isActive(job));

    const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
        if (event.key !== "Escape" || isCovered()) return;
        event.preventDefault();
        // Nothing has the focus after a button was pressed that went away with the job's state.
        const focused = document.activeElement;
        if (focused === document.body || panel.current?.contains(focused)) button.current?.focus();
        onClose();
    });
    // The user looks elsewhere, or goes on with Tab to what may lie below it.
    const onLeave = useEffectEvent(({ target }: Event) => {
        const isInside = [panel, button].some(({ current }) => current?.contains(target as Node));
        if (!isInside) onClose();
    });
    useEffect(() => {
        const listening = new AbortController();
        // Before the view below, which may have the key for itself.
        window.addEventListener("keydown", (event) => onKeyDown(event), {
            signal: listening.signal,
            capture: true,
        });
        for (const type of ["mousedown", "focusin"])
            window.addEventListener(type, (event) => onLeave(event), listening);
        return () => listening.abort();
    }, []);

    return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus the keys would not scroll it
        <section className="jobs-panel" aria-label="Tareas" ref={panel} tabIndex={0}>
            {shown.length === 0 ? (
                <p className="jobs-none">
                    No hay tareas recientes. Aquí verás transcripciones, exportaciones y descargas, y cuánto
                    les falta.
                </p>
            ) : (
                <ul className="vm-list">
                    {shown.map((job) => (
                        <JobRow key={job.id} job={job} />
                    ))}
                    {all.length > shown.length && (
                        <li className="jobs-none">Las tareas que terminaron antes ya no se muestran.</li>
                    )}
                </ul>
            )}
        </section>
    );
}
