import { Button } from "./Button";
import { Icon } from "./Icon";
import "./save-mark.css";

export type SaveState = "saved" | "waiting" | "saving" | "failed";

type Props = { state: SaveState; onRetry: () => void };

// Whether what the user typed is safe already.
export function SaveMark({ state, onRetry }: Props) {
    if (state === "failed")
        return (
            <span className="vm-save vm-save--failed" role="alert">
                <Icon name="triangle" size={14} />
                Sin guardar
                <Button size="sm" onClick={onRetry}>
                    Reintentar
                </Button>
            </span>
        );
    return (
        <span className="vm-save" role="status">
            <Icon name={state === "saved" ? "check" : "save"} size={14} />
            {state === "saved" ? "Guardado" : "Guardando…"}
        </span>
    );
}
