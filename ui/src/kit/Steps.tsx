import type { ReactNode } from "react";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import { Progress } from "./Progress";
import "./steps.css";

export type StepState = "waiting" | "running" | "done" | "warning" | "failed" | "skipped" | "cancelled";

export type Step = {
    id: string;
    label: string;
    state: StepState;
    note?: ReactNode;
    progress?: number | null;
};

const states: Record<StepState, { icon: IconName; label: string }> = {
    waiting: { icon: "circleDashed", label: "Pendiente" },
    running: { icon: "circle", label: "En curso" },
    done: { icon: "check", label: "Hecho" },
    warning: { icon: "triangle", label: "Hecho, con avisos" },
    failed: { icon: "triangle", label: "Con error" },
    skipped: { icon: "minus", label: "Omitido" },
    cancelled: { icon: "x", label: "Cancelado" },
};

// How far something has come that consists of several steps.
export function Steps({ label, steps }: { label: string; steps: Step[] }) {
    return (
        <ol className="vm-steps" aria-label={label}>
            {steps.map(({ id, label, state, note, progress }) => (
                <li
                    key={id}
                    className={`vm-steps__${state}`}
                    aria-current={state === "running" ? "step" : undefined}
                >
                    {state === "running" ? (
                        <span className="vm-spinner" aria-hidden />
                    ) : (
                        <Icon name={states[state].icon} />
                    )}
                    <div>
                        <p>
                            {label} <span className="sr-only">({states[state].label})</span>
                        </p>
                        {note && <p className="muted">{note}</p>}
                        {state === "running" && progress !== undefined && (
                            <Progress label={label} value={progress} />
                        )}
                    </div>
                </li>
            ))}
        </ol>
    );
}
