import type { HookScore, PublicationAiPrepareArgs, PublicationAiResult } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { isSame } from "../../../hooks/merge";
import { useAiRequest } from "../../../hooks/useAiRequest";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { useNotice } from "../../../hooks/useNotice";
import { useProposed } from "../../../hooks/useProposed";

export function useAiStatus() {
    return useMethod("editorial.publication_ai_status", {}, { changes: ["connection", "ai_provider"] }).data;
}

// What the author wants to be minded, for all that he asks for.
export function useInstruction(id: string) {
    return useKept(`indicaciones ${id}`, "");
}

// What is shown by itself, and decided on.
export type Proposal = Exclude<PublicationAiResult, { type: "HOOKS" }>;

// What an AI proposes for a publication waits here until the author has decided, wherever he went meanwhile: none takes
// the place of another. One comes before his eyes by itself only if he hasn't written on: his letters would go into its
// dialog.
export function useAiHelp(id: string, flush: () => Promise<void>, written: () => unknown) {
    const status = useAiStatus();
    const [instruction] = useInstruction(id);
    const [proposals, setProposals] = useProposed<Proposal[]>(
        `propuestas ${id}`,
        [],
        ({ length }) => length > 0,
    );
    const [openings, setOpenings] = useProposed<HookScore[]>(
        `aperturas de la IA ${id}`,
        [],
        ({ length }) => length > 0,
    );
    const [isAside, setIsAside] = useKept(`propuestas apartadas ${id}`, false);
    const newest = proposals.at(-1);
    const isWaiting = isAside && newest !== undefined;
    // It came while the author was writing, and he hasn't looked at it yet.
    const [isNew, setIsNew] = useKept(`propuesta nueva ${id}`, false);
    const show = () => {
        setIsAside(false);
        setIsNew(false);
    };
    useNotice(
        `propuesta para ${id}`,
        isWaiting && isNew
            ? {
                  tone: "info",
                  title: "Hay una propuesta de la IA",
                  body: "Te espera sobre el texto, sin prisa.",
                  action: { label: "Ver la propuesta", run: show },
              }
            : null,
    );
    const request = useAiRequest(
        `publicación ${id}`,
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
        answers: request.answers,
        proposal: isAside ? undefined : newest,
        isWaiting,
        openings,
        dropOpening: (text: string) => setOpenings((last) => last.filter((other) => other.text !== text)),
        show,
        putAside: () => setIsAside(true),
        // The one that is shown was decided on. Those before it wait until they are asked for.
        dismiss() {
            setProposals((all) => all.filter((other) => other !== newest));
            setIsAside(true);
        },
        async ask(asked: Omit<PublicationAiPrepareArgs, "piece_id">) {
            const before = written();
            const answer = await request.run(asked);
            if (!answer) return false;
            if (answer.type === "HOOKS") {
                const isOther = ({ text }: HookScore) => answer.hooks.every((hook) => hook.text !== text);
                setOpenings((last) => [...answer.hooks, ...last.filter(isOther)]);
                return true;
            }
            const mustWait = !isSame(before, written());
            setIsAside(mustWait);
            setProposals((all) => [...all, answer]);
            setIsNew(mustWait);
            return true;
        },
    };
}

export type AiHelp = ReturnType<typeof useAiHelp>;
