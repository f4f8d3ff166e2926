import { type ComponentProps, type KeyboardEvent, type ReactNode, useId } from "react";
import { Icon } from "./Icon";
import { names } from "./names";
import "./field.css";

export type FieldText = { label: ReactNode; hint?: ReactNode; error?: ReactNode; hideLabel?: boolean };

type ControlTies = { id: string; "aria-describedby"?: string; "aria-invalid"?: true };

type Props = FieldText & { id?: string; className?: string; children: (ties: ControlTies) => ReactNode };

// Ties a control to its label, hint and error. The control is written by the caller, who hands it the ties.
export function Field({ label, hint, error, hideLabel, id, className, children }: Props) {
    const ownId = useId();
    const control = id ?? ownId;
    const described = [hint && `${control}-hint`, error && `${control}-error`].filter(Boolean).join(" ");
    return (
        <div className={names("vm-field", className)}>
            <label className={hideLabel ? "sr-only" : "vm-field__label"} htmlFor={control}>
                {label}
            </label>
            {children({
                id: control,
                "aria-describedby": described || undefined,
                "aria-invalid": error ? true : undefined,
            })}
            {hint && (
                <p className="vm-field__hint" id={`${control}-hint`}>
                    {hint}
                </p>
            )}
            {error && (
                <p className="vm-field__error" role="alert">
                    <Icon name="triangle" size={14} />
                    {/* In the program's window an alert itself describes nothing. */}
                    <span id={`${control}-error`}>{error}</span>
                </p>
            )}
        </div>
    );
}

type Control<Element extends "input" | "textarea" | "select"> = FieldText & ComponentProps<Element>;

type InputProps = Control<"input"> & {
    // What the button beside it does; Enter sends no form then.
    onEnter?: () => unknown;
};

export function Input({ label, hint, error, hideLabel, id, className, onEnter, ...rest }: InputProps) {
    function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
        rest.onKeyDown?.(event);
        if (!onEnter || event.key !== "Enter" || event.nativeEvent.isComposing) return;
        event.preventDefault();
        onEnter();
    }
    return (
        <Field {...{ label, hint, error, hideLabel, id, className }}>
            {(ties) => <input type="text" {...rest} {...ties} className="vm-input" onKeyDown={onKeyDown} />}
        </Field>
    );
}

export function TextArea({ label, hint, error, hideLabel, id, className, ...rest }: Control<"textarea">) {
    return (
        <Field {...{ label, hint, error, hideLabel, id, className }}>
            {(ties) => <textarea rows={4} {...rest} {...ties} className="vm-input vm-textarea" />}
        </Field>
    );
}

export type Option<Value extends string = string> = { value: Value; label: string; disabled?: boolean };

type SelectProps = Control<"select"> & { options: Option[]; placeholder?: string };

export function Select({
    label,
    hint,
    error,
    hideLabel,
    id,
    className,
    options,
    placeholder,
    ...rest
}: SelectProps) {
    const isOffered = !rest.value || options.some(({ value }) => value === rest.value);
    return (
        <Field {...{ label, hint, error, hideLabel, id, className }}>
            {(ties) => (
                <span className="vm-select">
                    <select
                        {...rest}
                        {...(!isOffered && placeholder && { value: "" })}
                        {...ties}
                        className="vm-input"
                    >
                        {placeholder && (
                            <option value="" disabled>
                                {placeholder}
                            </option>
                        )}
                        {/* It would show the first one, which isn't what holds. */}
                        {!isOffered && !placeholder && (
                            <option value={String(rest.value)} disabled>
                                —
                            </option>
                        )}
                        {options.map((option) => (
                            <option key={option.value} value={option.value} disabled={option.disabled}>
                                {option.label}
                            </option>
                        ))}
                    </select>
                    <Icon name="chevronDown" />
                </span>
            )}
        </Field>
    );
}

type RangeProps = {
    label: string;
    value: number;
    min: number;
    max: number;
    step?: number;
    format?: (value: number) => string;
    disabled?: boolean;
    onChange: (value: number) => void;
};

export function Range({ label, value, min, max, step = 1, format = String, disabled, onChange }: RangeProps) {
    const text = format(value);
    const share = max > min ? (value - min) / (max - min) : 0;
    return (
        <Field className="vm-field--range" label={label} hint={<span className="mono">{text}</span>}>
            {(ties) => (
                <input
                    {...ties}
                    {...{ value, min, max, step, disabled }}
                    type="range"
                    className="vm-range"
                    aria-valuetext={text}
                    style={{ "--share": share } as React.CSSProperties}
                    onChange={(event) => onChange(event.target.valueAsNumber)}
                />
            )}
        </Field>
    );
}
