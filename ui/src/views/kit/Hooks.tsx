import { useState } from "react";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useAppEvent } from "../../hooks/useAppEvent";
import { useAutosave } from "../../hooks/useAutosave";
import { useJob } from "../../hooks/useJob";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { TextArea } from "../../kit/Field";
import { Loaded } from "../../kit/Loaded";
import { Panel } from "../../kit/Page";
import { Progress } from "../../kit/Progress";
import { SaveMark } from "../../kit/SaveMark";
import { jobStates } from "../../labels/jobs";

const key = "ui.kit.nota";

function Note({ saved }: { saved: string }) {
    const autosave = useAutosave(`setting ${key}`, (value: string) => rpc("settings.set", { key, value }));
    return (
        <>
            <TextArea
                label="Nota"
                hint="Se guarda sola en este equipo."
                defaultValue={saved}
                onChange={(event) => autosave.change(event.target.value)}
            />
            <SaveMark state={autosave.state} error={autosave.error} onRetry={autosave.flush} />
        </>
    );
}

function FollowedJob({ id }: { id: string }) {
    const job = useJob(id);
    if (!job) return null;
    return (
        <div className="vm-stack">
            <p>
                {job.title}: {jobStates[job.state]} <span className="muted">{job.step}</span>
            </p>
            <Progress label={job.title} value={job.progress} />
        </div>
    );
}

function Actions() {
    const [change, setChange] = useState("ninguno todavía");
    useAppEvent("ENTITY_CHANGED", ({ entity, id }) => setChange(`${entity} ${id}`));
    const create = useAction(() => rpc("projects.create", { name: "Proyecto de prueba" }));
    const fail = useAction(() => rpc("projects.get", { id: "no-existe" }));
    return (
        <div className="vm-row">
            <Button busy={create.busy} onClick={create.run}>
                Crear un proyecto
            </Button>
            <Button busy={fail.busy} onClick={fail.run}>
                Abrir uno que no existe
            </Button>
            <span className="muted">Último cambio: {change}</span>
        </div>
    );
}

// Where one button goes, the focus goes on to another, and never to one that decides something.
function Decision() {
    const [state, setState] = useState("En revisión");
    return (
        <div className="vm-row">
            {state === "En revisión" && <Button onClick={() => setState("Devuelta")}>Devolver</Button>}
            <Button decides onClick={() => setState("Aprobada")}>
                Dar el visto bueno
            </Button>
            <Button onClick={() => setState("En revisión")}>Volver a empezar</Button>
            <span className="muted">{state}</span>
        </div>
    );
}

export function Hooks() {
    const note = useMethod("settings.get", { key }, { changes: [] });
    const newest = useMethod("jobs.list", { limit: 1 }, { changes: [], isFleeting: true });
    return (
        <>
            <Panel title="Guardado automático">
                <Loaded from={note} label="Cargando nota…">
                    {(saved) => <Note saved={typeof saved === "string" ? saved : ""} />}
                </Loaded>
            </Panel>
            <Panel title="Acciones y cambios">
                <Actions />
            </Panel>
            <Panel title="Decisiones">
                <Decision />
            </Panel>
            <Panel title="El último trabajo, seguido hasta su final">
                <Loaded from={newest} label="Buscando trabajos…">
                    {([job]) => (job ? <FollowedJob id={job.id} /> : "Todavía no hay ninguno.")}
                </Loaded>
            </Panel>
        </>
    );
}
