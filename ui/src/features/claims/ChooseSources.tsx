import { useState } from "react";
import type { Claim } from "../../api/contracts";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
import { count } from "../../kit/format";
import { Checkbox } from "../../kit/Toggle";
import { isBlocking } from "../../labels/sources";
import { LibraryList } from "../sources/LibraryList";
import { useLibrary } from "../sources/library";
import { NoticeBadges } from "../sources/NoticeBadges";
import { shortReference } from "../sources/references";

const MOST_SOURCES = 12;

type Props = { claims: Claim[]; onAsk: (sources: string[]) => void; onClose: () => void };

// Which sources of the library an AI may propose. Those that are linked take part in any case.
export function ChooseSources({ claims, onAsk, onClose }: Props) {
    const library = useLibrary();
    const [search, setSearch] = useState("");
    const [chosen, setChosen] = useKept<string[]>("fuentes para la IA", []);
    const linked = [...new Set(claims.flatMap(({ links }) => links.map((link) => link.source_id)))];
    // What was retracted supports nothing, and stays here.
    const canSupport = (id: string) => {
        const source = library.data?.find((known) => known.id === id);
        return source !== undefined && !source.notices.some(isBlocking);
    };
    const sent = linked.filter(canSupport);
    const room = Math.max(0, MOST_SOURCES - sent.length);
    const wanted = chosen.filter((id) => canSupport(id) && !linked.includes(id)).slice(0, room);
    const taken = MOST_SOURCES - room + wanted.length;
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
            <div className="claim-choice">
                <p>
                    La IA lee las frases y el título y el resumen de las fuentes que elijas, y propone cuáles
                    respaldan cada frase. Antes de enviar nada verás el texto completo.
                </p>
                <p role="status">
                    Elegidas {taken} de un máximo de {MOST_SOURCES} fuentes
                    {sent.length > 0 && `, con ${count(sent.length, "ya enlazada", "ya enlazadas")}`}
                </p>
                <LibraryList {...{ linked, search }} onSearch={setSearch}>
                    {({ id, title, notices, ...source }) => {
                        const isRetracted = notices.some(isBlocking);
                        return (
                            <Checkbox
                                label={title || "(sin título)"}
                                description={
                                    <>
                                        {shortReference(source)} <NoticeBadges notices={notices} />
                                        {isRetracted && " No se envía como respaldo."}
                                    </>
                                }
                                checked={wanted.includes(id)}
                                disabled={isRetracted || (wanted.length >= room && !wanted.includes(id))}
                                onCheckedChange={(on) =>
                                    setChosen(on ? [...wanted, id] : wanted.filter((other) => other !== id))
                                }
                            />
                        );
                    }}
                </LibraryList>
            </div>
        </Dialog>
    );
}
