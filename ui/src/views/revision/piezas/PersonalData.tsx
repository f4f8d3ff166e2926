import { useState } from "react";
import { useNavigate } from "react-router";
import type { ContentPiece, PieceDeckRow, PieceReview } from "../../../api/contracts";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { Panel } from "../../../kit/Page";
import { addresses } from "../../../labels/addresses";

type Props = { piece: ContentPiece; review: PieceReview; decks: PieceDeckRow[] };

// What may tell who a patient is, in everything that the piece is made of.
export function PersonalData({ piece, review, decks }: Props) {
    const navigate = useNavigate();
    const isFound = review.piece_findings.some(({ rule }) => rule.startsWith("PERSONAL_DATA"));
    // What was just decided can still be decided anew.
    const [isShown, setIsShown] = useState(isFound);
    if (isFound && !isShown) setIsShown(true);
    if (!isShown) return null;
    const subjects = [
        { type: "piece", id: piece.id, title: "En la pieza" },
        { type: "edl", id: piece.edl_id, title: "En los textos del montaje" },
        { type: "script", id: piece.script_id, title: "En el guion" },
        { type: "session_frames", id: piece.session_id, title: "En la imagen de la grabación" },
        ...decks.map(({ deck_id: id, title }) => ({ type: "deck", id, title: `En las láminas «${title}»` })),
    ];
    return (
        <Panel title="Posibles datos personales en esta pieza">
            <div className="vm-stack">
                {subjects.map(
                    ({ type, id, title }) =>
                        id && (
                            <section key={`${type} ${id}`} className="vm-stack" aria-label={title}>
                                <h3>{title}</h3>
                                <FindingsPanel
                                    isExplained
                                    subject_type={type}
                                    subject_id={id}
                                    // Only there it can be hidden.
                                    wayTo={({ location }) =>
                                        location.type === "FRAME"
                                            ? () => navigate(addresses.pieceEditing(piece.id))
                                            : null
                                    }
                                />
                            </section>
                        ),
                )}
            </div>
        </Panel>
    );
}
