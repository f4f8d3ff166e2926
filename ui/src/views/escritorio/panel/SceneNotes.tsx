import type { Scene } from "../../../api/contracts";
import { useTyped } from "../../../hooks/useTyped";
import { TextArea } from "../../../kit/Field";
import { Section } from "../../../kit/Section";
import { useDesk, useSelection } from "../desk";

function Notes({ id, title, notes }: Pick<Scene, "id" | "title" | "notes">) {
    const { isReadOnly, sheet } = useDesk();
    const typed = useTyped(notes, (text) => sheet.current?.changeScene(id, { notes: text }));
    return (
        <TextArea
            label={`Notas para improvisar en «${title || "escena"}»`}
            hideLabel
            rows={3}
            placeholder="Ideas para improvisar, recordatorios de tono… No se leen en el teleprompter."
            disabled={isReadOnly}
            {...typed}
        />
    );
}

export function SceneNotes() {
    const scene = useSelection((selection) => selection?.scene);
    if (!scene) return null;
    return (
        <Section title="Notas de la escena">
            <Notes key={scene.id} {...scene} />
        </Section>
    );
}
