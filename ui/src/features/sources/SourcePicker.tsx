import { useEffect, useRef, useState } from "react";
import type { SourceRecord } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
import { Loaded } from "../../kit/Loaded";
import { Notice } from "../../kit/Notice";
import { SearchField } from "../../kit/SearchField";
import { plainText } from "../../kit/text";
import { formatReference } from "./references";
import "./sources.css";

const MOST_SHOWN = 80;

function isMatching({ title, authors, doi, pmid }: SourceRecord, wanted: string) {
    const families = authors.map(({ family }) => family);
    return plainText([title, ...families, doi, pmid].join(" ")).includes(wanted);
}

type ListProps = { sources: SourceRecord[]; onPick: (source: SourceRecord) => void };

function List({ sources, onPick }: ListProps) {
    const [search, setSearch] = useState("");
    const area = useRef<HTMLDivElement>(null);
    const wanted = plainText(search.trim());
    const matching = sources.filter((source) => isMatching(source, wanted));
    const focusFilter = () => area.current?.querySelector("input")?.focus();

    // The dialog has opened before there was anything to filter.
    // biome-ignore lint/correctness/useExhaustiveDependencies: once
    useEffect(() => focusFilter(), []);

    function pick(source: SourceRecord) {
        // Its button goes with it, and the next one is looked for anew.
        focusFilter();
        setSearch("");
        onPick(source);
    }

    return (
        <div className="source-picker" ref={area}>
            <SearchField label="Filtrar por título, autor, DOI o PMID" value={search} onChange={setSearch} />
            {matching.length === 0 ? (
                <p className="muted">
                    {wanted
                        ? "Ninguna fuente coincide con el filtro."
                        : "Todas las fuentes de tu biblioteca están enlazadas ya."}
                </p>
            ) : (
                <ul aria-label="Fuentes de tu biblioteca">
                    {matching.slice(0, MOST_SHOWN).map((source) => (
                        <li key={source.id}>
                            <span>{formatReference(source)}</span>
                            <Button
                                size="sm"
                                aria-label={`Añadir ${source.title || "(sin título)"}`}
                                onClick={() => pick(source)}
                            >
                                Añadir
                            </Button>
                        </li>
                    ))}
                </ul>
            )}
            {matching.length > MOST_SHOWN && (
                <p className="muted">
                    Se muestran {MOST_SHOWN} de {matching.length}. Escribe en el filtro para encontrar las
                    demás.
                </p>
            )}
        </div>
    );
}

type Props = {
    // Those that are linked already, which are not offered again.
    linked?: string[];
    // The dialog stays open: whoever wants one source only closes it.
    onPick: (source: SourceRecord) => void;
    onClose: () => void;
};

// Chooses sources of the library, for as long as it is rendered.
export function SourcePicker({ linked = [], onPick, onClose }: Props) {
    const sources = useMethod("store.sources", { limit: 10_000 }, { changes: ["source"] });
    return (
        <Dialog
            open
            wide
            title="Añadir una fuente de tu biblioteca"
            onClose={onClose}
            footer={<Button onClick={onClose}>Hecho</Button>}
        >
            <Loaded from={sources} label="Cargando tu biblioteca…">
                {(all) =>
                    all.length === 0 ? (
                        <Notice
                            title="Tu biblioteca de fuentes está vacía"
                            body="Las referencias salen siempre de registros reales. Importa fuentes por DOI o PMID desde Revisión."
                        />
                    ) : (
                        <List sources={all.filter(({ id }) => !linked.includes(id))} onPick={onPick} />
                    )
                }
            </Loaded>
        </Dialog>
    );
}
