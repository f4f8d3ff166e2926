import type { PieceReview } from "../../../api/contracts";
import { StatusChip } from "../../../features/review/StatusChip";
import type { BoundCommand } from "../../../hooks/commands";
import { ToolButton } from "../../../kit/Button";
import { Notice } from "../../../kit/Notice";
import type { useWay } from "./useWay";

type CountProps = { amount: number; one: string; several: string; onGo: () => void };

function Count({ amount, one, several, onGo }: CountProps) {
    return (
        <button type="button" className="pieza-count" disabled={amount === 0} onClick={onGo}>
            <strong>{amount}</strong> {amount === 1 ? one : several}
        </button>
    );
}

type Props = {
    title: string;
    review: PieceReview;
    // The piece may have changed since, and could not be reviewed anew.
    isOld: boolean;
    way: ReturnType<typeof useWay>;
    sign: BoundCommand;
    endReason?: string;
};

// Stays in sight while the rest scrolls, and leads to whatever it counts.
export function Summary({ title, review, isOld, way, sign, endReason }: Props) {
    const { claims, status, human_approved: isApproved } = review;
    const unconfirmed = claims.filter((claim) => claim.status !== "VERIFICADO");
    return (
        <header className="pieza-summary">
            {endReason && !isApproved && (
                <Notice
                    tone="block"
                    title="La aprobación anterior ya no es válida"
                    body={endReason}
                    recovery="Revisa los cambios y vuelve a firmar. Vellamor no ha modificado el contenido de la pieza."
                />
            )}
            <div className="vm-row">
                <h2>{title}</h2>
                {!isOld && <StatusChip status={status} />}
                <span className="muted">
                    {isOld
                        ? "No se sabe si hay una aprobación humana vigente"
                        : isApproved
                          ? "Aprobada por una persona"
                          : "Sin aprobación humana vigente"}
                </span>
            </div>
            <div className="vm-row">
                <Count
                    amount={claims.length}
                    one="afirmación"
                    several="afirmaciones"
                    onGo={() => way.toClaim(claims[0]?.id)}
                />
                <Count
                    amount={review.blocking_count}
                    one="bloqueante"
                    several="bloqueantes"
                    onGo={() => way.toFinding(review, "BLOCKING")}
                />
                <Count
                    amount={review.review_count}
                    one="por revisar"
                    several="por revisar"
                    onGo={() => way.toFinding(review, "REVIEW")}
                />
                <Count
                    amount={unconfirmed.length}
                    one="sin confirmar"
                    several="sin confirmar"
                    onGo={() => way.toClaim(unconfirmed[0]?.id)}
                />
                <ToolButton text action={sign} />
            </div>
        </header>
    );
}
