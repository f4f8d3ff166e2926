import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import type { Job, PipelineStep, SessionOverview } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { formatSize } from "../../kit/format";
import { Panel } from "../../kit/Page";
import { type Step, type StepState, Steps } from "../../kit/Steps";
import type { ProcessingState } from "./useProcessing";

const states: Record<PipelineStep["state"], StepState> = {
    PENDING: "waiting",
    RUNNING: "running",
    DONE: "done",
    WARNING: "warning",
    SKIPPED: "skipped",
    FAILED: "failed",
    CANCELLED: "cancelled",
};

// What each will do, for whoever has not seen it yet.
const purposes: Record<string, string> = {
    ingest: "Que no falte ni haya cambiado nada de lo grabado.",
    derivatives: "Copias ligeras para reproducir y buscar al instante.",
    transcribe: "El texto de lo que se dice, en este equipo.",
    cuts: "Pausas y titubeos que se pueden quitar.",
    clips: "Fragmentos que se entienden por sí solos.",
};

function shownStep({ id, label, state, message }: PipelineStep, isNew: boolean, job?: Job): Step {
    if (state !== "RUNNING")
        return { id, label, state: states[state], note: message ?? (isNew ? purposes[id] : undefined) };
    const isQueued = job?.state === "QUEUED";
    return {
        id,
        label,
        state: "running",
        note: isQueued ? "En cola: empezará cuando acaben otras tareas." : job?.step,
        progress: job?.progress ?? null,
    };
}

function RemoveCopies({ id, next }: { id: string; next: RefObject<HTMLButtonElement | null> }) {
    const [isAsking, setIsAsking] = useState(false);
    const button = useRef<HTMLButtonElement>(null);
    // It goes with the copies, and whoever works with the keyboard must not be lost with it.
    useLayoutEffect(
        () => () => {
            if (button.current === document.activeElement) next.current?.focus();
        },
        [next],
    );
    const remove = useAction(async () => {
        const { freed_bytes: freed } = await rpc("media.clean_proxies", { session_id: id });
        setIsAsking(false);
        notify.ok("Copias ligeras eliminadas", `Se han liberado ${formatSize(freed)}.`);
    });
    return (
        <>
            <Button ref={button} variant="ghost" icon="trash" onClick={() => setIsAsking(true)}>
                Quitar copias ligeras
            </Button>
            <ConfirmDialog
                open={isAsking}
                title="¿Quitar las copias ligeras?"
                confirmLabel="Quitar copias"
                danger
                busy={remove.busy}
                onConfirm={remove.run}
                onClose={() => setIsAsking(false)}
            >
                <p>
                    Los originales no se tocan. Para volver a reproducir la grabación aquí tendrás que
                    procesarla de nuevo.
                </p>
            </ConfirmDialog>
        </>
    );
}

export function Processing({
    overview: { session, pipeline, derivatives },
    isRunning,
    stepJob,
    start,
    cancel,
}: ProcessingState & { overview: SessionOverview }) {
    const again = useRef<HTMLButtonElement>(null);
    const steps = pipeline.steps.map((step) =>
        step.id === "derivatives" && step.state === "DONE" && !derivatives
            ? { ...step, state: "PENDING" as const, message: "Las copias ligeras ya no están." }
            : step,
    );
    const isNew = !isRunning && pipeline.steps.every(({ state }) => state === "PENDING");
    return (
        <Panel
            title="Procesado"
            description={
                isNew ? "Prepara la grabación para montarla. Puedes seguir trabajando mientras." : undefined
            }
        >
            <div className="vm-stack">
                <Steps
                    label="Pasos del procesado"
                    steps={steps.map((step) => shownStep(step, isNew, stepJob))}
                />
                <div className="vm-row">
                    {isRunning ? (
                        <Button icon="x" busy={cancel.busy} onClick={() => cancel.run()}>
                            Cancelar
                        </Button>
                    ) : (
                        <Button
                            ref={again}
                            variant={isNew ? "primary" : "secondary"}
                            icon={isNew ? "play" : "refresh"}
                            busy={start.busy}
                            onClick={() => start.run()}
                        >
                            {isNew ? "Procesar sesión" : "Volver a procesar"}
                        </Button>
                    )}
                    {derivatives && !isRunning && <RemoveCopies id={session.id} next={again} />}
                </div>
            </div>
        </Panel>
    );
}
