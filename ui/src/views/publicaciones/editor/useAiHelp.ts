import { useState } from "react";
import type { PublicationAiPrepareArgs, PublicationAiResult } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { isSame } from "../../../hooks/merge";
import { notify } from "../../../hooks/notify";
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

// What an AI proposes for a publication waits here until the author has decided, wherever he went meanwhile. It comes
// before his eyes by itself only if he hasn't written on: his letters would go into its dialog.
export function useAiHelp(id: string, flush: () => Promise<void>, written: () => unknown) {
    const status = useAiStatus();
    const [instruction] = useInstruction(id);
    const [proposal, setProposal] = useKept<Proposal | null>(`propuesta ${id}`, null);
    const [isWaiting, setIsWaiting] = useState(false);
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
        isWaiting: isWaiting && proposal !== null,
        show: () => setIsWaiting(false),
        dismiss: () => setProposal(null),
        async ask(asked: Omit<PublicationAiPrepareArgs, "piece_id">) {
            const before = written();
            const answer = await request.run(asked);
            if (!answer) return false;
            const mustWait = answer.type !== "HOOKS" && !isSame(before, written());
            setIsWaiting(mustWait);
            setProposal(answer);
            if (mustWait)
                notify.info("Hay una propuesta de la IA", "Te espera sobre el texto, sin prisa.", {
                    label: "Ver la propuesta",
                    run: () => setIsWaiting(false),
                });
            return true;
        },
    };
}

export type AiHelp = ReturnType<typeof useAiHelp>;
