import { type ReactNode, useId } from "react";
import "./field.css";
import "./toggle.css";

export type Choice<Value extends string> = { value: Value; label: ReactNode; description?: ReactNode };

type Props<Value extends string> = {
    legend: string;
    choices: Choice<Value>[];
    value: Value;
    disabled?: boolean;
    onChange: (value: Value) => void;
};

// One of a few ways that need some words each. For short ones there is Segmented.
export function Choices<Value extends string>({ legend, choices, value, disabled, onChange }: Props<Value>) {
    const id = useId();
    return (
        <fieldset className="vm-choices" disabled={disabled}>
            <legend>{legend}</legend>
            {choices.map((choice) => (
                <div className="vm-check" key={choice.value}>
                    <input
                        type="radio"
                        name={id}
                        id={`${id}-${choice.value}`}
                        checked={choice.value === value}
                        aria-describedby={choice.description ? `${id}-${choice.value}-hint` : undefined}
                        onChange={() => onChange(choice.value)}
                    />
                    <label htmlFor={`${id}-${choice.value}`}>{choice.label}</label>
                    {choice.description && (
                        <p className="vm-field__hint" id={`${id}-${choice.value}-hint`}>
                            {choice.description}
                        </p>
                    )}
                </div>
            ))}
        </fieldset>
    );
}
