import { type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import type { PieceReview as Review, ReviewSeverity } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { ClaimsPanel } from "../../../features/claims/ClaimsPanel";
import { FindingCard } from "../../../features/claims/FindingCard";
import { usePieceReview } from "../../../features/review/usePieceReview";
import { useCommands } from "../../../hooks/commands";
import { queries } from "../../../hooks/queries";
import { useAppEvent } from "../../../hooks/useAppEvent";
import { useMethod } from "../../../hooks/useMethod";
import { formatDatesIn } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { useKeptScroll } from "../../../kit/useKeptScroll";
import { commands } from "../commands";
import { Decks } from "./Decks";
import { Dossier } from "./Dossier";
import { Gone } from "./Gone";
import { HumanReview } from "./HumanReview";
import { PersonalData } from "./PersonalData";
import { Summary } from "./Summary";
import { useOpenClaim } from "./useOpenClaim";

type BodyProps = { area: RefObject<HTMLDivElement | null>; children: ReactNode };

// Scrolls below the summary.
function Body({ area, children }: BodyProps) {
    useKeptScroll(area, "revisión de la pieza");
    return (
        <div ref={area} className="pieza-body">
            <div className="piezas-body">{children}</div>
        </div>
    );
}

// Where somebody wants to go: the name that an element has in data-entry.
type Wish = { entry: string };

export function PieceReview({ id }: { id: string }) {
    const piece = useMethod("store.piece", { id }, { changes: ["piece"] });
    const review = usePieceReview(id);
    const decks = useMethod("evidence.piece_decks", review.data ? { piece_id: id } : null, {
        changes: ["deck", "deck_link", "review_event", "claim", "piece"],
    });
    const [claim, openClaim] = useOpenClaim();
    const [reason, setReason] = useState<string | null>(null);
    const [wish, setWish] = useState<Wish | null>(null);
    const area = useRef<HTMLDivElement>(null);

    useAppEvent("REVIEW_INVALIDATED", (invalidated) => {
        if (invalidated.piece_ids.includes(id)) setReason(invalidated.reason);
    });
    // A claim may have to be opened first.
    // biome-ignore lint/correctness/useExhaustiveDependencies: it is there once the claim is open
    useEffect(() => {
        const entry =
            wish && area.current?.querySelector<HTMLElement>(`[data-entry="${CSS.escape(wish.entry)}"]`);
        if (!entry) return;
        entry.scrollIntoView({ block: "start" });
        (entry.querySelector<HTMLElement>(".claim__open") ?? entry).focus({ preventScroll: true });
        setWish(null);
    }, [wish, claim]);
    const { sign } = useCommands(commands, { sign: () => setWish({ entry: "sign" }) });

    function goToClaim(target: string | undefined) {
        if (!target) return;
        openClaim(target);
        setWish({ entry: target });
    }
    function goToFinding({ piece_findings: findings, claims }: Review, severity: ReviewSeverity) {
        const isOpen = (finding: Review["piece_findings"][number]) =>
            finding.severity === severity && !finding.resolved;
        const found = findings.find(isOpen);
        if (found) setWish({ entry: found.id });
        else goToClaim(claims.find((one) => one.findings.some(isOpen))?.id);
    }

    if (review.error?.code === "NOT_FOUND") return <Gone title="Esta pieza ya no está" />;
    return (
        <Loaded from={review} label="Revisando la pieza…">
            {(known) => (
                <div className="pieza">
                    <Summary
                        title={piece.data?.title ?? ""}
                        review={known}
                        sign={sign}
                        reason={reason}
                        onClaim={goToClaim}
                        onFinding={(severity) => goToFinding(known, severity)}
                    />
                    <Body area={area}>
                        {known.blocking_count > 0 && (
                            <Notice
                                tone="block"
                                role="status"
                                title="Esta pieza no se puede exportar todavía"
                                recovery="Corrige cada hallazgo bloqueante o excluye la afirmación. No hay forma de saltárselo."
                            />
                        )}
                        <Panel title="Limitaciones de esta revisión">
                            <ul className="pieza-limitations">
                                {known.limitations.map((limitation) => (
                                    <li key={limitation}>{formatDatesIn(limitation)}</li>
                                ))}
                            </ul>
                        </Panel>
                        <Decks decks={decks} isApproved={known.human_approved} />
                        {known.piece_findings.length > 0 && (
                            <Panel title="Hallazgos de la pieza">
                                <ul className="vm-stack">
                                    {known.piece_findings.map((finding) => (
                                        <FindingCard
                                            key={finding.id}
                                            finding={finding}
                                            onResolve={async (note) =>
                                                queries.setQueryData(
                                                    ["evidence.review_piece", { piece_id: id }],
                                                    await rpc("evidence.piece_finding_resolve", {
                                                        piece_id: id,
                                                        finding_id: finding.id,
                                                        resolved: note !== null,
                                                        note: note ?? "",
                                                    }),
                                                )
                                            }
                                        />
                                    ))}
                                </ul>
                            </Panel>
                        )}
                        {piece.data && (
                            <PersonalData piece={piece.data} review={known} decks={decks.data ?? []} />
                        )}
                        <Panel title="Afirmaciones y evidencia">
                            <ClaimsPanel scope={{ piece_id: id }} open={claim} onOpen={openClaim} />
                        </Panel>
                        <HumanReview
                            review={known}
                            isReading={review.isFetching}
                            onSigned={() => setReason(null)}
                        />
                        <Dossier piece={id} />
                    </Body>
                </div>
            )}
        </Loaded>
    );
}
