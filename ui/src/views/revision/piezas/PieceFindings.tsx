import type { PieceReview } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { FindingCard } from "../../../features/claims/FindingCard";
import { queries } from "../../../hooks/queries";
import { Panel } from "../../../kit/Page";

// What concerns the piece as a whole.
export function PieceFindings({ review }: { review: PieceReview }) {
    const { piece_id, piece_findings: findings } = review;
    async function resolve(finding_id: string, note: string | null) {
        const answer = { resolved: note !== null, note: note ?? "" };
        const next = await rpc("evidence.piece_finding_resolve", { piece_id, finding_id, ...answer });
        queries.setQueryData(["evidence.review_piece", { piece_id }], next);
    }
    if (findings.length === 0) return null;
    return (
        <Panel title="Hallazgos de la pieza">
            <ul className="vm-stack">
                {findings.map((finding) => (
                    <FindingCard
                        key={finding.id}
                        finding={finding}
                        onResolve={(note) => resolve(finding.id, note)}
                    />
                ))}
            </ul>
        </Panel>
    );
}
