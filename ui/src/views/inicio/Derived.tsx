import { useEffect, useRef, useState } from "react";
import { Link } from "react-router";
import type { DerivedPlan, DerivedProposal } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { Dialog } from "../../kit/Dialog";
import { comeIntoView, focusNextEntry } from "../../kit/focus";
import { count, formatDuration } from "../../kit/format";
import { Icon } from "../../kit/Icon";
import { Notice } from "../../kit/Notice";
import { Spinner } from "../../kit/Progress";
import { addresses } from "../../labels/addresses";
import { pieceKinds } from "../../labels/pieces";

const MOST_PARTS = 4;

const placeOf = ({ provenance }: DerivedProposal) =>
    provenance
        .map(({ range }) => `${formatDuration(range.start_ns)}–${formatDuration(range.end_ns)}`)
        .join(", ");

type ItemProps = {
    proposal: DerivedProposal;
    isChosen: boolean;
    onToggle: () => void;
    onDiscard: () => void;
};

function Proposal({ proposal, isChosen, onToggle, onDiscard }: ItemProps) {
    const { kind, title, body, source_ids: sources, claim_ids: claims, char_limit: limit } = proposal;
    const facts = [
        placeOf(proposal),
        count(sources.length, "fuente", "fuentes"),
        count(claims.length, "afirmación", "afirmaciones"),
        limit && `límite ${limit} caracteres`,
    ];
    return (
        <li>
            <label className="derived-choice">
                <input
                    type="checkbox"
                    aria-label={`Seleccionar: ${title}`}
                    checked={isChosen}
                    onChange={onToggle}
                />
                <Icon name={pieceKinds[kind].icon} /> {pieceKinds[kind].label} <strong>{title}</strong>
            </label>
            <p className="muted">
                {facts.filter(Boolean).join(" · ")}{" "}
                {proposal.coi_statements.length > 0 && (
                    <Badge tone="accent">Lleva declaración de conflicto de intereses</Badge>
                )}
            </p>
            {body.slice(0, MOST_PARTS).map((part) => (
                <p key={part} className="derived-part">
                    {part}
                </p>
            ))}
            {body.length > MOST_PARTS && <p className="muted">… y {body.length - MOST_PARTS} más</p>}
            <p className="vm-section__help">{proposal.rationale}</p>
            {proposal.uncertainty_statements.length > 0 && (
                <p>
                    Frases de incertidumbre del pasaje que debes conservar:{" "}
                    {proposal.uncertainty_statements.map((sentence) => `«${sentence}»`).join(" ")}
                </p>
            )}
            {proposal.warnings.map((warning) => (
                <p key={warning} className="derived-warning">
                    <Icon name="triangle" size={14} /> {warning}
                </p>
            ))}
            <Button
                decides
                size="sm"
                variant="ghost"
                onClick={({ currentTarget }) => {
                    focusNextEntry(currentTarget);
                    onDiscard();
                }}
            >
                Descartar propuesta
            </Button>
        </li>
    );
}

// The work goes on there.
function goToMade(section: HTMLElement | null) {
    comeIntoView(section);
    section?.querySelector("a")?.focus({ preventScroll: true });
}

type Props = { session: string; onClose: () => void };

