import type { PieceReview } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { queries } from "../../hooks/queries";
import { FindingCard } from "../claims/FindingCard";

// What concerns the piece as a whole, each with what somebody says to it.
export function PieceFindings({ review }: { review: PieceReview }) {
    const { piece_id, piece_findings: findings } = review;
    async function resolve(finding_id: string, note: string | null) {
        const answer = { resolved: note !== null, note: note ?? "" };
        const next = await rpc("evidence.piece_finding_resolve", { piece_id, finding_id, ...answer });
        queries.setQueryData(["evidence.review_piece", { piece_id }], next);
    }
    return (
        <ul className="vm-stack" aria-label="Hallazgos de la pieza">
            {findings.map((finding) => (
                <FindingCard
                    key={finding.id}
                    finding={finding}
                    owner={piece_id}
                    onResolve={(note) => resolve(finding.id, note)}
                />
            ))}
        </ul>
    );
}
