import { useId } from "react";
import type { AssistantProposal, TimeRange } from "../../../api/contracts";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { formatDuration, withCommas } from "../../../kit/format";
import { Icon } from "../../../kit/Icon";
import type { Decision } from "./useAssistant";

type Props = {
    proposal: AssistantProposal;
    place: TimeRange;
    decision: Decision;
    isBusy: boolean;
    onPlay: () => void;
    onAccept: () => void;
    onReject: () => void;
    onRestore: () => void;
};

export function Proposal({
    proposal,
    place,
    decision,
    isBusy,
    onPlay,
    onAccept,
    onReject,
    onRestore,
}: Props) {
    const { id, summary, rationale, params, needs_manual_review: isUnseen } = proposal;
    const summaryId = useId();
    const about = { size: "sm", "aria-describedby": summaryId } as const;
    return (
        <li className="proposal" data-place={id} data-decision={decision} tabIndex={-1}>
            <p id={summaryId}>
                <span className="mono">{formatDuration(place.start_ns, { tenths: true })}</span>{" "}
                {withCommas(summary)}
            </p>
            {rationale && <p className="proposal__note">{rationale}</p>}
            {params.type === "CONTEXT_CARD" && (
                <p className="proposal__note">
                    «{params.body || params.title}» · procede de {params.origin}: «{params.grounded_in}»
                </p>
            )}
            {isUnseen && decision !== "rejected" && (
                <p className="proposal__unseen">
                    <Icon name="eyeOff" size={14} />
                    Propuesto sin ver la imagen: míralo en el tramo antes de darlo por bueno.
                </p>
            )}
            <div className="vm-row">
                <Button {...about} variant="ghost" icon="play" onClick={onPlay}>
                    Ver el tramo
                </Button>
                {decision === "pending" && (
                    <>
                        <Button decides {...about} data-action="accept" disabled={isBusy} onClick={onAccept}>
                            Aceptar
                        </Button>
                        <Button decides {...about} data-action="reject" variant="ghost" onClick={onReject}>
                            Rechazar
                        </Button>
                    </>
                )}
                {decision === "accepted" && (
                    <Badge tone="ok" icon="check">
                        Aceptada
                    </Badge>
                )}
                {decision === "rejected" && (
                    <>
                        <Badge>Rechazada</Badge>
                        <Button {...about} variant="ghost" onClick={onRestore}>
                            Recuperar
                        </Button>
                    </>
                )}
            </div>
        </li>
    );
}
