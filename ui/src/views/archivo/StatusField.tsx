import type { WorkflowStatus } from "../../api/contracts";
import { Combobox } from "../../kit/Combobox";
import type { Option } from "../../kit/Field";
import { statusesSetByHand, workflowStatuses } from "../../labels/pieces";

type Props = {
    label: string;
    hint?: string;
    value: WorkflowStatus;
    disabled?: boolean;
    onChange: (status: WorkflowStatus) => void;
};

// One that nobody can choose stands among the others only while it is the present one.
export function StatusField({ value, ...field }: Props) {
    const options: Option<WorkflowStatus>[] = statusesSetByHand.map((status) => ({
        value: status,
        label: workflowStatuses[status],
    }));
    if (!statusesSetByHand.includes(value))
        options.push({ value, label: workflowStatuses[value], disabled: true });
    return <Combobox {...field} options={options} value={value} />;
}
