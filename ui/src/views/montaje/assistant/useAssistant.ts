import type { AssistantProposal, AssistantRunResult } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useAiRequest } from "../../../hooks/useAiRequest";
import { useProposed } from "../../../hooks/useProposed";
import { whileWanted } from "../../../hooks/whileWanted";
import { count } from "../../../kit/format";
import { say } from "../../../kit/say";
import type { OpenList } from "../editing/openList";

export type Decision = "pending" | "accepted" | "rejected";

type Work = { kind: "ia" | "reglas"; stop: AbortController };

// An answer was paid for, and what was accepted is looked at elsewhere: all of it lasts as long as the piece is open,
// whether or not anybody shows it.
type Proposed = {
    work: Work | null;
    // Why no AI can be asked.
    unavailable: string | null;
    result: AssistantRunResult | null;
    // What an AI has proposed before that, and nobody has decided on.
    earlier: AssistantProposal[];
    rejected: string[];
    // What was accepted at once is one step of the list.
    accepted: { step: string; ids: string[] }[];
};

const nothing: Proposed = {
    work: null,
    unavailable: null,
    result: null,
    earlier: [],
    rejected: [],
    accepted: [],
};

// Of what an AI was paid for.
function undecidedOf({ result, earlier, rejected, accepted }: Proposed) {
    const decided = [...rejected, ...accepted.flatMap(({ ids }) => ids)];
    const paid = result?.mode === "AI" ? result.proposals : [];
    return [...paid, ...earlier].filter(({ id }) => !decided.includes(id));
}

const amount = (proposals: number) => count(proposals, "propuesta", "propuestas");

// What the assistant has proposed for the open list, and what the user has decided.
export function useAssistant(open: OpenList) {
    const { id } = open.list;
    const [proposed, change] = useProposed(
        `asistente ${id}`,
        nothing,
        (last) => undecidedOf(last).length > 0,
    );
    const { work, rejected, accepted } = proposed;
    const done = accepted.filter(({ step }) => !open.isUndone(step));

    async function propose(
        kind: Work["kind"],
        ask: (stop: AbortSignal) => Promise<AssistantRunResult | undefined>,
    ) {
        const started: Work = { kind, stop: new AbortController() };
        change((last) => ({ ...last, work: started, unavailable: null }));
        try {
            const answer = await whileWanted(started.stop.signal, ask(started.stop.signal));
            if (!answer) return;
            change((last) => {
                const earlier = undecidedOf(last);
                return { ...last, result: answer, earlier, rejected: [], accepted: [] };
            });
            say(amount(answer.proposals.length));
        } finally {
            change((last) => (last.work === started ? { ...last, work: null } : last));
        }
    }

    const request = useAiRequest(
        `asistente ${id}`,
        async (stop: AbortSignal) => {
            // It reads the list as it is stored.
            await open.save();
            const { pending, reason } = await rpc("media.assistant_prepare", { edl_id: id });
            if (!pending && !stop.aborted)
                change((last) => ({
                    ...last,
                    unavailable: reason ?? "El asistente con IA no está disponible.",
                }));
            return pending;
        },
        (token) => rpc("media.assistant_run", { token }),
        { canAllowProject: true },
    );
    const askRules = useAction(() =>
        propose("reglas", async () => {
            await open.save();
            return rpc("media.assistant_offline", { edl_id: id });
        }),
    );

    const accept = useAction(async (chosen: AssistantProposal[]) => {
        const step = crypto.randomUUID();
        await open.save();
        await rpc("media.edl_keep", { edl_id: id, summary: "Antes de los cambios del asistente" });
        await open.rework(async (edl) => {
            const answer = await rpc("media.assistant_apply", { edl, proposals: chosen });
            for (const { summary, reason } of answer.skipped)
                notify.warn("No se ha podido aplicar", `${summary}: ${reason}`);
            const [first, ...others] = answer.applied;
            if (!first) return null;
            change((last) => ({
                ...last,
                accepted: [...last.accepted, { step, ids: answer.applied }],
            }));
            const what =
                others.length > 0
                    ? `${amount(answer.applied.length)} aceptadas`
                    : (chosen.find((proposal) => proposal.id === first)?.summary ?? "propuesta aceptada");
            say(`Aceptado: ${what}`);
            return { label: `Asistente: ${what}`, value: answer.edl };
        }, step);
    });

    function undo() {
        if (open.lastField === done.at(-1)?.step && open.undo) return open.undo();
        notify.warn(
            "Has editado después de aceptar",
            "Usa Deshacer del editor (Ctrl+Z) para volver atrás paso a paso.",
        );
    }

    return {
        ...proposed,
        isBusy: work !== null || open.busy || accept.busy,
        decisionOf(proposal: string): Decision {
            if (done.some(({ ids }) => ids.includes(proposal))) return "accepted";
            return rejected.includes(proposal) ? "rejected" : "pending";
        },
        askAi: () =>
            propose("ia", (stop) => {
                stop.addEventListener("abort", request.cancel);
                return request.run(stop);
            }),
        askRules: askRules.run,
        cancel() {
            work?.stop.abort();
            change((last) => ({ ...last, work: null }));
        },
        accept: accept.run,
        reject: (proposal: string) => change((last) => ({ ...last, rejected: [...last.rejected, proposal] })),
        restore: (proposal: string) =>
            change((last) => ({ ...last, rejected: last.rejected.filter((other) => other !== proposal) })),
        undo: done.length > 0 ? undo : null,
    };
}

export type AssistantState = ReturnType<typeof useAssistant>;
