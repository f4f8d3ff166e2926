import { useEffect, useRef, useState } from "react";
import { Link } from "react-router";
import type { Claim, ClaimLink, EvidenceSpan } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Badge } from "../../kit/Badge";
import { Button } from "../../kit/Button";
import { comeIntoView } from "../../kit/focus";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";
import { evidenceRelations, spanLocations } from "../../labels/claims";
import { AddSource } from "../sources/adding/AddSource";
import { SourceCard } from "../sources/SourceCard";
import { LinkDialog } from "./LinkDialog";

type LinkedProps = {
    link: ClaimLink;
    onEdit: (quote?: string) => void;
    onRemove: () => void;
    isBusy: boolean;
};

function Passage({ span }: { span: EvidenceSpan }) {
    return (
        <blockquote className="claim-quote">
            «{span.quote}» <span className="muted">({spanLocations[span.location]})</span>
        </blockquote>
    );
}

function Linked({ link, onEdit, onRemove, isBusy }: LinkedProps) {
    const { source_id: id, evidence_span_id: spanId, relation } = link;
    const source = useMethod("store.source", { id }, { changes: ["source"] });
    const span = useMethod("store.evidence_span", spanId ? { id: spanId } : null, {
        changes: ["evidence_span"],
    });
    const title = source.data?.title || "la fuente";
    const edit = spanId ? "Cambiar…" : "Añadir pasaje…";
    return (
        <li>
            <p>
                <Badge tone={relation === "CONTRADICTS" ? "warn" : "outline"}>
                    {evidenceRelations[relation]}
                </Badge>
            </p>
            {source.data ? (
                <SourceCard compact source={source.data} />
            ) : source.error ? (
                <Notice
                    tone="warn"
                    role="none"
                    title="Esta fuente ya no está en tu biblioteca"
                    body="Quítala, o vuelve a importarla y enlázala de nuevo."
                />
            ) : (
                <p className="muted">Cargando la fuente…</p>
            )}
            {span.data && <Passage span={span.data} />}
            <div className="vm-row">
                {source.data && (
                    <>
                        <Button
                            size="sm"
                            aria-label={`${edit} ${title}`}
                            disabled={spanId !== null && span.isPending}
                            onClick={() => onEdit(span.data?.quote)}
                        >
                            {edit}
                        </Button>
                        <Link to={addresses.source(id)}>Ver ficha</Link>
                    </>
                )}
                <Button decides size="sm" aria-label={`Quitar ${title}`} busy={isBusy} onClick={onRemove}>
                    Quitar
                </Button>
            </div>
        </li>
    );
}

type Chosen = { source: string; link?: ClaimLink; quote?: string };

type Props = { claim: Claim; onChange: (claim: Claim) => void; onRemoved: (source: string) => void };

// The sources that a claim rests on.
export function Links({ claim, onChange, onRemoved }: Props) {
    const { id, links } = claim;
    const [isAdding, setIsAdding] = useState(false);
    const [chosen, setChosen] = useState<Chosen | null>(null);
    const add = useRef<HTMLButtonElement>(null);
    // What is then found in the claim stands above, and would push the button out of sight.
    // biome-ignore lint/correctness/useExhaustiveDependencies: it says when something else is found
    useEffect(() => {
        if (document.activeElement === add.current) comeIntoView(add.current);
    }, [claim]);
    const unlink = useAction(async (source: string) => {
        // The button goes with its source.
        add.current?.focus();
        const changed = await rpc("evidence.claim_unlink", { claim_id: id, source_id: source });
        onRemoved(source);
        onChange(changed);
    });
    return (
        <section>
            <h4>Fuentes</h4>
            {links.length > 0 && (
                <ul className="claim-links" aria-label="Fuentes enlazadas">
                    {links.map((link) => (
                        <Linked
                            key={link.source_id}
                            link={link}
                            isBusy={unlink.busy}
                            onEdit={(quote) => setChosen({ source: link.source_id, link, quote })}
                            onRemove={() => unlink.run(link.source_id)}
                        />
                    ))}
                </ul>
            )}
            <Button ref={add} icon="link" onClick={() => setIsAdding(true)}>
                Enlazar una fuente
            </Button>
            {isAdding && (
                <AddSource
                    tab="biblioteca"
                    linked={links.map((link) => link.source_id)}
                    onPick={(source) => setChosen({ source: source.id })}
                    onClose={() => setIsAdding(false)}
                />
            )}
            {chosen && !isAdding && (
                <LinkDialog
                    claim={claim}
                    source={chosen.source}
                    relation={chosen.link?.relation}
                    quote={chosen.quote}
                    onLinked={onChange}
                    onClose={() => setChosen(null)}
                />
            )}
        </section>
    );
}
