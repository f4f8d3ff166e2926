import { useDeferredValue, useEffect, useMemo, useState } from "react";
import type { SourceSummary } from "../../../api/contracts";
import { AddSource } from "../../../features/sources/adding/AddSource";
import { filterSources, prepareFilter, useLibrary } from "../../../features/sources/library";
import { SourceCard } from "../../../features/sources/SourceCard";
import { useAddress } from "../../../hooks/useAddress";
import { useIsRunning } from "../../../hooks/useJob";
import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { Loaded } from "../../../kit/Loaded";
import { Empty } from "../../../kit/Page";
import { SearchField } from "../../../kit/SearchField";
import { SplitPane } from "../../../kit/SplitPane";
import { VirtualList } from "../../../kit/VirtualList";
import { useReferences } from "./References";
import { Sheet } from "./Sheet";
import { useRevalidation } from "./useRevalidation";
import "./fuentes.css";

type ListProps = {
    sources: SourceSummary[];
    // Those that the filter lets through.
    matching: SourceSummary[];
    open: string | null;
    onOpen: (id: string) => void;
};

const useFilter = () => useKept("filtro de fuentes", "");

function List({ sources, matching, open, onOpen }: ListProps) {
    const [search, setSearch] = useFilter();
    useEffect(() => prepareFilter(sources), [sources]);

    return (
        <div className="fuentes-list">
            <h2>Fuentes ({matching.length})</h2>
            <SearchField
                label="Filtrar fuentes"
                placeholder="Filtrar por título, autor, revista, DOI o PMID"
                value={search}
                onChange={setSearch}
            />
            {matching.length === 0 ? (
                <p className="muted">Ninguna fuente coincide con «{search.trim()}».</p>
            ) : (
                <VirtualList
                    label="Fuentes de tu biblioteca"
                    items={matching}
                    height={96}
                    keyOf={({ id }) => id}
                    steady={open}
                    onGo={({ id }) => onOpen(id)}
                >
                    {(source) => (
                        <div className="fuentes-row" data-open={source.id === open || undefined}>
                            <SourceCard
                                compact
                                source={source}
                                isOpen={source.id === open}
                                onOpen={() => onOpen(source.id)}
                            />
                        </div>
                    )}
                </VirtualList>
            )}
        </div>
    );
}

const GONE = "Esta fuente ya no está en tu biblioteca";

type LibraryProps = Pick<ListProps, "sources" | "matching"> & { onAdd: () => void };

function Library({ sources, matching, onAdd }: LibraryProps) {
    const address = useAddress("revision");
    const open = address.get("fuente");
    const isThere = sources.some(({ id }) => id === open);
    if (sources.length === 0)
        return (
            <Empty
                icon="book"
                title={open ? GONE : "Tu biblioteca de fuentes está vacía"}
                body={
                    open
                        ? "Se ha eliminado, y no queda ninguna otra. Puedes volver a importarla por su DOI o PMID."
                        : "Importa artículos por DOI o PMID, o búscalos en PubMed, Crossref y OpenAlex. Solo se guardan registros que existan en un proveedor oficial; las referencias manuales quedan marcadas como no verificadas."
                }
                action={
                    <Button variant="primary" icon="plus" onClick={onAdd}>
                        Añadir la primera fuente
                    </Button>
                }
            />
        );
    return (
        <SplitPane
            name="revision-fuentes"
            label="la lista de fuentes"
            side="left"
            size={400}
            min={280}
            max={720}
            pane={
                <List
                    {...{ sources, matching }}
                    open={open}
                    onOpen={(id) => address.put({ vista: "fuentes", fuente: id }, { replace: true })}
                />
            }
        >
            {open && isThere ? (
                <Sheet key={open} id={open} />
            ) : open ? (
                <Empty
                    icon="book"
                    title={GONE}
                    body="Se ha eliminado. Puedes volver a importarla por su DOI o PMID, o elegir otra en la lista."
                />
            ) : (
                <Empty
                    icon="book"
                    title="Elige una fuente"
                    body="Verás su estado de validación, el resumen disponible, los avisos editoriales y la fecha de la última comprobación."
                />
            )}
        </SplitPane>
    );
}

export function Sources() {
    const library = useLibrary();
    const address = useAddress("revision");
    const [isAdding, setIsAdding] = useState(false);
    const revalidation = useRevalidation();
    const isRevalidating = useIsRunning("evidence.revalidate_all");
    // The letter stands there first, then the list follows.
    const search = useDeferredValue(useFilter()[0]);
    const matching = useMemo(() => filterSources(library.data ?? [], search), [library.data, search]);
    const references = useReferences(matching);
    return (
        <div className="fuentes">
            <div className="vm-toolbar">
                <Button variant="primary" icon="plus" onClick={() => setIsAdding(true)}>
                    Añadir fuente
                </Button>
                <Button
                    icon="refresh"
                    busy={revalidation.busy || isRevalidating}
                    disabled={!library.data?.length}
                    onClick={revalidation.run}
                >
                    Revalidar todas
                </Button>
                {references.controls}
            </div>
            {references.result}
            <div className="fuentes-body">
                <Loaded from={library} label="Cargando tu biblioteca…">
                    {(sources) => <Library {...{ sources, matching }} onAdd={() => setIsAdding(true)} />}
                </Loaded>
            </div>
            {isAdding && (
                <AddSource
                    tab="identificador"
                    onPick={({ id }) => address.put({ vista: "fuentes", fuente: id })}
                    onClose={() => setIsAdding(false)}
                />
            )}
        </div>
    );
}
