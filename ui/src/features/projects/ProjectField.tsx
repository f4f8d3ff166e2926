import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { Combobox } from "../../kit/Combobox";
import { Select } from "../../kit/Field";

type Props = {
    value: string | null | undefined;
    onChange: (id: string) => void;
    hint?: string;
    disabled?: boolean;
    // What is filed already moves with each choice.
    isFiled?: boolean;
};

// The project that something is filed under. Archived ones aren't offered, but for the one that holds.
export function ProjectField({ value, onChange, isFiled, ...field }: Props) {
    const all = useMethod("projects.list", { include_archived: true }, { changes: ["project"] }).data ?? [];
    const projects = all.filter(({ id, archived }) => !archived || id === value);
    const isThere = projects.some(({ id }) => id === value);
    const options = projects.map(({ id, name }) => ({ value: id, label: name }));
    if (isFiled)
        return (
            <Combobox
                {...field}
                label="Proyecto"
                placeholder="Sin proyecto"
                options={options}
                value={isThere ? (value ?? null) : null}
                onChange={onChange}
            />
        );
    return (
        <Select
            {...field}
            label="Proyecto"
            options={isThere ? options : [{ value: "", label: "Sin proyecto" }, ...options]}
            value={isThere ? (value ?? "") : ""}
            onChange={({ target }) => onChange(target.value)}
        />
    );
}

// For what is about to begin. Until the user chooses one it is the usual project.
export function useProjectChoice(name: string) {
    const [chosen, choose] = useKept(`proyecto de ${name}`, "");
    const usual = useMethod("projects.default", {}, { changes: ["project"] }).data?.id;
    const projects = useMethod("projects.list", {}, { changes: ["project"] }).data ?? [];
    const own = projects.some(({ id }) => id === chosen) ? chosen : undefined;
    return { own, id: own ?? usual, field: { value: own ?? usual, onChange: choose } };
}
