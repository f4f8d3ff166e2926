import type { AiLinkProposal, Claim } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { evidenceRelations } from "../../labels/claims";
import { SourceCard } from "../sources/SourceCard";
import type { Proposals } from "./proposals";

// What was pressed goes with its entry: the next one has the focus, or the claim itself.
function moveFocus() {
    const entry = document.activeElement?.closest("li");
    const next = entry?.nextElementSibling ?? entry?.previousElementSibling;
    const claim = entry?.parentElement?.closest("li");
    (next ?? claim)?.querySelector<HTMLElement>("button:not(:disabled)")?.focus();
}

type ProposalProps = {
    claim: Claim;
    proposal: AiLinkProposal;
    onAccept: (claim: Claim) => void;
    onDiscard: () => void;
};

function Proposal({ claim, proposal, onAccept, onDiscard }: ProposalProps) {
    const { source_id: id, relation, rationale } = proposal;
    const source = useMethod("store.source", { id }, { changes: ["source"] });
    const title = source.data?.title || "la fuente";
    const accept = useAction(async () => {
        moveFocus();
        // A passage that was chosen before stays.
        const span = claim.links.find((link) => link.source_id === id)?.evidence_span_id;
        const quote = span ? (await rpc("store.evidence_span", { id: span })).quote : undefined;
        onAccept(await rpc("evidence.claim_link", { claim_id: claim.id, source_id: id, relation, quote }));
    });
    return (
        <li>
            <p>
                <Badge tone="outline">{evidenceRelations[relation]}</Badge>
            </p>
            {source.data && <SourceCard compact source={source.data} />}
            {source.error && <p className="muted">Esta fuente ya no está en tu biblioteca.</p>}
            {rationale && <p>{rationale}</p>}
            <div className="vm-row">
                <Button
                    decides
                    size="sm"
                    aria-label={`Aceptar ${title}`}
                    disabled={!source.data}
                    busy={accept.busy}
                    onClick={accept.run}
                >
                    Aceptar
                </Button>
                <Button
                    decides
                    size="sm"
                    aria-label={`Descartar ${title}`}
                    onClick={() => {
                        moveFocus();
                        onDiscard();
                    }}
                >
                    Descartar
                </Button>
            </div>
        </li>
    );
}

type Props = { claim: Claim; proposals: Proposals; onChange: (claim: Claim) => void };

export function Proposed({ claim, proposals, onChange }: Props) {
    const waiting = proposals.of(claim);
    if (waiting.length === 0) return null;
    return (
        <section>
            <h4>Fuentes propuestas por la IA</h4>
            <ul className="claim-links" aria-label="Fuentes propuestas">
                {waiting.map((proposal) => (
                    <Proposal
                        key={proposal.source_id}
                        claim={claim}
                        proposal={proposal}
                        onAccept={onChange}
                        onDiscard={() => proposals.drop(claim.id, proposal.source_id)}
                    />
                ))}
            </ul>
        </section>
    );
}
