import { useState } from "react";
import type { Claim } from "../../api/contracts";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
import { count } from "../../kit/format";
import { Loaded } from "../../kit/Loaded";
import { SearchField } from "../../kit/SearchField";
import { Checkbox } from "../../kit/Toggle";
import { filterSources, useLibrary } from "../sources/library";
import { shortReference } from "../sources/references";

const MOST_SOURCES = 12;
const MOST_SHOWN = 60;

type Props = { claims: Claim[]; onAsk: (sources: string[]) => void; onClose: () => void };

// Which sources of the library an AI may propose. Those that are linked take part in any case.
export function ChooseSources({ claims, onAsk, onClose }: Props) {
    const library = useLibrary();
    const [search, setSearch] = useState("");
    const [chosen, setChosen] = useKept<string[]>("fuentes para la IA", []);
    const linked = new Set(claims.flatMap(({ links }) => links.map((link) => link.source_id)));
    const room = Math.max(0, MOST_SOURCES - linked.size);
    const others = (library.data ?? []).filter(({ id }) => !linked.has(id));
    const wanted = chosen.filter((id) => others.some((source) => source.id === id)).slice(0, room);
    const taken = Math.min(linked.size, MOST_SOURCES) + wanted.length;
    function ask() {
        onClose();
        onAsk(wanted);
    }
    return (
        <Dialog
            open
            wide
            title="Proponer fuentes"
            onClose={onClose}
            footer={
                <>
                    <Button onClick={onClose}>Cancelar</Button>
                    <Button variant="primary" disabled={taken === 0} onClick={ask}>
                        Proponer
                    </Button>
                </>
            }
        >
            <div className="vm-stack">
                <p>
                    La IA lee las frases y el título y el resumen de las fuentes que elijas, y propone cuáles
                    respaldan cada frase. Antes de enviar nada verás el texto completo.
                </p>
                <p role="status">
                    {taken} de {MOST_SOURCES} fuentes
                    {linked.size > 0 && `, con ${count(linked.size, "ya enlazada", "ya enlazadas")}`}
                </p>
                <Loaded from={library} label="Cargando tu biblioteca…">
                    {(all) => {
                        if (all.length === 0)
                            return (
                                <p className="muted">
                                    Tu biblioteca está vacía. Añade antes las fuentes en Revisión › Fuentes.
                                </p>
                            );
                        const matching = filterSources(others, search);
                        return (
                            <>
                                <SearchField
                                    label="Filtrar por título, autor, DOI o PMID"
                                    value={search}
                                    onChange={setSearch}
                                />
                                {matching.length === 0 && (
                                    <p className="muted">
                                        {search.trim()
                                            ? `Ninguna fuente coincide con «${search.trim()}».`
                                            : "Todas las fuentes de tu biblioteca están enlazadas ya."}
                                    </p>
                                )}
                                <ul className="claim-choice" aria-label="Fuentes de tu biblioteca">
                                    {matching.slice(0, MOST_SHOWN).map((source) => (
                                        <li key={source.id}>
                                            <Checkbox
                                                label={source.title || "(sin título)"}
                                                description={shortReference(source)}
                                                checked={wanted.includes(source.id)}
                                                disabled={
                                                    wanted.length >= room && !wanted.includes(source.id)
                                                }
                                                onCheckedChange={(on) =>
                                                    setChosen(
                                                        on
                                                            ? [...wanted, source.id]
                                                            : wanted.filter((id) => id !== source.id),
                                                    )
                                                }
                                            />
                                        </li>
                                    ))}
                                </ul>
                                {matching.length > MOST_SHOWN && (
                                    <p className="muted">
                                        Se muestran {MOST_SHOWN} de {matching.length}. Escribe en el filtro
                                        para encontrar las demás.
                                    </p>
                                )}
                            </>
                        );
                    }}
                </Loaded>
            </div>
        </Dialog>
    );
}
