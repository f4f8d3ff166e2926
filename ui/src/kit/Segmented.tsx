import type { Option } from "./Field";
import { useArrowKeys } from "./useArrowKeys";
import "./segmented.css";

type Props<Value extends string> = {
    label: string;
    options: Option<Value>[];
    value: Value;
    onChange: (value: Value) => void;
};

export function Segmented<Value extends string>({ label, options, value, onChange }: Props<Value>) {
    const onKeyDown = useArrowKeys(options, value, onChange);
    // Tab leads to the chosen option, or to one that can be chosen.
    const usable = options.filter((option) => !option.disabled);
    const reachable = usable.find((option) => option.value === value) ?? usable[0];
    return (
        <div className="vm-seg" role="radiogroup" aria-label={label} onKeyDown={onKeyDown}>
            {options.map((option) => (
                <button
                    key={option.value}
                    type="button"
                    role="radio"
                    aria-checked={option.value === value}
                    tabIndex={option === reachable ? 0 : -1}
                    disabled={option.disabled}
                    onClick={() => onChange(option.value)}
                >
                    {option.label}
                </button>
            ))}
        </div>
    );
}
