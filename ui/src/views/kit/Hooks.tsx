import { rpc } from "../../api/rpc";
import { useAutosave } from "../../hooks/useAutosave";
import { useMethod } from "../../hooks/useMethod";
import { TextArea } from "../../kit/Field";
import { Loaded } from "../../kit/Loaded";
import { Panel } from "../../kit/Page";
import { SaveMark } from "../../kit/SaveMark";

const key = "ui.kit.nota";

function Note({ saved }: { saved: string }) {
    const autosave = useAutosave((value: string) => rpc("settings.set", { key, value }));
    return (
        <>
            <TextArea
                label="Nota"
                hint="Se guarda sola en este equipo."
                defaultValue={saved}
                onChange={(event) => autosave.change(event.target.value)}
            />
            <SaveMark state={autosave.state} onRetry={autosave.flush} />
        </>
    );
}

export function Hooks() {
    const note = useMethod("settings.get", { key }, { changes: [] });
    return (
        <Panel title="Guardado automático">
            <Loaded from={note} label="Cargando nota…">
                {(saved) => <Note saved={typeof saved === "string" ? saved : ""} />}
            </Loaded>
        </Panel>
    );
}
