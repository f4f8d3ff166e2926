import { Link } from "react-router";
import { rpc } from "../../api/rpc";
import { ProjectField, useProjectChoice } from "../../features/projects/ProjectField";
import { insteadOf } from "../../hooks/merge";
import { useAction } from "../../hooks/useAction";
import { useDraft } from "../../hooks/useDraft";
import { useOnward } from "../../hooks/useOnward";
import { Button } from "../../kit/Button";
import { TextArea } from "../../kit/Field";
import { Panel } from "../../kit/Page";
import { addresses, viewAddress } from "../../labels/addresses";

// From a few notes straight to the studio, where they stand beside the camera.
export function Notes() {
    const goOn = useOnward();
    const [notes, setNotes] = useDraft("notas", "");
    const project = useProjectChoice("guion");
    const record = useAction(async () => {
        const script = await rpc("library.quick_script", { notes, project_id: project.id });
        setNotes(insteadOf(notes, ""));
        goOn(addresses.recordScript(script.id));
    });
    return (
        <Panel
            title="Grabar con unas notas"
            actions={<Link to={viewAddress("plato")}>Improvisar sin guion</Link>}
        >
            <div className="vm-stack">
                <TextArea
                    className="home-notes"
                    label="Idea o notas para improvisar"
                    hint="Se guardan como notas de apoyo: aparecen junto al teleprompter, no como texto para leer."
                    placeholder={"De qué quieres hablar\n- punto 1\n- punto 2"}
                    value={notes}
                    onChange={({ target }) => setNotes(target.value)}
                />
                <ProjectField {...project.field} />
                <div className="vm-row">
                    <Button icon="camera" disabled={!notes.trim()} busy={record.busy} onClick={record.run}>
                        Grabar con estas notas
                    </Button>
                </div>
            </div>
        </Panel>
    );
}
