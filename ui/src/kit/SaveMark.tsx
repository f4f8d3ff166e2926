import { Button } from "./Button";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import "./save-mark.css";

const states = {
    saved: { icon: "check", label: "Guardado" },
    // For what only the user himself stores.
    changed: { icon: "save", label: "Cambios sin guardar" },
    waiting: { icon: "save", label: "Cambios sin guardar…" },
    saving: { icon: "save", label: "Guardando…" },
    failed: { icon: "triangle", label: "No se ha podido guardar" },
} satisfies Record<string, { icon: IconName; label: string }>;

export type SaveState = keyof typeof states;

type Props = {
    state: SaveState;
    error?: { message: string; recovery: string | null } | null;
    onRetry?: () => void;
};

// Whether what the user typed is safe already.
export function SaveMark({ state, error, onRetry }: Props) {
    const { icon, label } = states[state];
    return (
        // What lies between typing and being safe is seen, and not told each time.
        <span
            className={`vm-save vm-save--${state}`}
            role="status"
            data-told={state === "saved" || state === "failed" ? undefined : ""}
        >
            <Icon name={icon} size={14} />
            {label}
            {state === "failed" && error && `: ${error.message} ${error.recovery ?? ""}`}
            {state === "failed" && (
                <Button size="sm" onClick={onRetry}>
                    Reintentar
                </Button>
            )}
        </span>
    );
}
