import type { ReactNode, Ref } from "react";
import { useAction } from "../../hooks/useAction";
import { Button } from "../../kit/Button";
import { settleField, takeFocus } from "../../kit/focus";

export type FieldsProps<Input> = {
    value: Input;
    set: (changes: Partial<Input>) => void;
    // Why it could not be stored. Stands at the first field.
    error: string | undefined;
    firstField: Ref<HTMLInputElement> | undefined;
};

type FormProps<Input> = {
    label: string;
    saveLabel: string;
    value: Input;
    set: (changes: Partial<Input>) => void;
    save: () => Promise<unknown>;
    onCancel: () => void;
    isAsked: boolean;
    Fields: (props: FieldsProps<Input>) => ReactNode;
};

export function RecordForm<Input>({
    label,
    saveLabel,
    value,
    set,
    save,
    onCancel,
    isAsked,
    Fields,
}: FormProps<Input>) {
    const { run, busy, error } = useAction(save, { quiet: true });
    return (
        <form
            className="perfil-form"
            aria-label={label}
            noValidate
            onSubmit={(event) => {
                event.preventDefault();
                settleField();
                void run();
            }}
        >
            <div className="vm-stack">
                <Fields
                    value={value}
                    set={set}
                    error={error ? [error.message, error.recovery].filter(Boolean).join(" ") : undefined}
                    firstField={isAsked ? takeFocus : undefined}
                />
            </div>
            <footer>
                <Button onClick={onCancel}>Cancelar</Button>
                <Button type="submit" variant="primary" busy={busy}>
                    {saveLabel}
                </Button>
            </footer>
        </form>
    );
}
