import { useMethod } from "../../../hooks/useMethod";
import { Select } from "../../../kit/Field";
import { Section } from "../../../kit/Section";
import { useDesk } from "../desk";

export function EditorialLine() {
    const { script, isReadOnly, change } = useDesk();
    const lines = useMethod("store.lines", {}, { changes: ["line"] });
    if (!lines.data?.length) return null;
    const offered = lines.data.filter(({ id, archived }) => !archived || id === script.line_id);
    return (
        <Section
            title="Línea editorial"
            help="La memoria editorial y el análisis de estilo aplican las preferencias de esta línea."
        >
            <Select
                label="Línea editorial del guion"
                hideLabel
                disabled={isReadOnly}
                options={[
                    { value: "", label: "Sin línea" },
                    ...offered.map(({ id, name }) => ({ value: id, label: name })),
                ]}
                value={script.line_id ?? ""}
                onChange={({ target }) => change({ line_id: target.value || null })}
            />
        </Section>
    );
}
