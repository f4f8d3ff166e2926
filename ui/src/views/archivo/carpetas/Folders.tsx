import { useState } from "react";
import { useAddress } from "../../../hooks/useAddress";
import { Empty } from "../../../kit/Page";
import { SplitPane } from "../../../kit/SplitPane";
import { NewProject } from "./NewProject";
import { ProjectDetail } from "./ProjectDetail";
import { Tree } from "./Tree";

export function Folders() {
    const address = useAddress("archivo");
    const id = address.get("proyecto");
    const [isCreating, setIsCreating] = useState(false);
    const choose = (project: string | null) => address.put({ proyecto: project }, { replace: true });
    return (
        <SplitPane
            name="archivo-arbol"
            label="los proyectos"
            side="left"
            size={304}
            min={224}
            max={480}
            pane={<Tree chosen={id} onChoose={choose} onCreate={() => setIsCreating(true)} />}
        >
            {id ? (
                <ProjectDetail key={id} id={id} onGone={() => choose(null)} />
            ) : (
                <Empty
                    icon="folder"
                    title="Elige un proyecto"
                    body="Cada proyecto guarda sus guiones, sus grabaciones originales, sus piezas y sus exportaciones en una carpeta propia. Un mismo guion o una misma sesión puede servir a varias piezas sin duplicar el original."
                />
            )}
            {isCreating && (
                <NewProject
                    onClose={() => setIsCreating(false)}
                    onCreated={(project) => {
                        setIsCreating(false);
                        choose(project);
                    }}
                />
            )}
        </SplitPane>
    );
}
