import { type ReactNode, useId } from "react";
import "./field.css";
import "./toggle.css";

type Props = {
    label: ReactNode;
    checked: boolean;
    onCheckedChange: (checked: boolean) => void;
    disabled?: boolean;
    description?: ReactNode;
};

function Toggle({
    className,
    role,
    label,
    checked,
    onCheckedChange,
    disabled,
    description,
}: Props & { className: string; role?: "switch" }) {
    const id = useId();
    return (
        <div className={className}>
            <input
                type="checkbox"
                id={id}
                role={role}
                checked={checked}
                disabled={disabled}
                aria-describedby={description ? `${id}-hint` : undefined}
                onChange={(event) => onCheckedChange(event.target.checked)}
            />
            <label htmlFor={id}>{label}</label>
            {description && (
                <p className="vm-field__hint" id={`${id}-hint`}>
                    {description}
                </p>
            )}
        </div>
    );
}

export function Checkbox(props: Props) {
    return <Toggle {...props} className="vm-check" />;
}

export function Switch(props: Props) {
    return <Toggle {...props} className="vm-switch" role="switch" />;
}
