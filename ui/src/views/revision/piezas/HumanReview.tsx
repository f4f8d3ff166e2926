import { useRef } from "react";
import type { PieceReview, ReviewDecision } from "../../../api/contracts";
import { forgetEndReason } from "../../../features/review/endedApprovals";
import { LastDecision } from "../../../features/review/LastDecision";
import { Signature } from "../../../features/review/Signature";
import { notify } from "../../../hooks/notify";
import { Panel } from "../../../kit/Page";

type Props = { review: PieceReview; isReading: boolean };

export function HumanReview({ review, isReading }: Props) {
    const panel = useRef<HTMLDivElement>(null);
    function tell(decision: ReviewDecision) {
        // The note is gone, and with it the button that was pressed.
        panel.current?.focus({ preventScroll: true });
        notify.ok(decision === "APPROVED" ? "Revisión aprobada y firmada" : "Decisión registrada");
        forgetEndReason(review.piece_id);
    }
    return (
        <div ref={panel} data-entry="sign" tabIndex={-1}>
            <Panel
                title="Revisión humana"
                description="Tu firma queda guardada en este equipo junto con la versión de cada fuente y la huella del contenido. Si después cambia el guion, el montaje o una fuente, habrá que revisar de nuevo. Vellamor no sustituye la revisión por pares, la evaluación clínica ni la revisión legal."
            >
                <div className="vm-stack">
                    <LastDecision event={review.last_review_event_id} />
                    <Signature review={review} isReading={isReading} onSigned={tell} />
                </div>
            </Panel>
        </div>
    );
}
