import { ProjectField } from "../../../features/projects/ProjectField";
import { Section } from "../../../kit/Section";
import { useDesk } from "../desk";

export function ScriptProject() {
    const { script, isReadOnly, change } = useDesk();
    return (
        <Section title="Archivo">
            <ProjectField
                isFiled
                disabled={isReadOnly}
                value={script.project_id}
                onChange={(project_id) => change({ project_id: project_id || null })}
            />
        </Section>
    );
}
