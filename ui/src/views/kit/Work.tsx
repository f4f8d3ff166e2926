import { useState } from "react";
import { rpc } from "../../api/rpc";
import { useCommands } from "../../hooks/commands";
import { useDocument } from "../../hooks/useDocument";
import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Button, ToolButton } from "../../kit/Button";
import { Input, TextArea } from "../../kit/Field";
import { Loaded } from "../../kit/Loaded";
import { ContextMenu, Menu } from "../../kit/Menu";
import { Panel } from "../../kit/Page";
import { Popover } from "../../kit/Popover";
import { SaveMark } from "../../kit/SaveMark";
import { SidePanel, SplitPane } from "../../kit/SplitPane";
import { type Step, Steps } from "../../kit/Steps";
import { Checkbox } from "../../kit/Toggle";
import { Workspace } from "../../kit/Workspace";
import { commands } from "./commands";

const steps: Step[] = [
    { id: "1", label: "Comprobar los originales", state: "warning", note: "Falta un archivo de la cámara." },
    { id: "2", label: "Preparar las copias ligeras", state: "running", progress: 0.4, note: "Vista previa" },
    { id: "3", label: "Transcribir", state: "failed", note: "Falta el modelo de voz." },
    { id: "4", label: "Buscar cortes", state: "skipped" },
    { id: "5", label: "Proponer clips", state: "waiting" },
];

// A stored project, edited in the way in which every view edits its record.
function Editor({ id }: { id: string }) {
    const project = useDocument("project", id, {
        load: () => rpc("projects.get", { id }),
        save: ({ name, description }) => rpc("projects.update", { id, patch: { name, description } }),
    });
    const [guides, setGuides] = useKept("guías", false);
    const [isOpen, setIsOpen] = useKept("panel", true);
    const bound = useCommands(commands, {
        undo: project.undo,
        redo: project.redo,
        guides: () => setGuides(!guides),
        save: () => project.flush(),
    });
    return (
        <Loaded from={project} label="Abriendo proyecto…">
            {({ name, description }) => (
                <Workspace
                    title={name || "Sin nombre"}
                    state={
                        <>
                            <Badge tone="info">Prueba</Badge>
                            <SaveMark
                                {...project.save}
                                onRetry={() => void project.flush().catch(() => {})}
                            />
                        </>
                    }
                    actions={
                        <>
                            <ToolButton action={bound.undo} />
                            <ToolButton action={bound.redo} />
                            <ToolButton action={{ ...bound.guides, checked: guides }} />
                            <Button onClick={() => setIsOpen(!isOpen)}>Detalles</Button>
                            <Menu
                                label="Más acciones"
                                align="end"
                                items={[
                                    bound.undo,
                                    bound.redo,
                                    { ...bound.guides, checked: guides },
                                    "separator",
                                    bound.save,
                                    bound.remove,
                                ]}
                            />
                        </>
                    }
                >
                    <SplitPane
                        name="kit"
                        label="los detalles"
                        side="right"
                        size={280}
                        isOpen={isOpen}
                        pane={
                            <SidePanel title="Detalles" onClose={() => setIsOpen(false)}>
                                <TextArea
                                    label="Descripción"
                                    value={description}
                                    onChange={({ target }) =>
                                        project.change("Escribir la descripción", (stored) => ({
                                            ...stored,
                                            description: target.value,
                                        }))
                                    }
                                />
                            </SidePanel>
                        }
                    >
                        <div className="kit-desk">
                            <Input
                                label="Nombre"
                                value={name}
                                onChange={({ target }) =>
                                    project.change("Escribir el nombre", (stored) => ({
                                        ...stored,
                                        name: target.value,
                                    }))
                                }
                            />
                            <p className="muted">{project.undoLabel && `Deshacer: ${project.undoLabel}`}</p>
                        </div>
                    </SplitPane>
                </Workspace>
            )}
        </Loaded>
    );
}

export function Work() {
    const project = useMethod("projects.default", {}, { changes: [] });
    const [withNotes, setWithNotes] = useState(true);
    return (
        <>
            <Panel flush>
                <div style={{ height: "20rem" }}>
                    <Loaded from={project} label="Buscando el proyecto…">
                        {({ id }) => <Editor id={id} />}
                    </Loaded>
                </div>
            </Panel>
            <Panel title="Lo que se abre encima">
                <div className="vm-row">
                    <Popover label="Qué mostrar" button={<Button icon="filter">Filtrar</Button>}>
                        <Checkbox label="Con notas" checked={withNotes} onCheckedChange={setWithNotes} />
                    </Popover>
                    <ContextMenu
                        label="Acciones del recuadro"
                        className="kit-box"
                        items={() => [{ label: "Copiar", icon: "copy", run: () => {} }]}
                    >
                        Pulsa aquí con el botón derecho
                    </ContextMenu>
                </div>
            </Panel>
            <Panel title="Pasos">
                <Steps label="Preparación" steps={steps} />
            </Panel>
        </>
    );
}
