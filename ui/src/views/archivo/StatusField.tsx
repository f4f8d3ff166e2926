import type { WorkflowStatus } from "../../api/contracts";
import { Select } from "../../kit/Field";
import { statusesSetByHand, workflowStatuses } from "../../labels/pieces";

type Props = {
    label: string;
    hint?: string;
    value: WorkflowStatus;
    disabled?: boolean;
    onChange: (status: WorkflowStatus) => void;
};

// One that nobody can choose stands among the others only while it is the present one.
export function StatusField({ value, onChange, ...field }: Props) {
    const options = statusesSetByHand.map((status) => ({ value: status, label: workflowStatuses[status] }));
    if (!statusesSetByHand.includes(value))
        options.push({ value, label: workflowStatuses[value], disabled: true } as (typeof options)[number]);
    return (
        <Select
            {...field}
            options={options}
            value={value}
            onChange={({ target }) => onChange(target.value as WorkflowStatus)}
        />
    );
}
