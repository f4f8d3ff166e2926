import { useEffect, useRef } from "react";
import { Button } from "./Button";
import { Icon } from "./Icon";
import type { IconName } from "./icons";
import { say, spokenText } from "./say";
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
    const mark = useRef<HTMLSpanElement>(null);
    const now = useRef(state);
    const toldIn = useRef<Element | null>(null);
    useEffect(() => {
        if (state === now.current) return;
        now.current = state;
        if (state === "failed") say(mark.current ? spokenText(mark.current) : label, mark);
        // Once for each field: whoever writes on needn't hear it after every sentence.
        else if (state === "saved")
            say(() => {
                const { activeElement } = document;
                if (now.current !== "saved" || activeElement === toldIn.current) return "";
                toldIn.current = activeElement;
                return label;
            }, mark);
    }, [state, label]);
    const told = state === "failed" && error ? `${error.message} ${error.recovery ?? ""}`.trim() : "";
    return (
        <span ref={mark} className={`vm-save vm-save--${state}`} role="status" data-told>
            <Icon name={icon} size={14} />
            {/* Where there is little room it is cut off, and the button beside it never is. */}
            <span title={told || undefined}>
                {label}
                {told && `: ${told}`}
            </span>
            {state === "failed" && (
                <Button size="sm" onClick={onRetry}>
                    Reintentar
                </Button>
            )}
        </span>
    );
}
