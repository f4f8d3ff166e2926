import type { ReactNode } from "react";
import type { SourceSummary } from "../../api/contracts";
import { CutNote } from "../../kit/CutNote";
import { Loaded } from "../../kit/Loaded";
import { oneStop } from "../../kit/listStops";
import { SearchField } from "../../kit/SearchField";
import { filterSources, useLibrary } from "./library";
import { SourceCard } from "./SourceCard";

const MOST_SHOWN = 60;

type Props = {
    // Those that are linked already, which are shown as that and not offered again.
    linked: string[];
    search: string;
    onSearch: (search: string) => void;
    // What a source is shown with, to be chosen.
    children: (source: SourceSummary) => ReactNode;
};

export function Linked({ source }: { source: SourceSummary }) {
    return (
        <>
            <SourceCard compact source={source} />
            <span className="muted">Ya está enlazada</span>
        </>
    );
}

// Offers the sources of the library.
export function LibraryList({ linked, search, onSearch, children }: Props) {
    const library = useLibrary();
    const linkedIds = new Set(linked);
    return (
        <>
            <SearchField label="Filtrar por título, autor, DOI o PMID" value={search} onChange={onSearch} />
            <Loaded from={library} label="Cargando tu biblioteca…">
                {(all) => {
                    if (all.length === 0)
                        return (
                            <p className="muted">
                                Tu biblioteca está vacía. Importa la primera fuente por DOI o PMID.
                            </p>
                        );
                    const matching = filterSources(all, search);
                    return (
                        <>
                            {matching.length === 0 && (
                                <p className="muted">Ninguna fuente coincide con «{search.trim()}».</p>
                            )}
                            <ul ref={oneStop} aria-label="Fuentes de tu biblioteca">
                                {matching.slice(0, MOST_SHOWN).map((source) => (
                                    <li key={source.id}>
                                        {linkedIds.has(source.id) ? (
                                            <Linked source={source} />
                                        ) : (
                                            children(source)
                                        )}
                                    </li>
                                ))}
                            </ul>
                            <CutNote shown={MOST_SHOWN} all={matching.length} />
                        </>
                    );
                }}
            </Loaded>
        </>
    );
}
