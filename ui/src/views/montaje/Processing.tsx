import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import type { PipelineStep, SessionOverview } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Advice } from "../../kit/Advice";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { Disclosure } from "../../kit/Disclosure";
import { count, formatSize } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Menu } from "../../kit/Menu";
import { Panel } from "../../kit/Page";
import type { PlayerControl } from "../../kit/playerControl";
import { type Step, type StepState, Steps } from "../../kit/Steps";
import { Damage } from "./Damage";
import { AwayRecording } from "./MissingCopies";
import { SoundDestination } from "./SoundDestination";
import type { ProcessingState, StepNow } from "./useProcessing";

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
    transcribe: "El texto de lo que se dice.",
    cuts: "Pausas y titubeos que se pueden quitar.",
    clips: "Fragmentos que se entienden por sí solos.",
};

function shownStep({ id, label, state, message, job }: StepNow, isNew: boolean): Step {
    if (state !== "RUNNING")
        return { id, label, state: states[state], note: message ?? (isNew ? purposes[id] : undefined) };
    const isQueued = job?.state === "QUEUED";
    return {
        id,
        label,
        state: "running",
        note: job?.step || (isQueued ? "En cola: empezará cuando acaben otras tareas." : undefined),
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
            <Button ref={button} size="sm" variant="ghost" icon="trash" onClick={() => setIsAsking(true)}>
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
                    crearlas de nuevo.
                </p>
            </ConfirmDialog>
        </>
    );
}

// Before the first time and while it runs, the work on the recording is what the view is about.
export function ProcessingPanel({ processing }: { processing: ProcessingState }) {
    const { steps, isNew, isRunning, start, cancel, away } = processing;
    if (away) return <AwayRecording processing={processing} />;
    return (
        <Panel
            title="Procesado"
            description={
                isNew
                    ? "La toma está guardada, pero sus originales pesan demasiado para verlos aquí. Procésala, y la verás en cuanto estén sus copias ligeras. Puedes seguir trabajando mientras."
                    : "Lo que esté listo se puede usar ya. Mientras tanto puedes trabajar en otra cosa."
            }
        >
            <div className="vm-stack">
                <Steps label="Pasos del procesado" steps={steps.map((step) => shownStep(step, isNew))} />
                {!isRunning && <SoundDestination />}
                <div className="vm-row">
                    {isRunning ? (
                        <Button key="cancel" icon="x" busy={cancel.busy} onClick={() => cancel.run()}>
                            Cancelar
                        </Button>
                    ) : (
                        <Button
                            key="start"
                            variant="primary"
                            icon="play"
                            busy={start.busy}
                            onClick={() => start.run()}
                        >
                            Procesar sesión
                        </Button>
                    )}
                </div>
            </div>
        </Panel>
    );
}

type Props = { overview: SessionOverview; processing: ProcessingState; player: PlayerControl | null };

// Once it has ended: what did not go well, and behind it everything that can be done again.
export function Processed({ overview, processing, player }: Props) {
    const { session, derivatives, ingest, missing_files: missing } = overview;
    const { steps, start, runStep } = processing;
    const again = useRef<HTMLButtonElement>(null);
    // What stands in place of the recording says it.
    if (processing.away) return null;
    const troubles = steps.filter(({ state }) => !["DONE", "RUNNING"].includes(state));
    return (
        <section className="montaje-processed" aria-label="Procesado">
            {troubles.length === 0 ? (
                <p className="muted">
                    <Icon name="check" size={14} /> Sesión procesada
                </p>
            ) : (
                <ul>
                    {troubles.map(({ id, label, state, message }) => (
                        <li key={id}>
                            <Icon
                                name={state === "FAILED" || state === "WARNING" ? "triangle" : "minus"}
                                size={14}
                            />
                            <span>
                                {label}:{" "}
                                <span className="muted">
                                    <Advice>{message ?? "Sin hacer."}</Advice>
                                </span>
                            </span>
                        </li>
                    ))}
                </ul>
            )}
            <div className="vm-row">
                <Button ref={again} size="sm" icon="refresh" busy={start.busy} onClick={() => start.run()}>
                    Volver a procesar
                </Button>
                <Menu
                    label="Repetir un solo paso"
                    button={
                        <Button size="sm" variant="ghost" busy={runStep.busy}>
                            Un solo paso…
                        </Button>
                    }
                    items={steps.map(({ id, label, state }) => ({
                        label,
                        disabled: state === "RUNNING",
                        run: () => runStep.run(id),
                    }))}
                />
            </div>
            <SoundDestination />
            <Disclosure summary="Originales y copias">
                <div className="vm-stack">
                    {ingest && <Damage report={ingest} session={session} missing={missing} player={player} />}
                    {derivatives &&
                        (missing === 0 ? (
                            <RemoveCopies id={session.id} next={again} />
                        ) : (
                            <p className="muted">
                                Las copias ligeras se quedan mientras no se encuentren todos los originales:
                                son lo que hay para ver la grabación.
                            </p>
                        ))}
                </div>
            </Disclosure>
        </section>
    );
}

// Before corrected sentences are transcribed anew.
export function RetranscribeQuestion({ question }: Pick<ProcessingState, "question">) {
    return (
        <ConfirmDialog
            open={question !== null}
            title="¿Volver a transcribir?"
            confirmLabel="Transcribir de nuevo"
            busy={question?.busy}
            onConfirm={() => question?.confirm()}
            onClose={() => question?.close()}
        >
            <p>
                Has corregido a mano {count(question?.count ?? 0, "frase", "frases")}. Lo corregido se
                conserva donde encuentre su sitio en el texto nuevo. Lo demás se te enseñará, para que lo
                mires, y el texto de ahora queda en «Versiones».
            </p>
            <SoundDestination />
        </ConfirmDialog>
    );
}
