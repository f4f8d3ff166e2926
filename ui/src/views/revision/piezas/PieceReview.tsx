import type { ReactNode, RefObject } from "react";
import { Link } from "react-router";
import type { PieceReview as Review } from "../../../api/contracts";
import { Behind } from "../../../features/behind/Behind";
import { ClaimsPanel } from "../../../features/claims/ClaimsPanel";
import { Reasons } from "../../../features/review/Clearance";
import { useEndReason } from "../../../features/review/endedApprovals";
import { PieceFindings } from "../../../features/review/PieceFindings";
import { ScriptChanges } from "../../../features/review/ScriptChanges";
import { usePieceReview } from "../../../features/review/usePieceReview";
import { useFilmMoments } from "../../../features/review/useWholeText";
import { WholeText } from "../../../features/review/WholeText";
import { useCommands } from "../../../hooks/commands";
import { useMethod } from "../../../hooks/useMethod";
import { formatDatesIn } from "../../../kit/format";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { useKeptScroll } from "../../../kit/useKeptScroll";
import { addresses } from "../../../labels/addresses";
import { pieceKinds } from "../../../labels/pieces";
import { commands } from "../commands";
import { CheckSources } from "./CheckSources";
import { Decks } from "./Decks";
import { Dossier } from "./Dossier";
import { Gone } from "./Gone";
import { HumanReview } from "./HumanReview";
import { PersonalData } from "./PersonalData";
import { Summary } from "./Summary";
import { useOpenClaim } from "./useOpenClaim";
import { useWay } from "./useWay";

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

// Whoever has found a patient's data may be wrong, which the user says of each. The rest has to be put right.
function waysOutOf({ blocking_count, piece_findings, text_blocking: text }: Review) {
    const data = piece_findings.filter(
        ({ rule, severity }) => rule === "PERSONAL_DATA" && severity === "BLOCKING",
    );
    return [
        blocking_count > data.length + text.length &&
            "Corrige cada hallazgo bloqueante, o quita la frase del texto. No hay forma de saltárselo.",
        data.length > 0 &&
            "Los posibles datos personales están más abajo: quita los que lo sean y di de los demás que no lo son.",
    ]
        .filter(Boolean)
        .join(" ");
}

export function PieceReview({ id }: { id: string }) {
    const piece = useMethod("store.piece", { id }, { changes: ["piece"] });
    const review = usePieceReview(id);
    const decks = useMethod("evidence.piece_decks", review.data ? { piece_id: id } : null, {
        changes: ["deck", "deck_link", "review_event", "claim", "piece"],
    });
    const [claim, openClaim] = useOpenClaim();
    const momentOf = useFilmMoments(piece.data?.edl_id ? id : null);
    const way = useWay();
    const { sign } = useCommands(commands, { sign: () => way.toEntry("sign") });
    const endReason = useEndReason(id);
    if (review.error?.isGone) return <Gone title="Esta pieza ya no está" />;
    return (
        <Loaded from={review} label="Revisando la pieza…">
            {(known) => (
                <div className="pieza">
                    <Summary
                        title={piece.data?.title ?? ""}
                        review={known}
                        isOld={review.error !== null}
                        {...{ way, sign, endReason }}
                    />
                    <Body area={way.area}>
                        {known.blocking_count > 0 && (
                            <div data-entry="blocking" tabIndex={-1}>
                                <Notice
                                    tone="block"
                                    role="status"
                                    title="Esta pieza no se puede exportar todavía"
                                    body={
                                        known.text_blocking.length > 0 && (
                                            <Reasons reasons={known.text_blocking} />
                                        )
                                    }
                                    recovery={waysOutOf(known)}
                                    action={
                                        known.text_blocking.length > 0 && (
                                            <Link to={addresses.publication(id)}>
                                                Resolverlo en Publicaciones
                                            </Link>
                                        )
                                    }
                                />
                            </div>
                        )}
                        {piece.data && <Behind session={piece.data.session_id} pieces={[id]} />}
                        {piece.data &&
                            pieceKinds[piece.data.kind].medium === "text" &&
                            piece.data.script_id && <ScriptChanges piece={id} />}
                        <Panel
                            title="Limitaciones de esta revisión"
                            actions={<CheckSources sources={known.source_ids} />}
                        >
                            <ul className="pieza-limitations">
                                {known.limitations.map((limitation) => (
                                    <li key={limitation}>{formatDatesIn(limitation)}</li>
                                ))}
                            </ul>
                        </Panel>
                        <Decks decks={decks} isApproved={review.error ? undefined : known.human_approved} />
                        {known.piece_findings.length > 0 && (
                            <Panel title="Hallazgos de la pieza">
                                <PieceFindings review={known} />
                            </Panel>
                        )}
                        {piece.data && (
                            <PersonalData piece={piece.data} review={known} decks={decks.data ?? []} />
                        )}
                        <Panel title="Todo el texto que sale">
                            <WholeText piece={id} isFilm={Boolean(piece.data?.edl_id)} />
                        </Panel>
                        <Panel title="Afirmaciones y evidencia">
                            <ClaimsPanel
                                scope={{ piece_id: id }}
                                momentOf={momentOf}
                                open={claim}
                                onOpen={openClaim}
                            />
                        </Panel>
                        <HumanReview review={known} isReading={review.isFetching} />
                        <Dossier piece={id} review={known.id} />
                    </Body>
                </div>
            )}
        </Loaded>
    );
}
