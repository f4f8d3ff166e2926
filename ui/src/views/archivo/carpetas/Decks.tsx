import { Link } from "react-router";
import { useMethod } from "../../../hooks/useMethod";
import { count, formatDate } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { oneStop } from "../../../kit/listStops";
import { Panel } from "../../../kit/Page";
import { addresses } from "../../../labels/addresses";

export function Decks({ project }: { project: string }) {
    const decks = useMethod(
        "slides.decks",
        { project_id: project, include_archived: true },
        { changes: ["deck"] },
    );
    return (
        <Panel title={`Láminas (${decks.data?.length ?? "…"})`} flush>
            <Loaded from={decks} label="Cargando…">
                {(found) => (
                    <>
                        {found.length === 0 && (
                            <p className="archive-note muted">Sin mazos de láminas en este proyecto.</p>
                        )}
                        <ul ref={oneStop} className="vm-list archive-list">
                            {found.map((deck) => (
                                <li key={deck.id} className="vm-list__item">
                                    <Link to={addresses.deck(deck.id)}>{deck.title}</Link>
                                    <span className="muted">{deck.archived ? "archivado" : ""}</span>
                                    <span className="muted">
                                        {count(deck.slide_count, "lámina", "láminas")}
                                    </span>
                                    <span className="muted">{formatDate(deck.updated_at)}</span>
                                </li>
                            ))}
                        </ul>
                    </>
                )}
            </Loaded>
        </Panel>
    );
}
