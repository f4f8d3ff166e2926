import { Link } from "react-router";
import type { DependencyNode } from "../../../api/contracts";
import { ShowFile } from "../../../features/files/ShowFile";
import { useMethod } from "../../../hooks/useMethod";
import { Icon } from "../../../kit/Icon";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { entities, statusOf } from "../../../labels/entities";

function ExportedFile({ id }: { id: string }) {
    const { data } = useMethod("store.export", { id }, { changes: ["export"] });
    return data?.output_file && <ShowFile path={data.output_file} />;
}

type GroupProps = { title: string; nodes: DependencyNode[] };

function Group({ title, nodes }: GroupProps) {
    if (nodes.length === 0) return null;
    return (
        <div>
            <h3>{title}</h3>
            <ul>
                {nodes.map(({ entity_type: type, id, title: name, relation, status }) => {
                    const entity = entities[type];
                    const shown = name || entity?.label || type;
                    return (
                        <li key={`${type} ${id} ${relation}`} className="archive-node">
                            <Icon name={entity?.icon ?? "link"} />
                            {entity?.address ? (
                                <Link to={entity.address(id)}>{shown}</Link>
                            ) : (
                                <span>{shown}</span>
                            )}
                            <small className="muted">
                                {relation}
                                {status && ` · ${statusOf(type, status)}`}
                            </small>
                            {type === "export" && <ExportedFile id={id} />}
                        </li>
                    );
                })}
            </ul>
        </div>
    );
}

// What the piece is made from, and what would miss it.
export function Dependencies({ id }: { id: string }) {
    const report = useMethod(
        "library.dependencies",
        { entity_type: "piece", id },
        { changes: ["piece", "script", "session", "claim", "source", "export"] },
    );
    return (
        <Section title="Dependencias">
            <Loaded from={report} label="Buscando dependencias…">
                {({ uses, used_by: users, broken }) => (
                    <>
                        {broken.map((sentence) => (
                            <Notice key={sentence} tone="warn" title="Referencia rota" body={sentence} />
                        ))}
                        {uses.length + users.length === 0 && (
                            <p className="muted">Sin dependencias registradas.</p>
                        )}
                        <div className="archive-fields">
                            <Group title="Depende de" nodes={uses} />
                            <Group title="Se reutiliza en" nodes={users} />
                        </div>
                    </>
                )}
            </Loaded>
        </Section>
    );
}
