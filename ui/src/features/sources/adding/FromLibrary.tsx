import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { Loaded } from "../../../kit/Loaded";
import { SearchField } from "../../../kit/SearchField";
import { filterSources, useLibrary } from "../library";
import { SourceCard } from "../SourceCard";
import type { AddingProps } from "./AddSource";

const MOST_SHOWN = 60;

export function FromLibrary({ linked, onPick }: AddingProps) {
    const library = useLibrary();
    const [search, setSearch] = useKept("fuente de la biblioteca", "");
    const linkedIds = new Set(linked);
    return (
        <>
            <SearchField label="Filtrar por título, autor, DOI o PMID" value={search} onChange={setSearch} />
            <Loaded from={library} label="Cargando tu biblioteca…">
                {(all) => {
                    if (all.length === 0)
                        return (
                            <p className="muted">
                                Tu biblioteca está vacía. Importa la primera fuente por DOI o PMID.
                            </p>
                        );
                    const matching = filterSources(all, search).filter(({ id }) => !linkedIds.has(id));
                    return (
                        <>
                            {matching.length === 0 && (
                                <p className="muted">
                                    {search.trim()
                                        ? `Ninguna fuente coincide con «${search.trim()}».`
                                        : "Todas las fuentes de tu biblioteca están enlazadas ya."}
                                </p>
                            )}
                            <ul aria-label="Fuentes de tu biblioteca">
                                {matching.slice(0, MOST_SHOWN).map((source) => (
                                    <li key={source.id}>
                                        <SourceCard compact source={source} />
                                        <Button
                                            size="sm"
                                            aria-label={`Elegir ${source.title || "(sin título)"}`}
                                            onClick={() => {
                                                setSearch("");
                                                onPick(source);
                                            }}
                                        >
                                            Elegir
                                        </Button>
                                    </li>
                                ))}
                            </ul>
                            {matching.length > MOST_SHOWN && (
                                <p className="muted">
                                    Se muestran {MOST_SHOWN} de {matching.length}. Escribe en el filtro para
                                    encontrar las demás.
                                </p>
                            )}
                        </>
                    );
                }}
            </Loaded>
        </>
    );
}
