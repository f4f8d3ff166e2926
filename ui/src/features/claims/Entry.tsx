import { useId, useLayoutEffect, useRef, useState } from "react";
import type { Claim, ClaimKind } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { ConfirmDialog } from "../../kit/Dialog";
import { Select } from "../../kit/Field";
import { count, formatDuration } from "../../kit/format";
import { Terms } from "../../kit/Terms";
import { claimKinds, claimParts } from "../../labels/claims";
import { optionsOf } from "../../labels/codes";
import { validationLevels } from "../../labels/sources";
import { StatusChip } from "../review/StatusChip";
import { Confirmation } from "./Confirmation";
import { isGone } from "./claims";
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
        <Select
            label="Tipo de afirmación"
            options={optionsOf(claimKinds)}
            disabled={save.busy}
            value={claim.kind}
            onChange={({ target }) => save.run(target.value as ClaimKind)}
        />
    );
}

function Structure({ claim: { structure } }: { claim: Claim }) {
    const parts = Object.entries(claimParts).flatMap(([part, label]) => {
        const text = structure[part as keyof typeof claimParts];
        return text ? [[label, text] as const] : [];
    });
    return parts.length > 0 && <Terms items={parts} />;
}

// Puts back what was excluded, with the sources that it had.
async function restore({ text, kind, piece_id, script_id, script_block_id, links }: Claim) {
    const made = await rpc("evidence.claim_create", { text, kind, piece_id, script_id, script_block_id });
    for (const { source_id, relation } of links)
        await rpc("evidence.claim_link", { claim_id: made.id, source_id, relation });
}

// Passages, notes and a confirmation come back with no undo.
const hasWork = ({ links, findings, reviewed_fingerprint: confirmed }: Claim) =>
    confirmed !== null ||
    links.some(({ evidence_span_id: passage }) => passage) ||
    findings.some(({ resolved }) => resolved);

function Exclude({ claim, onExcluded }: { claim: Claim; onExcluded: () => void }) {
    const [isAsking, setIsAsking] = useState(false);
    const exclude = useAction(async () => {
        await rpc("evidence.claim_delete", { id: claim.id });
        setIsAsking(false);
        onExcluded();
        notify.ok(
            "Afirmación excluida",
            "No volverá a detectarse mientras su frase siga igual.",
            hasWork(claim)
                ? undefined
                : {
                      label: "Deshacer",
                      run: () => void restore(claim).catch((failure) => notify.error(failure)),
                  },
        );
    });
    return (
        <>
            <Button
                variant="danger"
                busy={exclude.busy}
                onClick={() => (hasWork(claim) ? setIsAsking(true) : exclude.run())}
            >
                Excluir
            </Button>
            <ConfirmDialog
                open={isAsking}
                danger
                title="Excluir la afirmación"
                confirmLabel="Excluir"
                busy={exclude.busy}
                onConfirm={exclude.run}
                onClose={() => setIsAsking(false)}
            >
                «{claim.text}» dejará de contar en la revisión, y se pierden los pasajes, las notas y la
                confirmación que tiene.
            </ConfirmDialog>
        </>
    );
}

type Props = {
    claim: Claim;
    // For the sentence that takes the place of one that is gone.
    all: Claim[];
    proposals: Proposals;
    isOpen: boolean;
    onToggle: () => void;
    onChange: (claim: Claim) => void;
    onExcluded: () => void;
    onConfirmed: () => void;
};

export function Entry({ claim, all, proposals, isOpen, onToggle, onChange, onExcluded, onConfirmed }: Props) {
    const { text, status, findings, needs_rereview: isOld, media_time_range: said } = claim;
    const headId = useId();
    const head = useRef<HTMLButtonElement>(null);
    const proposed = proposals.of(claim).length;

    // The one that was open above it has just closed. Whoever has come for this one has the focus nowhere yet.
    useLayoutEffect(() => {
        if (!isOpen || !head.current) return;
        if (document.activeElement === document.body) head.current.focus({ preventScroll: true });
        head.current.closest("li")?.scrollIntoView({ block: "nearest" });
        head.current.scrollIntoView({ block: "nearest" });
    }, [isOpen]);

    return (
        <li className="claim" data-open={isOpen || undefined}>
            <div className="claim__head">
                <h3>
                    <button
                        type="button"
                        ref={head}
                        id={headId}
                        className="claim__open"
                        aria-expanded={isOpen}
                        onClick={onToggle}
                    >
                        {text}
                    </button>
                </h3>
                <div className="vm-row">
                    <StatusChip status={status} />
                    {isOld && <Badge tone="warn">Necesita nueva revisión</Badge>}
                    {proposed > 0 && (
                        <Badge tone="accent">
                            {count(proposed, "fuente propuesta", "fuentes propuestas")}
                        </Badge>
                    )}
                    <span>{validationLevels[claim.validation_level]}</span>
                    {said && <span>Se dice en {formatDuration(said.start_ns)}</span>}
                </div>
            </div>
            {isOpen && (
                <section className="claim__body" aria-labelledby={headId}>
                    {isGone(claim) && <Wording claim={claim} all={all} onChange={onChange} />}
                    <Kind claim={claim} onChange={onChange} />
                    <Structure claim={claim} />
                    {findings.length > 0 && (
                        <section>
                            <h4>Hallazgos</h4>
                            <ul className="vm-stack">
                                {findings.map((finding) => (
                                    <FindingCard
                                        key={`${finding.rule} ${finding.source_id} ${finding.message}`}
                                        finding={finding}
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
                    <Links claim={claim} onChange={onChange} />
                    <Proposed claim={claim} proposals={proposals} onChange={onChange} />
                    <section>
                        <h4>Confirmación</h4>
                        <Confirmation claim={claim} onChange={onChange} onConfirmed={onConfirmed} />
                    </section>
                    <Exclude claim={claim} onExcluded={onExcluded} />
                </section>
            )}
        </li>
    );
}
