import type { PublicationAiPrepareArgs, PublicationAiResult } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { useAiRequest } from "../../../hooks/useAiRequest";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";

export function useAiStatus() {
    return useMethod("editorial.publication_ai_status", {}, { changes: ["connection", "ai_provider"] }).data;
}

// What the author wants to be minded, for all that he asks for.
export function useInstruction(id: string) {
    return useKept(`indicaciones ${id}`, "");
}

export type Proposal = PublicationAiResult;

// What an AI proposes for a publication waits here until the author has decided, wherever he went meanwhile.
export function useAiHelp(id: string, flush: () => Promise<void>) {
    const status = useAiStatus();
    const [instruction] = useInstruction(id);
    const [proposal, setProposal] = useKept<Proposal | null>(`propuesta ${id}`, null);
    const request = useAiRequest(
        async (asked: Omit<PublicationAiPrepareArgs, "piece_id">) => {
            await flush();
            return rpc("editorial.publication_ai_prepare", {
                ...asked,
                piece_id: id,
                instruction: asked.kind === "HOOKS" ? undefined : instruction.trim() || undefined,
            });
        },
        (token) => rpc("editorial.publication_ai_run", { token }),
    );
    return {
        status,
        busy: request.busy,
        proposal,
        dismiss: () => setProposal(null),
        async ask(asked: Omit<PublicationAiPrepareArgs, "piece_id">) {
            const answer = await request.run(asked);
            if (answer) setProposal(answer);
            return answer !== undefined;
        },
    };
}

export type AiHelp = ReturnType<typeof useAiHelp>;