// What one recording gives, in the words that were said. Each plan has proposals of its own, so it is made only when the
// dialog opens and after pieces were made.
export function Derived({ session, onClose }: Props) {
    const [plan, setPlan] = useState<DerivedPlan | null>(null);
    const [chosen, setChosen] = useState<string[]>([]);
    // Whoever has just made pieces sees where they are.
    const [hasMade, setHasMade] = useState(false);
    const load = useAction(
        async () => {
            setPlan(await rpc("library.onetake_plan", { session_id: session }));
            setChosen([]);
        },
        { quiet: true },
    );
    const hasBegun = useRef(false);
    useEffect(() => {
        if (!hasBegun.current) void load.run();
        hasBegun.current = true;
    });
    const accept = useAction(async () => {
        const { pieces } = await rpc("library.onetake_accept", { session_id: session, proposal_ids: chosen });
        notify.ok(
            pieces.length === 1 ? "Pieza creada" : `${pieces.length} piezas creadas`,
            "Quedan enlazadas a la sesión, sin aprobar. Pásalas por Revisión antes de exportar.",
        );
        setHasMade(true);
        await load.run();
    });
    const discard = useAction(async (id: string) => {
        await rpc("library.onetake_discard", { id });
        setPlan((last) => last && { ...last, proposals: last.proposals.filter((other) => other.id !== id) });
        setChosen((last) => last.filter((other) => other !== id));
    });
    const toggle = (id: string) =>
        setChosen((last) => (last.includes(id) ? last.filter((other) => other !== id) : [...last, id]));
    const open = plan?.proposals.filter(({ status }) => status === "PROPOSED") ?? [];
    const made = plan?.proposals.filter(({ status }) => status === "ACCEPTED") ?? [];
    return (
        <Dialog
            open
            wide
            title={plan ? `Piezas derivadas de «${plan.session_title}»` : "Piezas derivadas"}
            onClose={onClose}
            footer={
                <>
                    <Button onClick={onClose}>Cerrar</Button>
                    <Button
                        variant="primary"
                        busy={accept.busy}
                        disabled={chosen.length === 0}
                        onClick={() => accept.run()}
                    >
                        {chosen.length === 0
                            ? "Elige propuestas"
                            : `Crear ${count(chosen.length, "pieza", "piezas")}`}
                    </Button>
                </>
            }
        >
            <div className="vm-stack">
                {load.error && (
                    <Notice tone="warn" title={load.error.message} recovery={load.error.recovery} />
                )}
                {!plan && !load.error && <Spinner label="Leyendo la sesión…" />}
                {plan && (
                    <>
                        <p>
                            Son propuestas, no cuotas: solo aparece lo que la sesión permite. El texto son
                            extractos literales de tu transcripción, recortados por frases; nada se inventa y
                            nada se publica.
                        </p>
                        {plan.notes.map((note) => (
                            <Notice key={note} title={note} />
                        ))}
                        {open.length + made.length === 0 && (
                            <Notice
                                title="Todavía no hay propuestas"
                                body={
                                    plan.has_transcript
                                        ? "La transcripción no tiene pasajes con contenido suficiente."
                                        : "Monta la sesión para obtener la transcripción y las propuestas de clip."
                                }
                            />
                        )}
                        <ul className="derived-list" aria-label="Propuestas">
                            {open.map((proposal) => (
                                <Proposal
                                    key={proposal.id}
                                    proposal={proposal}
                                    isChosen={chosen.includes(proposal.id)}
                                    onToggle={() => toggle(proposal.id)}
                                    onDiscard={() => discard.run(proposal.id)}
                                />
                            ))}
                        </ul>
                        {made.length > 0 && (
                            <section
                                aria-label="Ya creadas"
                                key={made.length}
                                ref={hasMade ? goToMade : undefined}
                            >
                                <h3>Ya creadas</h3>
                                <ul>
                                    {made.map((proposal) => (
                                        <li key={proposal.id}>
                                            {proposal.title}{" "}
                                            <span className="muted">
                                                {pieceKinds[proposal.kind].label} · {placeOf(proposal)}
                                            </span>{" "}
                                            {proposal.piece_id && (
                                                <Link
                                                    to={
                                                        pieceKinds[proposal.kind].medium === "video"
                                                            ? addresses.pieceEditing(proposal.piece_id)
                                                            : addresses.publication(proposal.piece_id)
                                                    }
                                                >
                                                    Abrir pieza
                                                </Link>
                                            )}
                                        </li>
                                    ))}
                                </ul>
                            </section>
                        )}
                    </>
                )}
            </div>
        </Dialog>
    );
}
