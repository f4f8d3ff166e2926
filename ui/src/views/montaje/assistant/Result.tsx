import { useId } from "react";
import type { AssistantRejection, AssistantRunResult } from "../../../api/contracts";
import { Badge } from "../../../kit/Badge";
import { Button } from "../../../kit/Button";
import { Disclosure } from "../../../kit/Disclosure";
import { count, withCommas } from "../../../kit/format";
import type { PlayerControl } from "../../../kit/playerControl";
import { aiTiers } from "../../../labels/ai";
import { labelOf } from "../../../labels/codes";
import type { OpenList } from "../editing/openList";
import { Proposal } from "./Proposal";
import { groups, type ProposalGroup, placeOf } from "./proposals";
import type { AssistantState } from "./useAssistant";
import { useNextFocus } from "./useNextFocus";

const LEAD_IN = 500_000_000;

type Props = { open: OpenList; player: PlayerControl; assistant: AssistantState };

export function Result({ result, ...props }: Props & { result: AssistantRunResult }) {
    const { assistant } = props;
    const { mode, model, rejected, notes } = result;
    const { earlier } = assistant;
    const proposals = [...result.proposals, ...earlier];
    const focus = useNextFocus(assistant.isBusy);
    return (
        <section className="assistant__result" aria-label="Propuestas del asistente">
            <div className="vm-row">
                {mode === "AI" ? (
                    <Badge tone="accent">Con IA · {model ? labelOf(aiTiers, model) : "modelo"}</Badge>
                ) : (
                    <Badge icon="wifiOff">Modo sin conexión · reglas</Badge>
                )}
                <span>
                    {count(proposals.length, "propuesta", "propuestas")}
                    {earlier.length > 0 &&
                        `, ${earlier.length} de ellas de la IA y de antes, que aún no has decidido`}
                </span>
            </div>
            <Button
                decides
                size="sm"
                icon="undo"
                disabled={!assistant.undo}
                onClick={() => assistant.undo?.()}
            >
                Deshacer la última aceptación
            </Button>
            {notes.map((note) => (
                <p className="assistant__hint" key={note}>
                    {note}
                </p>
            ))}
            {proposals.length === 0 && (
                <p>
                    {rejected.length === 0
                        ? "No hay nada que proponer para esta pieza con lo que el asistente conoce de ella."
                        : "Ninguna propuesta ha pasado la validación."}
                </p>
            )}
            <div ref={focus.area}>
                {groups.map((group) => (
                    <Group key={group.id} {...props} {...{ group, focus }} all={proposals} />
                ))}
            </div>
            {rejected.length > 0 && <Rejected all={rejected} />}
        </section>
    );
}

type GroupProps = Props & {
    group: ProposalGroup;
    all: AssistantRunResult["proposals"];
    focus: ReturnType<typeof useNextFocus>;
};

function Group({ open, player, assistant, group, all, focus }: GroupProps) {
    const titleId = useId();
    const { decisionOf, accept, reject, restore, isBusy } = assistant;
    const proposals = all.filter(({ kind }) => group.kinds.includes(kind));
    const pending = proposals.filter(({ id }) => decisionOf(id) === "pending");
    if (proposals.length === 0) return null;
    return (
        <section className="assistant__group" aria-labelledby={titleId} data-place={group.id} tabIndex={-1}>
            <h3 id={titleId}>
                {group.label} ({proposals.length})
            </h3>
            <Button
                decides
                size="sm"
                aria-describedby={titleId}
                data-action="accept-all"
                disabled={isBusy || pending.length === 0}
                onClick={() => {
                    focus.focusAfter(group.id, "accept-all");
                    void accept(pending);
                }}
            >
                Aceptar todas las de este tipo
            </Button>
            <p className="assistant__hint">{group.hint}</p>
            <ul>
                {proposals.map((proposal) => {
                    const { id } = proposal;
                    const place = placeOf(proposal, open.list);
                    return (
                        <Proposal
                            key={id}
                            {...{ proposal, place, isBusy }}
                            decision={decisionOf(id)}
                            onPlay={() =>
                                player.playRange({
                                    start: Math.max(0, place.start_ns - LEAD_IN),
                                    end: place.end_ns,
                                })
                            }
                            onAccept={() => {
                                focus.focusAfter(id, "accept");
                                void accept([proposal]);
                            }}
                            onReject={() => {
                                focus.focusAfter(id, "reject");
                                reject(id);
                            }}
                            onRestore={() => {
                                focus.focusIn(id, "accept");
                                restore(id);
                            }}
                        />
                    );
                })}
            </ul>
        </section>
    );
}

function Rejected({ all }: { all: AssistantRejection[] }) {
    return (
        <Disclosure
            className="assistant__rejected"
            summary={count(
                all.length,
                "propuesta descartada por la validación",
                "propuestas descartadas por la validación",
            )}
        >
            <ul>
                {all.map(({ rule, summary, reason }, index) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: two may be the same, and they never move
                    <li key={index}>
                        <span className="mono">{rule}</span>
                        {summary && ` · ${withCommas(summary)}`}: {reason}
                    </li>
                ))}
            </ul>
        </Disclosure>
    );
}
