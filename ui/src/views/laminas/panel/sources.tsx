import { useState } from "react";
import { NO_CONFLICTS } from "../../../features/slides/elements";
import { AddSource } from "../../../features/sources/adding/AddSource";
import { formatReference } from "../../../features/sources/references";
import { SourceCard } from "../../../features/sources/SourceCard";
import { Button, IconButton } from "../../../kit/Button";
import { Notice } from "../../../kit/Notice";
import { SortableList } from "../../../kit/Sortable";
import { Checkbox, Switch } from "../../../kit/Toggle";
import { moved, useEditor } from "../editing/editor";
import { type FormOf, TextControl } from "./fields";

const MOST = 200;

// The source of one statement.
export function SourceLink({ id, onChange }: { id: string | null; onChange: (id: string | null) => void }) {
    const { res } = useEditor().resources;
    const [isPicking, setIsPicking] = useState(false);
    const source = id ? res.sources.get(id) : undefined;
    return (
        <fieldset className="vm-stack">
            <legend>Fuente</legend>
            {source && <SourceCard compact source={source} />}
            {id && !source && <Notice tone="warn" title="La fuente enlazada ya no está en tu biblioteca" />}
            <div className="vm-row">
                <Button size="sm" icon="link" onClick={() => setIsPicking(true)}>
                    {id ? "Cambiar fuente" : "Enlazar una fuente"}
                </Button>
                {id && (
                    <Button decides size="sm" onClick={() => onChange(null)}>
                        Quitar
                    </Button>
                )}
            </div>
            {isPicking && (
                <AddSource
                    tab="biblioteca"
                    linked={id ? [id] : []}
                    onPick={(picked) => onChange(picked.id)}
                    onClose={() => setIsPicking(false)}
                />
            )}
        </fieldset>
    );
}

export function BibliographyForm({ content: { title, source_ids: ids }, change }: FormOf<"BIBLIOGRAPHY">) {
    const { res } = useEditor().resources;
    const [isPicking, setIsPicking] = useState(false);
    const items = ids.map((id, index) => ({ id, label: `referencia ${index + 1}`, index }));
    return (
        <>
            <TextControl
                label="Título"
                value={title}
                onChange={(next) => change("Escribir título", { title: next }, "título")}
            />
            <fieldset className="vm-stack">
                <legend>Referencias ({ids.length})</legend>
                <SortableList
                    label="Referencias"
                    items={items}
                    onMove={(id, index) =>
                        change("Mover referencia", {
                            source_ids: moved(items, id, index).map((item) => item.id),
                        })
                    }
                >
                    {({ id, index }) => {
                        const source = res.sources.get(id);
                        return (
                            <div className="panel-item">
                                <p>
                                    {index + 1}.{" "}
                                    {source
                                        ? formatReference(source)
                                        : "Fuente no disponible en la biblioteca (no se exportará)"}
                                </p>
                                <IconButton
                                    decides
                                    size="sm"
                                    icon="x"
                                    label={`Quitar referencia ${index + 1}`}
                                    onClick={() =>
                                        change("Quitar referencia", {
                                            source_ids: ids.filter((other) => other !== id),
                                        })
                                    }
                                />
                            </div>
                        );
                    }}
                </SortableList>
                <Button
                    size="sm"
                    icon="plus"
                    disabled={ids.length >= MOST}
                    onClick={() => setIsPicking(true)}
                >
                    Añadir fuente de la biblioteca
                </Button>
                {ids.length >= MOST && <p className="muted">Una bibliografía admite {MOST} referencias.</p>}
            </fieldset>
            {isPicking && (
                <AddSource
                    tab="biblioteca"
                    several
                    linked={ids}
                    onPick={({ id }) =>
                        ids.length < MOST && change("Añadir referencia", { source_ids: [...ids, id] })
                    }
                    onClose={() => setIsPicking(false)}
                />
            )}
        </>
    );
}

export function ConflictsForm({ content, change }: FormOf<"COI">) {
    const { title, include_all: isWhole, conflict_ids: chosen } = content;
    const { conflicts } = useEditor().resources.res;
    const lineOf = ({ statement, relationship, entity }: (typeof conflicts)[number]) =>
        statement.trim() || `${relationship} · ${entity}`;
    return (
        <>
            <TextControl
                label="Título"
                value={title}
                onChange={(next) => change("Escribir título", { title: next }, "título")}
            />
            <Switch
                label="Incluir todas las declaraciones del perfil"
                checked={isWhole}
                onCheckedChange={(next) => change("Elegir declaraciones", { include_all: next })}
            />
            {conflicts.length === 0 && (
                <Notice
                    tone="warn"
                    title="Tu perfil no tiene declaraciones"
                    body={`La lámina dirá «${NO_CONFLICTS}» Si no es correcto, añádelas en Perfil y marca.`}
                />
            )}
            {isWhole ? (
                <ul className="panel-lines">
                    {conflicts.map((conflict) => (
                        <li key={conflict.id}>{lineOf(conflict)}</li>
                    ))}
                </ul>
            ) : (
                conflicts.map((conflict) => (
                    <Checkbox
                        key={conflict.id}
                        label={lineOf(conflict)}
                        checked={chosen.includes(conflict.id)}
                        onCheckedChange={(isChosen) =>
                            change("Elegir declaraciones", {
                                conflict_ids: isChosen
                                    ? [...chosen, conflict.id]
                                    : chosen.filter((id) => id !== conflict.id),
                            })
                        }
                    />
                ))
            )}
        </>
    );
}
