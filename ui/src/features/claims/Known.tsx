import type { Claim, KnownClaim, KnownPassage } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { count } from "../../kit/format";
import { evidenceRelations } from "../../labels/claims";
import { useReviewer } from "../review/useReviewer";

function Passage({ passage }: { passage: KnownPassage }) {
    const { relation, quote, source_title: title } = passage;
    return (
        <li>
            {quote && <blockquote className="claim-quote">«{quote}»</blockquote>}
            <p className="muted">
                {evidenceRelations[relation]}: {title || "(sin título)"}
            </p>
        </li>
    );
}

function Row({ claim: { text, passages, decisions } }: { claim: KnownClaim }) {
    return (
        <li>
            <div>
                <p>{text}</p>
                {decisions.map(({ finding_id: id, message, note }) => (
                    <p key={id} className="muted">
                        {message} Tu motivo: «{note}»
                    </p>
                ))}
            </div>
            <ul>
                {passages.length === 0 && <li className="muted">Sin fuentes</li>}
                {passages.map((passage) => (
                    <Passage key={passage.source_id} passage={passage} />
                ))}
            </ul>
        </li>
    );
}

type Props = { piece: string; onConfirmed: (claims: Claim[]) => void };

// What the user has confirmed elsewhere with the same evidence. Each sentence stands here whole: whoever confirms them
// together has them before him.
export function Known({ piece, onConfirmed }: Props) {
    const known = useMethod(
        "evidence.claims_known",
        { piece_id: piece },
        { changes: ["claim", "source", "piece", "script"] },
    );
    const [name, setName] = useReviewer();
    const claims = known.data ?? [];
    const places = [...new Set(claims.map(({ place }) => place))];
    const confirm = useAction(async () => {
        const confirmed = await rpc("evidence.claims_known_confirm", { reviewer_name: name, claims });
        onConfirmed(confirmed);
        notify.ok(count(confirmed.length, "afirmación confirmada", "afirmaciones confirmadas"));
    });
    if (claims.length === 0) return null;
    return (
        <section className="claims-known" aria-label="Afirmaciones que ya confirmaste">
            {places.map((place) => (
                <section key={place}>
                    <h4>Confirmadas en «{place}»</h4>
                    <ul>
                        {claims
                            .filter((claim) => claim.place === place)
                            .map((claim) => (
                                <Row key={claim.claim_id} claim={claim} />
                            ))}
                    </ul>
                </section>
            ))}
            <div className="vm-row">
                <Input label="Quién confirma" value={name} onChange={({ target }) => setName(target.value)} />
                <Button
                    decides
                    variant="primary"
                    icon="check"
                    busy={confirm.busy}
                    disabled={!name.trim() || known.isFetching}
                    onClick={() => confirm.run()}
                >
                    {claims.length === 1 ? "Confirmarla aquí" : `Confirmar las ${claims.length} aquí`}
                </Button>
            </div>
        </section>
    );
}
