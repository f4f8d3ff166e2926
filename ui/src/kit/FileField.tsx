import { useId, useRef } from "react";
import { Button } from "./Button";

type Props = { label: string; accept?: string; file: File | null; onChange: (file: File | null) => void };

export function FileField({ label, accept, file, onChange }: Props) {
    const id = useId();
    const input = useRef<HTMLInputElement>(null);
    return (
        <fieldset className="vm-field" aria-labelledby={id}>
            <span className="vm-field__label" id={id}>
                {label}
            </span>
            <input
                ref={input}
                type="file"
                hidden
                accept={accept}
                onChange={({ target }) => {
                    onChange(target.files?.[0] ?? null);
                    // The same file can be chosen again.
                    target.value = "";
                }}
            />
            <span className="vm-row">
                <Button icon="folder" aria-describedby={`${id}-file`} onClick={() => input.current?.click()}>
                    Elegir archivo…
                </Button>
                <span className="muted" id={`${id}-file`}>
                    {file?.name ?? "Ningún archivo elegido"}
                </span>
            </span>
        </fieldset>
    );
}
