import { useNavigate } from "react-router";
import type {
    ContentPiece,
    FindingPlace,
    PieceDeckRow,
    PieceReview,
    PrivacyFinding,
} from "../../../api/contracts";
import { useUnsearched } from "../../../features/claims/claims";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { nameOfPlace } from "../../../features/privacy/places";
import { useShownData } from "../../../features/privacy/shownData";
import { useMethod } from "../../../hooks/useMethod";
import { Disclosure } from "../../../kit/Disclosure";
import { count } from "../../../kit/format";
import { Panel } from "../../../kit/Page";
import { addresses } from "../../../labels/addresses";
import { isPublicationKind } from "../../../labels/publications";
import { SeenData } from "./SeenData";

// Where it can be changed.
function addressOf(
    { part, id, at_ns: at }: FindingPlace,
    { subject_type, subject_id }: PrivacyFinding,
    piece: ContentPiece,
) {
    if (subject_type === "deck") return addresses.deck(subject_id);
    if (part === "REFERENCE") return addresses.source(id);
    if (part === "INTEREST") return addresses.profile("conflictos");
    if (part === "PASSAGE" && isPublicationKind(piece.kind)) return addresses.publication(piece.id);
    if (part === "PASSAGE" && piece.script_id) return addresses.script(piece.script_id);
    return part === "TITLE" || !piece.edl_id
        ? addresses.piece(piece.id)
        : addresses.pieceMoment(piece.id, at);
}

type Props = { piece: ContentPiece; review: PieceReview; decks: PieceDeckRow[] };

// What may tell who a patient is, in everything that the piece is made of.
export function PersonalData({ piece, review, decks }: Props) {
    const navigate = useNavigate();
    const places = useMethod(
        "evidence.finding_places",
        { piece_id: piece.id },
        { changes: ["privacy_finding", "piece", "edl", "transcript", "source", "conflict"] },
    );
    const placeOf = (finding: string) => places.data?.find(({ finding_id: id }) => id === finding);
    const shown = useShownData(piece.id);
    const unheard = useUnsearched(piece.id);
    const isFound = review.piece_findings.some(
        ({ rule, resolved }) => rule.startsWith("PERSONAL_DATA") && !resolved,
    );
    // What was decided can be seen and decided anew.
    if (!isFound && !places.data?.length && !shown.isAnySeen) return null;
    const subjects: { type: string; id: string | null; title: string; unseen?: string[] }[] = [
        { type: "piece", id: piece.id, title: "En el título y en lo que acompaña a la pieza" },
        {
            type: "piece_speech",
            id: piece.session_id && piece.id,
            title: "En lo que se oye",
            unseen: unheard,
        },
        { type: "edl", id: piece.edl_id, title: "En los textos del montaje" },
        {
            type: "script",
            id: piece.script_id,
            title: isPublicationKind(piece.kind) ? "En el texto" : "En el guion",
        },
        ...decks.map(({ deck_id: id, title, unread_pictures: unread }) => ({
            type: "deck",
            id,
            title: `En las láminas «${title}»`,
            unseen: unread > 0 ? [count(unread, "imagen", "imágenes")] : [],
        })),
    ];
    return (
        <Panel title="Posibles datos personales en esta pieza">
            <Disclosure
                isWanted={isFound}
                summary={isFound ? "Por decidir" : "Ya decididos: puedes verlos y reabrirlos"}
            >
                <div className="vm-stack">
                    {subjects.map(
                        ({ type, id, title, unseen }) =>
                            id && (
                                <section key={`${type} ${id}`} className="vm-stack" aria-label={title}>
                                    <h3>{title}</h3>
                                    <FindingsPanel
                                        isExplained
                                        subject_type={type}
                                        subject_id={id}
                                        unseen={unseen}
                                        wayTo={(finding) => {
                                            const place = placeOf(finding.id);
                                            return place
                                                ? () => navigate(addressOf(place, finding, piece))
                                                : null;
                                        }}
                                        placeOf={({ id }) => {
                                            const place = placeOf(id);
                                            return place && nameOfPlace(place);
                                        }}
                                    />
                                </section>
                            ),
                    )}
                    {piece.session_id && piece.edl_id && (
                        <section className="vm-stack" aria-label="En la imagen de la grabación">
                            <h3>En la imagen de la grabación</h3>
                            <SeenData piece={piece} session={piece.session_id} />
                        </section>
                    )}
                </div>
            </Disclosure>
        </Panel>
    );
}
