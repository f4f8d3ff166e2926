import { useMethod } from "../../hooks/useMethod";
import { Select } from "../../kit/Field";

type Props = {
    // Empty for the usual one.
    value: string;
    onChange: (id: string) => void;
    hint?: string;
    disabled?: boolean;
};

// Under which project something new is filed.
export function ProjectField({ value, onChange, hint, disabled }: Props) {
    const usual = useMethod("projects.default", {}, { changes: ["project"] });
    const projects = useMethod("projects.list", {}, { changes: ["project"] });
    const others = (projects.data ?? []).filter(({ id }) => id !== usual.data?.id);
    const isThere = others.some(({ id }) => id === value);
    return (
        <Select
            label="Proyecto"
            hint={hint}
            disabled={disabled}
            options={[
                { value: "", label: usual.data?.name ?? "El habitual" },
                ...others.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            value={isThere ? value : ""}
            onChange={({ target }) => onChange(target.value)}
        />
    );
}
