import type { ReactNode } from "react";
import type { LibraryTree, LineNode, ProjectNode } from "../../../api/contracts";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Icon } from "../../../kit/Icon";
import type { IconName } from "../../../kit/icons";
import { Loaded } from "../../../kit/Loaded";
import { oneStop } from "../../../kit/listStops";
import { Segmented } from "../../../kit/Segmented";
import { SidePanel } from "../../../kit/SplitPane";
import { Switch } from "../../../kit/Toggle";
import { allProjects, describeContents } from "../projects";
import { SeriesMenu } from "./SeriesMenu";

type Props = { chosen: string | null; onChoose: (id: string) => void; onCreate: () => void };

function Projects({ nodes, chosen, onChoose }: Omit<Props, "onCreate"> & { nodes: ProjectNode[] }) {
    return nodes.map(({ project, ...contents }) => (
        <li key={project.id} data-row>
            <button
                type="button"
                className="archive-project"
                aria-current={project.id === chosen || undefined}
                data-archived={project.archived || undefined}
                onClick={() => onChoose(project.id)}
            >
                <Icon name="folder" />
                <span>{project.name}</span>
                {project.archived && <small>archivado</small>}
                <small title={describeContents(contents)}>
                    {contents.pieces}
                    <span className="sr-only"> {contents.pieces === 1 ? "pieza" : "piezas"}</span>
                </small>
            </button>
        </li>
    ));
}

type GroupProps = { icon: IconName; title: string; aside?: ReactNode; note?: string; children?: ReactNode };

function Group({ icon, title, aside, note, children }: GroupProps) {
    return (
        <li>
            <p className="archive-group" data-row>
                <Icon name={icon} />
                <span>{title}</span>
                {aside}
            </p>
            {note ? <p className="archive-note muted">{note}</p> : <ul>{children}</ul>}
        </li>
    );
}

function Line({ node: { line, series, projects }, ...choice }: Omit<Props, "onCreate"> & { node: LineNode }) {
    const isEmpty = series.length === 0 && projects.length === 0;
    return (
        <Group icon="tag" title={line.name} note={isEmpty ? "Línea sin proyectos" : undefined}>
            {series.map(({ series: one, projects: own }) => (
                <Group
                    key={one.id}
                    icon="layers"
                    title={one.name}
                    aside={<SeriesMenu series={one} />}
                    note={own.length === 0 ? "Serie sin proyectos" : undefined}
                >
                    <Projects nodes={own} {...choice} />
                </Group>
            ))}
            <Projects nodes={projects} {...choice} />
        </Group>
    );
}

function NoProjects() {
    const { data: tree, error } = useMethod(
        "library.tree",
        { include_archived: true },
        { changes: ["project"] },
    );
    if (!tree && !error) return null;
    return (
        <p className="archive-note muted">
            {tree && allProjects(tree).length > 0
                ? "Todos tus proyectos están archivados. Activa «Mostrar archivados» para verlos."
                : "Aún no hay proyectos. Crea uno o graba tu primera sesión: se guardará en «Sesiones rápidas»."}
        </p>
    );
}

const byName = new Intl.Collator("es").compare;

function Shown({
    tree,
    grouping,
    ...choice
}: Omit<Props, "onCreate"> & { tree: LibraryTree; grouping: string }) {
    const all = allProjects(tree);
    const none = all.length === 0 && <NoProjects />;
    if (grouping === "carpeta")
        return (
            none || (
                <ul ref={oneStop} className="archive-tree" aria-label="Proyectos por carpeta">
                    <Projects
                        nodes={all.sort((one, other) => byName(one.project.name, other.project.name))}
                        {...choice}
                    />
                </ul>
            )
        );
    return (
        <>
            {none}
            <ul ref={oneStop} className="archive-tree" aria-label="Proyectos por línea editorial">
                {tree.lines.map((node) => (
                    <Line key={node.line.id} node={node} {...choice} />
                ))}
                {tree.unassigned.length > 0 && (
                    <Group icon="folder" title="Sin línea editorial">
                        <Projects nodes={tree.unassigned} {...choice} />
                    </Group>
                )}
            </ul>
        </>
    );
}

export function Tree({ onCreate, ...choice }: Props) {
    const [grouping, setGrouping] = useKept("agrupación", "linea");
    const [showsArchived, setShowsArchived] = useKept("archivados", false);
    const tree = useMethod(
        "library.tree",
        { include_archived: showsArchived },
        { changes: ["project", "piece", "script", "session", "deck", "line", "series"] },
    );
    return (
        <SidePanel
            title="Proyectos"
            flush
            actions={
                <Button size="sm" icon="plus" onClick={onCreate}>
                    Proyecto
                </Button>
            }
        >
            <div className="archive-filters">
                <Segmented
                    label="Agrupar proyectos"
                    options={[
                        { value: "linea", label: "Por línea" },
                        { value: "carpeta", label: "Por carpeta" },
                    ]}
                    value={grouping}
                    onChange={setGrouping}
                />
                <Switch
                    label="Mostrar archivados"
                    checked={showsArchived}
                    onCheckedChange={setShowsArchived}
                />
            </div>
            <Loaded from={tree} label="Cargando biblioteca…">
                {(data) => <Shown tree={data} grouping={grouping} {...choice} />}
            </Loaded>
        </SidePanel>
    );
}
