import type { EditorialAiKind, EditorialAiPrepareArgs, EditorialAiResult } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { tellMemory } from "../../features/writing/memory";
import { useAiRequest } from "../../hooks/useAiRequest";
import { useMethod } from "../../hooks/useMethod";
import { type Desk, useDesk } from "./desk";

export type Answer<Kind extends EditorialAiKind> = Extract<EditorialAiResult, { type: Kind }>;

type Asked = Omit<EditorialAiPrepareArgs, "kind" | "script_id" | "source_ids"> & { source_ids?: string[] };

// Asks an AI for one kind of proposal. What the backend reads of the script is stored first.
export function useScriptAi<Kind extends EditorialAiKind>(
    kind: Kind,
    { script, flush }: Pick<Desk, "script" | "flush">,
) {
    const status = useMethod("editorial.ai_status", {}, { changes: ["connection", "ai_provider"] }).data;
    const task = status?.tasks.find((other) => other.kind === kind);
    const request = useAiRequest(
        `${kind} ${script.id}`,
        async (asked: Asked) => {
            await flush();
            return rpc("editorial.ai_prepare", { source_ids: [], ...asked, kind, script_id: script.id });
        },
        (token) => rpc("editorial.ai_run", { token }) as Promise<Answer<Kind>>,
    );
    return {
        isOffered: Boolean(status?.available && task?.available),
        // Why there is none, and what can be done without.
        note: status && (task?.note ?? (status.available ? null : status.note)),
        busy: request.busy,
        ask: request.run,
        answers: request.answers,
    };
}

type Decision = { accepted: boolean; type: string; before: string; after?: string };

// Tells the editorial memory what the author thinks of a proposal for this script.
export function useDecisions() {
    const { id, line_id } = useDesk().script;
    return ({ type, ...decision }: Decision) =>
        tellMemory({ ...decision, subject_type: type, subject_id: id, line_id });
}
