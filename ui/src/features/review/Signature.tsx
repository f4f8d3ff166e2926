import { Link } from "react-router";
import type { PieceReview, ReviewDecision } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { insteadOf } from "../../hooks/merge";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useDraft } from "../../hooks/useDraft";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { addresses } from "../../labels/addresses";
import { useReviewer } from "./useReviewer";
import "./signature.css";

const SHORTEST_NOTE = 8;

// Nothing stands in the way of the piece, and a person has confirmed each of its claims.
const isApprovable = (review: PieceReview) => !review.is_excluded && isSettled(review);
const isSettled = ({ blocking_count: blocking, review_count: open, claims }: PieceReview) =>
    blocking === 0 && open === 0 && claims.every(({ status }) => status === "VERIFICADO");

type Props = {
    // What is signed, as the user sees it.
    review: PieceReview;
    // It is being read anew, and may say something else.
    isReading: boolean;
    // Where a piece can only be approved.
    approvesOnly?: boolean;
    onSigned: (decision: ReviewDecision) => unknown;
};

// A person decides on a whole piece, by name.
export function Signature({ review, isReading, approvesOnly, onSigned }: Props) {
    const { piece_id: piece } = review;
    const [name, setName] = useReviewer();
    const [note, setNote] = useDraft(`nota de la firma ${piece}`, "");
    const hasName = name.trim() !== "";
    const isExplained = [...note.trim()].length >= SHORTEST_NOTE;
    const sign = useAction(async (decision: ReviewDecision) => {
        // Nobody signs what they haven't seen.
        if (isReading)
            return notify.info(
                "La revisión se está actualizando",
                "Comprueba qué dice ahora y vuelve a firmar.",
            );
        await rpc("evidence.sign", {
            piece_id: piece,
            decision,
            note,
            reviewer_name: name,
            review_id: review.id,
        });
        setNote(insteadOf(note, ""));
        await onSigned(decision);
    });
    // Disabled for so short a time, a button would lose the focus.
    const common = { busy: sign.busy, "aria-disabled": isReading || undefined };
    return (
        <div className="signature">
            <div className="vm-fields">
                <Input
                    label={approvesOnly ? "Quién firma" : "Quién firma la revisión"}
                    value={name}
                    onChange={({ target }) => setName(target.value)}
                />
                <Input
                    label={approvesOnly ? "Nota (opcional)" : "Nota"}
                    hint={!approvesOnly && "Obligatoria para pedir cambios o excluir."}
                    value={note}
                    onChange={({ target }) => setNote(target.value)}
                />
            </div>
            {review.is_excluded && (
                <p>
                    La pieza está excluida: nadie la puede aprobar hasta que en{" "}
                    {approvesOnly ? <Link to={addresses.pieceReview(piece)}>Revisión</Link> : "esta revisión"}{" "}
                    se pidan cambios.
                </p>
            )}
            {!isSettled(review) && (
                <p>
                    Para aprobar: sin hallazgos bloqueantes ni por revisar y con todas las afirmaciones
                    confirmadas.
                </p>
            )}
            <div className="vm-row">
                <Button
                    decides
                    {...common}
                    variant="primary"
                    icon="checkDouble"
                    disabled={!isApprovable(review) || !hasName}
                    onClick={() => sign.run("APPROVED")}
                >
                    Aprobar y firmar
                </Button>
                {!approvesOnly && (
                    <>
                        <Button
                            {...common}
                            decides
                            disabled={!hasName || !isExplained}
                            onClick={() => sign.run("CHANGES_REQUESTED")}
                        >
                            Pedir cambios
                        </Button>
                        <Button
                            {...common}
                            variant="danger"
                            disabled={!hasName || !isExplained}
                            onClick={() => sign.run("EXCLUDED")}
                        >
                            Excluir la pieza
                        </Button>
                    </>
                )}
            </div>
        </div>
    );
}
