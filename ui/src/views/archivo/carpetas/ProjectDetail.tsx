import { useState } from "react";
import type { Project, ProjectPatch } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Loaded } from "../../../kit/Loaded";
import { workflowStatuses } from "../../../labels/pieces";
import { withoutPartName } from "../../../labels/storedTexts";
import { StatusField } from "../StatusField";
import { TagsField } from "../TagsField";
import { Decks } from "./Decks";
import { MissingFolder, MissingRecordings } from "./MissingFolder";
import { Pieces } from "./Pieces";
import { Recordings } from "./Recordings";
import { Scripts } from "./Scripts";
import { Space } from "./Space";
import { TrashProject } from "./TrashProject";

function useProjectChange(id: string, reload?: () => Promise<unknown>) {
    const change = async (patch: Partial<ProjectPatch>, told: string) => {
        await rpc("projects.update", { id, patch: patch as ProjectPatch });
        await reload?.();
        notify.ok(told);
    };
    return { change, action: useAction(change) };
}

function Header({ project, onGone }: { project: Project; onGone: () => void }) {
    const { id, name, archived } = project;
    const { action } = useProjectChange(id);
    const [isTrashing, setIsTrashing] = useState(false);
    return (
        <header className="archive-header">
            <div>
                <h2>{name}</h2>
                {project.description && <p className="muted">{withoutPartName(project.description)}</p>}
                <p className="muted mono">{project.root_dir}</p>
            </div>
            <div className="vm-row">
                <Button
                    decides
                    icon={archived ? "history" : "archive"}
                    busy={action.busy}
                    onClick={() =>
                        action.run(
                            { archived: !archived },
                            archived ? "Proyecto restaurado" : "Proyecto archivado",
                        )
                    }
                >
                    {archived ? "Restaurar" : "Archivar"}
                </Button>
                <Button icon="trash" onClick={() => setIsTrashing(true)}>
                    Mover a la papelera…
                </Button>
            </div>
            {isTrashing && (
                <TrashProject project={project} onClose={() => setIsTrashing(false)} onTrashed={onGone} />
            )}
        </header>
    );
}

function Facts({ project, reload }: { project: Project; reload: () => Promise<unknown> }) {
    const { change, action } = useProjectChange(project.id, reload);
    return (
        <div className="vm-fields archive-facts">
            <StatusField
                label="Estado del proyecto"
                value={project.status}
                disabled={action.busy}
                onChange={(status) => action.run({ status }, `Estado: ${workflowStatuses[status]}`)}
            />
            <TagsField
                record={`project ${project.id}`}
                tags={project.tags}
                onSave={(tags) => change({ tags }, "Etiquetas guardadas")}
            />
        </div>
    );
}

export function ProjectDetail({ id, onGone }: { id: string; onGone: () => void }) {
    const detail = useMethod(
        "library.project_detail",
        { id },
        { changes: ["project", "piece", "script", "session", "brand_profile"] },
    );
    return (
        <div className="archive-detail">
            <Loaded from={detail} label="Cargando proyecto…">
                {(data) => (
                    <>
                        <Header project={data.project} onGone={onGone} />
                        {!data.root_present ? (
                            <MissingFolder id={id} />
                        ) : (
                            data.missing_recordings > 0 && (
                                <MissingRecordings id={id} missing={data.missing_recordings} />
                            )
                        )}
                        <Facts project={data.project} reload={detail.refetch} />
                        <Pieces project={id} pieces={data.pieces} />
                        <Scripts scripts={data.scripts} />
                        <Decks project={id} />
                        <Recordings sessions={data.sessions} missing={data.missing} />
                        {data.root_present && <Space folders={data.folders} assets={data.assets} />}
                    </>
                )}
            </Loaded>
        </div>
    );
}
