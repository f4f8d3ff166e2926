import { type RefObject, useId, useLayoutEffect, useRef } from "react";
import { Link } from "react-router";
import type { Claim, ClaimKind } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { Badge } from "../../kit/Badge";
import { Combobox } from "../../kit/Combobox";
import { count, formatDuration } from "../../kit/format";
import { claimKinds, claimParts } from "../../labels/claims";
import { optionsOf } from "../../labels/codes";
import { validationLevels } from "../../labels/sources";
import { StatusChip } from "../review/StatusChip";
import { Confirmation } from "./Confirmation";
import { isGone } from "./claims";
import { Exclude } from "./Exclude";
import { FindingCard } from "./FindingCard";
import { Links } from "./Links";
import { Proposed } from "./Proposed";
import type { Proposals } from "./proposals";
import { Wording } from "./Wording";

function Kind({ claim, onChange }: { claim: Claim; onChange: (claim: Claim) => void }) {
    const save = useAction(async (kind: ClaimKind) =>
        onChange(await rpc("evidence.claim_update", { id: claim.id, patch: { kind } })),
    );
    return (
        <Combobox
            label="Tipo de afirmación"
            options={optionsOf(claimKinds)}
            disabled={save.busy}
            value={claim.kind}
            onChange={save.run}
        />
    );
}

// What its sentence says in particular.
function Parts({ claim: { structure } }: { claim: Claim }) {
    return (
        <dl>
            {Object.entries(claimParts).map(([part, label]) => {
                const text = structure[part as keyof typeof claimParts];
                return (
                    text && (
                        <div key={part}>
                            <dt>{label}</dt>
                            <dd>{text}</dd>
                        </div>
                    )
                );
            })}
        </dl>
    );
}

// Of a film or a recording, and what leads there.
export type Moment = { at: number; address?: string };

type Props = {
    claim: Claim;
    // For the sentence that takes the place of one that is gone.
    all: Claim[];
    proposals: Proposals;
    moment: Moment | null;
    isOpen: boolean;
    wanted: RefObject<string | null>;
    onToggle: () => void;
    onChange: (claim: Claim) => void;
    onExcluded: () => void;
    onConfirmed: () => void;
};

export function Entry({
    claim,
    all,
    proposals,
    moment,
    isOpen,
    wanted,
    onToggle,
    onChange,
    onExcluded,
    onConfirmed,
}: Props) {
    const { text, status, findings, needs_rereview: isOld } = claim;
    const headId = useId();
    const head = useRef<HTMLButtonElement>(null);
    const proposed = proposals.of(claim).length;

    // Whoever has come for this claim has the focus nowhere yet, or on what it stands in. What was open above it has just
    // closed.
    useLayoutEffect(() => {
        if (!isOpen || !head.current) return;
        if (wanted.current !== claim.id && !document.activeElement?.contains(head.current)) return;
        wanted.current = null;
        head.current.focus({ preventScroll: true });
        head.current.closest("li")?.scrollIntoView({ block: "nearest" });
        head.current.scrollIntoView({ block: "nearest" });
    }, [isOpen, claim.id, wanted]);

    return (
        <li className="claim" data-entry={claim.id} data-open={isOpen || undefined}>
            <div className="claim__head">
                <h3>
                    <button
                        type="button"
                        ref={head}
                        id={headId}
                        className="vm-opener"
                        aria-describedby={`${headId}-estado`}
                        aria-expanded={isOpen}
                        onClick={onToggle}
                    >
                        {text}
                    </button>
                </h3>
                <div className="vm-row" id={`${headId}-estado`}>
                    <StatusChip status={status} />
                    {isOld && <Badge tone="warn">Necesita nueva revisión</Badge>}
                    {proposed > 0 && (
                        <Badge tone="accent">
                            {count(proposed, "fuente propuesta", "fuentes propuestas")}
                        </Badge>
                    )}
                    <span>{validationLevels[claim.validation_level]}</span>
                    {moment && (
                        <span>
                            Se dice en{" "}
                            {moment.address ? (
                                <Link to={moment.address}>{formatDuration(moment.at)}</Link>
                            ) : (
                                formatDuration(moment.at)
                            )}
                        </span>
                    )}
                </div>
            </div>
            {isOpen && (
                <section className="claim__body" aria-labelledby={headId}>
                    {isGone(claim) && <Wording claim={claim} all={all} onChange={onChange} />}
                    <div className="claim__about">
                        <Kind claim={claim} onChange={onChange} />
                        <Parts claim={claim} />
                    </div>
                    {findings.length > 0 && (
                        <section>
                            <h4>Hallazgos</h4>
                            <ul className="claim-findings">
                                {findings.map((finding) => (
                                    <FindingCard
                                        key={`${finding.rule} ${finding.source_id} ${finding.message}`}
                                        finding={finding}
                                        owner={claim.id}
                                        onResolve={async (note) =>
                                            onChange(
                                                await rpc("evidence.claim_finding_resolve", {
                                                    claim_id: claim.id,
                                                    finding_id: finding.id,
                                                    resolved: note !== null,
                                                    note: note ?? "",
                                                }),
                                            )
                                        }
                                    />
                                ))}
                            </ul>
                        </section>
                    )}
                    <Links
                        claim={claim}
                        onChange={onChange}
                        onRemoved={(source) => proposals.drop(claim.id, source)}
                    />
                    <Proposed claim={claim} proposals={proposals} onChange={onChange} />
                    <Confirmation claim={claim} onChange={onChange} onConfirmed={onConfirmed}>
                        <Exclude claim={claim} onExcluded={onExcluded} />
                    </Confirmation>
                </section>
            )}
        </li>
    );
}
