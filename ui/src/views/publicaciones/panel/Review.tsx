import { useRef, useState } from "react";
import { Link } from "react-router";
import type { PrivacyFinding, PublicationGate } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { ClaimsPanel } from "../../../features/claims/ClaimsPanel";
import { FindingsPanel } from "../../../features/privacy/FindingsPanel";
import { useFindings } from "../../../features/privacy/findings";
import { LastDecision } from "../../../features/review/LastDecision";
import { PieceFindings } from "../../../features/review/PieceFindings";
import { Signature } from "../../../features/review/Signature";
import { StatusChip } from "../../../features/review/StatusChip";
import { usePieceReview } from "../../../features/review/usePieceReview";
import { WholeText } from "../../../features/review/WholeText";
import { notify } from "../../../hooks/notify";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Disclosure } from "../../../kit/Disclosure";
import { Loaded } from "../../../kit/Loaded";
import { Notice } from "../../../kit/Notice";
import { Section } from "../../../kit/Section";
import { addresses } from "../../../labels/addresses";
import { useDesk } from "../editor/desk";
import { placeIn } from "../text/joined";
import { AgainstOriginal } from "./AgainstOriginal";

function Standing({ gate }: { gate: PublicationGate }) {
    if (gate.blocking.length > 0)
        return (
            <Notice
                tone="block"
                title="Puntos bloqueantes: no se puede aprobar ni exportar"
                body={gate.blocking.map((reason) => <p key={reason}>{reason}</p>)}
            />
        );
    if (!gate.available)
        return (
            <Notice
                tone="warn"
                title="El motor de revisión no está disponible"
                body="Sin él no se pueden detectar afirmaciones ni firmar la revisión: la pieza se queda como borrador de trabajo."
            />
        );
    return gate.human_approved ? null : <p>{gate.draft_only_reasons.join(" ")}</p>;
}

function Steps({ gate }: { gate: PublicationGate }) {
    const { draft, actions } = useDesk();
    const { id, status } = draft.stored.piece;
    const { busy, run } = actions.setStatus;
    const isDone = status === "APPROVED" || status === "EXPORTED";
    return (
        <div className="vm-row">
            {status === "REVIEW" && (
                <Button decides busy={busy} onClick={() => run("SCRIPT")}>
                    Devolver a borrador
                </Button>
            )}
            {gate.can_approve && !isDone && (
                <Button decides variant="primary" busy={busy} onClick={() => run("APPROVED")}>
                    Marcar como aprobada
                </Button>
            )}
            <Link to={addresses.pieceReview(id)}>Abrir en Revisión</Link>
        </div>
    );
}

function Claims({ id }: { id: string }) {
    const [open, setOpen] = useKept<string | null>(`afirmación ${id}`, null);
    return (
        <Section title="Afirmaciones">
            <ClaimsPanel scope={{ piece_id: id }} open={open} onOpen={setOpen} />
        </Section>
    );
}

type SigningProps = { id: string; isSaved: boolean; onSigned: () => void };

function Signing({ id, isSaved, onSigned }: SigningProps) {
    const { replace } = useDesk();
    const review = usePieceReview(id);
    async function approve() {
        // The signature has changed its state.
        await replace("Firmar", () => rpc("editorial.publication_get", { piece_id: id }));
        notify.ok("Revisión firmada", "La publicación queda aprobada para este texto.");
        onSigned();
    }
    return (
        <Section
            title="Firma de revisión"
            help="Firmar exige cero hallazgos pendientes y todas las afirmaciones confirmadas por una persona. La firma vale para el texto actual: si lo cambias, hay que volver a firmar."
        >
            <Loaded from={review} label="Revisando la pieza…">
                {(known) => (
                    <>
                        <LastDecision event={known.last_review_event_id} />
                        <PieceFindings review={known} />
                        <Disclosure summary="Todo el texto que sale">
                            <WholeText piece={id} isFilm={false} />
                        </Disclosure>
                        <Signature
                            review={known}
                            isReading={review.isFetching || !isSaved}
                            approvesOnly
                            onSigned={approve}
                        />
                    </>
                )}
            </Loaded>
        </Section>
    );
}

// The title becomes the name of files. Most often there is nothing to say of it.
function TitleData({ id }: { id: string }) {
    const subject = { subject_type: "piece", subject_id: id };
    const { data } = useFindings(subject);
    return data?.length ? <FindingsPanel {...subject} /> : null;
}

// The state is that of the text as it is stored, so it waits until that is what the author has written. The rest stays
// in its place meanwhile.
export function Review() {
    const { draft, editing, save, isReadOnly } = useDesk();
    const { id } = draft.stored.piece;
    function wayTo({ location }: PrivacyFinding) {
        const place = location.type === "TEXT" && placeIn(draft.units, location.char_start);
        return place ? () => editing.goTo(place) : null;
    }
    const isSaved = save.state === "saved";
    const gate = useMethod("editorial.publication_gate", isSaved ? { piece_id: id } : null, {
        changes: [
            "piece",
            "script",
            "source",
            "conflict",
            "claim",
            "privacy_finding",
            "review_event",
            "deck",
            "deck_link",
        ],
    });
    const [known, setKnown] = useState(gate.data);
    if (gate.data && gate.data !== known) setKnown(gate.data);
    const state = useRef<HTMLDivElement>(null);
    return (
        <>
            <Section title="Estado de revisión">
                {isSaved ? (
                    <Loaded from={gate} label="Consultando la revisión…">
                        {(now) => (
                            <>
                                <div className="vm-row" ref={state} tabIndex={-1}>
                                    <StatusChip status={now.review_status} />
                                    <span>
                                        {now.human_approved
                                            ? "Firma de revisión vigente"
                                            : "Sin firma de revisión"}
                                    </span>
                                </div>
                                <Standing gate={now} />
                                {!isReadOnly && <Steps gate={now} />}
                            </>
                        )}
                    </Loaded>
                ) : (
                    <p className="muted">Guardando antes de revisar…</p>
                )}
            </Section>
            <AgainstOriginal />
            {/* Only the review looks for patients' data: without it, nothing found would mean nothing. */}
            {known?.available && (
                <>
                    <Section title="Privacidad">
                        <FindingsPanel
                            isExplained={known.blocking.length > 0}
                            subject_type="script"
                            subject_id={draft.stored.script_id}
                            wayTo={wayTo}
                        />
                        <TitleData id={id} />
                    </Section>
                    <Claims id={id} />
                    {!isReadOnly && !known.human_approved && (
                        <Signing id={id} isSaved={isSaved} onSigned={() => state.current?.focus()} />
                    )}
                </>
            )}
        </>
    );
}
