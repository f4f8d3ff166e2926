import { useState } from "react";
import { Link } from "react-router";
import type { ScriptSummary } from "../../api/contracts";
import { IconButton } from "../../kit/Button";
import { count, formatLength } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Loaded } from "../../kit/Loaded";
import { SearchField } from "../../kit/SearchField";
import { Segmented } from "../../kit/Segmented";
import { SortableList } from "../../kit/Sortable";
import { SidePanel } from "../../kit/SplitPane";
import { plainText } from "../../kit/text";
import { VirtualList } from "../../kit/VirtualList";
import { viewAddress } from "../../labels/addresses";
import { scriptStatuses } from "../../labels/scripts";
import type { Scripts } from "./useScripts";

const filters = [
    { value: "", label: "Todos" },
    { value: "APPROVED", label: "Aprobados" },
    { value: "DRAFT", label: "Borradores" },
];

export const titleOf = (script: { title: string } | undefined) => script?.title.trim() || "Guion sin título";

export const lengthOf = ({ word_count: words, estimated_seconds: seconds }: ScriptSummary) =>
    `${count(words, "palabra", "palabras")} · ≈ ${formatLength(seconds, { aligned: true })}`;

function Entry({ script, scripts }: { script: ScriptSummary; scripts: Scripts }) {
    const isQueued = scripts.queue.ids.includes(script.id);
    return (
        <button
            type="button"
            className="plato-script"
            aria-pressed={isQueued}
            title={isQueued ? "Quitar de la cola" : "Añadir a la cola de la sesión"}
            onClick={() => scripts.toggle(script.id)}
        >
            <Icon name={isQueued ? "check" : "plus"} />
            <span>
                {titleOf(script)}
                <small>
                    {scriptStatuses[script.status]} · {lengthOf(script)}
                </small>
            </span>
        </button>
    );
}

function List({ all, scripts }: { all: ScriptSummary[]; scripts: Scripts }) {
    const [search, setSearch] = useState("");
    const [status, setStatus] = useState("");
    const wanted = plainText(search.trim());
    const shown = all.filter(
        (script) => (!status || script.status === status) && plainText(titleOf(script)).includes(wanted),
    );
    if (all.length === 0)
        return (
            <p className="plato-note muted">
                Aún no hay guiones guardados. Puedes grabar improvisando con tus notas, o escribir un guion en{" "}
                <Link to={viewAddress("escritorio")}>Escritorio</Link> y volver.
            </p>
        );
    return (
        <>
            <div className="plato-filters">
                <SearchField label="Buscar guion…" value={search} onChange={setSearch} />
                <Segmented label="Estado del guion" options={filters} value={status} onChange={setStatus} />
            </div>
            {shown.length === 0 ? (
                <p className="plato-note muted">
                    Ningún guion{status && " con este estado"} coincide con la búsqueda.
                </p>
            ) : (
                <VirtualList label="Guiones" items={shown} height={52} keyOf={({ id }) => id}>
                    {(script) => <Entry script={script} scripts={scripts} />}
                </VirtualList>
            )}
        </>
    );
}

function QueueList({ scripts }: { scripts: Scripts }) {
    const { queue } = scripts;
    const items = queue.ids.map((id, index) => ({ id, index, label: titleOf(scripts.find(id)) }));
    return (
        <section className="plato-queue" aria-label="Cola de la sesión">
            <h3>Cola de la sesión ({items.length})</h3>
            <SortableList label="Cola de la sesión" items={items} onMove={scripts.move}>
                {({ id, index, label }) => (
                    <>
                        <button
                            type="button"
                            className="plato-queue__script"
                            aria-pressed={id === queue.active}
                            title={label}
                            onClick={() => scripts.activate(id)}
                        >
                            <span className="mono">{index + 1}</span> {label}
                        </button>
                        <IconButton
                            decides
                            size="sm"
                            icon="x"
                            label={`Quitar de la cola: ${label}`}
                            onClick={() => scripts.toggle(id)}
                        />
                    </>
                )}
            </SortableList>
        </section>
    );
}

export function Shelf({ scripts }: { scripts: Scripts }) {
    return (
        <SidePanel title="Estante de guiones" flush>
            <div className="plato-shelf">
                <Loaded from={scripts.summaries} label="Cargando guiones…">
                    {(all) => (
                        <List all={all.filter(({ status }) => status !== "ARCHIVED")} scripts={scripts} />
                    )}
                </Loaded>
                {scripts.queue.ids.length > 0 && <QueueList scripts={scripts} />}
            </div>
        </SidePanel>
    );
}
