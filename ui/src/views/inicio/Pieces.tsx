import { Link } from "react-router";
import { StatusChip } from "../../features/review/StatusChip";
import { Panel } from "../../kit/Page";
import { addresses } from "../../labels/addresses";
import { pieceStatusLabel, tellApart, whereToOpen } from "../../labels/pieces";
import type { BlockProps } from "./block";

// As many as the backend gives.
const MOST_SHOWN = 12;

export function Pieces({ home: { in_progress: pieces } }: BlockProps) {
    const notes = tellApart(pieces.map(({ piece }) => piece));
    return (
        <Panel title="Piezas en marcha" flush actions={<Link to={addresses.board()}>Ver tablero</Link>}>
            {pieces.length === 0 && (
                <p className="home-empty">
                    Sin piezas en marcha. Cuando escribas una publicación, grabes o conviertas una idea,
                    aparecerán aquí con su estado.
                </p>
            )}
            <ul className="vm-list">
                {pieces.map(({ piece, project_name: project }) => {
                    const { to, label } = whereToOpen(piece);
                    return (
                        <li key={piece.id} className="vm-list__item">
                            <div className="home-entry">
                                <Link to={to} title={label}>
                                    {piece.title}
                                </Link>
                                <p className="muted">
                                    {pieceStatusLabel(piece)} · {notes.get(piece.id)} · {project}
                                </p>
                            </div>
                            <StatusChip compact status={piece.review_status} />
                        </li>
                    );
                })}
            </ul>
            {pieces.length === MOST_SHOWN && (
                <p className="home-cut muted">
                    Son las {MOST_SHOWN} que cambiaron por última vez. El tablero las muestra todas.
                </p>
            )}
        </Panel>
    );
}
