import { type DragEvent, type ReactNode, useRef, useState } from "react";
import { Button } from "./Button";
import { Icon } from "./Icon";
import "./drop-zone.css";

type Props = {
    label: string;
    hint?: ReactNode;
    // As a file field takes them: ".pdf,.docx".
    accept?: string;
    several?: boolean;
    disabled?: boolean;
    onFiles: (files: File[]) => void;
};

function isAccepted({ name, type }: File, accept: string | undefined) {
    if (!accept) return true;
    return accept.split(",").some((entry) => {
        const wanted = entry.trim().toLowerCase();
        return wanted.startsWith(".")
            ? name.toLowerCase().endsWith(wanted)
            : type.startsWith(wanted.replace("*", ""));
    });
}

// Takes files that are dropped on it, or chosen.
export function DropZone({ label, hint, accept, several, disabled, onFiles }: Props) {
    const input = useRef<HTMLInputElement>(null);
    const [isOver, setIsOver] = useState(false);
    const [refused, setRefused] = useState(false);

    function take(files: FileList | null) {
        const all = [...(files ?? [])];
        const accepted = all.filter((file) => isAccepted(file, accept)).slice(0, several ? undefined : 1);
        setRefused(accepted.length < (several ? all.length : Math.min(1, all.length)));
        if (accepted.length > 0) onFiles(accepted);
    }

    function over(event: DragEvent, entered: boolean) {
        if (disabled || !event.dataTransfer.types.includes("Files")) return;
        event.preventDefault();
        setIsOver(entered);
    }

    return (
        <div
            role="group"
            aria-label={label}
            className="vm-drop"
            data-over={isOver || undefined}
            onDragEnter={(event) => over(event, true)}
            onDragOver={(event) => over(event, true)}
            onDragLeave={(event) =>
                !event.currentTarget.contains(event.relatedTarget as Node) && setIsOver(false)
            }
            onDrop={(event) => {
                over(event, false);
                if (!disabled) take(event.dataTransfer.files);
            }}
        >
            <input
                ref={input}
                type="file"
                hidden
                accept={accept}
                multiple={several}
                onChange={(event) => {
                    take(event.target.files);
                    event.target.value = "";
                }}
            />
            <Icon name="upload" size={20} />
            <p>{label}</p>
            {hint && <p className="muted">{hint}</p>}
            {refused && <p role="alert">Algunos archivos no se pueden usar aquí.</p>}
            <Button size="sm" disabled={disabled} onClick={() => input.current?.click()}>
                {several ? "Elegir archivos…" : "Elegir archivo…"}
            </Button>
        </div>
    );
}
