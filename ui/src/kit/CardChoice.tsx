import { type ReactNode, useId } from "react";
import "./card-choice.css";

type Choice<Value extends string> = {
    value: Value;
    // What it is called, for those who can't see it.
    label: string;
    disabled?: boolean;
    children: ReactNode;
};

type Props<Value extends string> = {
    label: string;
    choices: Choice<Value>[];
    value: Value | null;
    onChange: (value: Value) => void;
};

// One of several things that are chosen by how they look.
export function CardChoice<Value extends string>({ label, choices, value, onChange }: Props<Value>) {
    const name = useId();
    return (
        <div className="vm-card-choice" role="radiogroup" aria-label={label}>
            {choices.map((choice) => (
                <label key={choice.value}>
                    <input
                        type="radio"
                        name={name}
                        aria-label={choice.label}
                        checked={choice.value === value}
                        disabled={choice.disabled}
                        onChange={() => onChange(choice.value)}
                    />
                    {choice.children}
                </label>
            ))}
        </div>
    );
}
