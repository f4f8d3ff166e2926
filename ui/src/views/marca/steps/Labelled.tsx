import type { Option } from "../../../kit/Field";
import { Segmented } from "../../../kit/Segmented";

type Props<Value extends string> = {
    label: string;
    options: Option<Value>[];
    value: Value;
    onChange: (value: Value) => void;
};

// A row of options under its name.
export function Labelled<Value extends string>(props: Props<Value>) {
    return (
        <div className="vm-field">
            <span className="vm-field__label" aria-hidden>
                {props.label}
            </span>
            <Segmented {...props} />
        </div>
    );
}
