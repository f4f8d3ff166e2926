import { useState } from "react";
import { Link } from "react-router";
import type { GuardianAlert } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useGuardianStanding } from "../../../features/guardian/standing";
import { insteadOf } from "../../../hooks/merge";
import { useAction } from "../../../hooks/useAction";
import { useDraft } from "../../../hooks/useDraft";
import { useMethod } from "../../../hooks/useMethod";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { Input } from "../../../kit/Field";
import { formatDate, formatDatesIn } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";
import { Checkbox } from "../../../kit/Toggle";
import { addresses } from "../../../labels/addresses";
import { alertKinds } from "../../../labels/guardian";
import { pieceKinds, tellApart } from "../../../labels/pieces";

const SHORTEST_REASON = 20;

function Answer({ alert }: { alert: GuardianAlert }) {
    const [note, setNote] = useDraft(`nota ${alert.id}`, "");
    const [isOpen, setIsOpen] = useState(note !== "");
    const [changesConsensus, setChangesConsensus] = useState(false);
    const acknowledge = useAction(async () => {
        await rpc("evidence.alert_ack", { id: alert.id, note, mark_consensus_change: changesConsensus });
        setNote(insteadOf(note, ""));
    });
    if (!isOpen)
        return (
            <div className="vm-row">
                <Button size="sm" aria-label={`Revisar ${alert.title}`} onClick={() => setIsOpen(true)}>
                    Revisar…
                </Button>
            </div>
        );
    return (
        <div className="vm-stack">
            <Input
                label="Nota (qué has decidido)"
                value={note}
                onChange={({ target }) => setNote(target.value)}
            />
            {alert.kind === "NEW_POTENTIALLY_RELEVANT_ARTICLE" && (
                <Checkbox
                    label="Tras leerlo, considero que es un cambio demostrado de consenso"
                    description="Solo tú puedes afirmarlo. Exige una nota que explique en qué te basas (guía, revisión…)."
                    checked={changesConsensus}
                    onCheckedChange={setChangesConsensus}
                />
            )}
            <div className="vm-row">
                <Button
                    decides
                    variant="primary"
                    busy={acknowledge.busy}
                    disabled={changesConsensus && [...note.trim()].length < SHORTEST_REASON}
                    onClick={acknowledge.run}
                >
                    Marcar como revisada
                </Button>
                <Button onClick={() => setIsOpen(false)}>Cancelar</Button>
            </div>
        </div>
    );
}

// Nothing for one that is gone.
function PieceLink({ id, note }: { id: string; note?: string }) {
    const piece = useMethod("store.piece", { id }, { changes: ["piece"] });
    if (!piece.data) return null;
    return (
        <Link to={addresses.pieceReview(id)}>
            Revisar «{piece.data.title}» ({note ?? pieceKinds[piece.data.kind].label})
        </Link>
    );
}

export function AlertCard({ alert }: { alert: GuardianAlert }) {
    const { label, icon } = alertKinds[alert.kind];
    const pieces = alert.affected_piece_ids;
    const open = useGuardianStanding().data?.urgent.find(({ id }) => id === alert.id);
    const notes = tellApart(open?.pieces ?? []);
    return (
        <li className="guardian-alert">
            <Icon name={icon} />
            <div>
                <h3>{alert.title}</h3>
                <p className="muted">
                    {label} · Detectada el {formatDate(alert.detected_at, { time: true })}{" "}
                    {alert.acknowledged && <Badge icon="check">Revisada</Badge>}
                </p>
                <p>{formatDatesIn(alert.explanation)}</p>
                {alert.human_note && <p>Tu nota: {alert.human_note}</p>}
                <div className="vm-row">
                    {pieces.map((id) => (
                        <PieceLink key={id} id={id} note={notes.get(id)} />
                    ))}
                    {alert.new_source_id && (
                        <Link to={addresses.source(alert.new_source_id)}>
                            Ver el artículo en tu biblioteca
                        </Link>
                    )}
                </div>
                {!alert.acknowledged && <Answer alert={alert} />}
            </div>
        </li>
    );
}
