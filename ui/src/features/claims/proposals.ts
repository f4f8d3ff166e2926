import { useEffect } from "react";
import type { AiLinkProposal, Claim } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAiRequest } from "../../hooks/useAiRequest";
import { useMethod } from "../../hooks/useMethod";
import { useProposed } from "../../hooks/useProposed";
import { count } from "../../kit/format";
import { type ClaimScope, idOf } from "./claims";

const isSame = (one: AiLinkProposal, other: AiLinkProposal) =>
    one.claim_id === other.claim_id && one.source_id === other.source_id;

// Not once it is linked like this.
const isOpenFor = ({ id, links }: Claim, { claim_id: claim, source_id: source, relation }: AiLinkProposal) =>
    claim === id && !links.some((link) => link.source_id === source && link.relation === relation);

// The sources that an AI has proposed for claims. They wait until each is accepted or discarded, also while the user is
// elsewhere.
export function useProposals(scope: ClaimScope, claims: Claim[] | undefined) {
    const status = useMethod("evidence.ai_status", {}, { changes: ["connection", "ai_provider"] });
    const [proposals, setProposals] = useProposed<AiLinkProposal[]>(
        `fuentes propuestas ${idOf(scope)}`,
        [],
        ({ length }) => length > 0,
    );
    // Those that were accepted, or whose claim has gone, wait for nobody.
    useEffect(() => {
        if (!claims) return;
        const isOpen = (one: AiLinkProposal) => claims.some((claim) => isOpenFor(claim, one));
        setProposals((known) => (known.every(isOpen) ? known : known.filter(isOpen)));
    }, [claims, setProposals]);
    const request = useAiRequest(
        `fuentes ${idOf(scope)}`,
        (sources: string[]) => rpc("evidence.ai_links_prepare", { ...scope, extra_source_ids: sources }),
        (token) => rpc("evidence.ai_links_run", { token }),
    );

    async function ask(sources: string[]) {
        const answer = await request.run(sources);
        if (!answer) return;
        const found = answer.filter((one) => !one.was_removed);
        setProposals((known) => [
            ...known.filter((one) => !found.some((other) => isSame(one, other))),
            ...found,
        ]);
        if (found.length > 0)
            notify.ok(
                count(found.length, "fuente propuesta", "fuentes propuestas"),
                "Están en su afirmación. No se enlaza ninguna hasta que la aceptes.",
            );
        else if (answer.length > 0)
            notify.info(
                "Ninguna fuente nueva",
                "La IA solo ha propuesto fuentes que ya habías quitado de estas frases. Si ahora te sirven, enlázalas tú.",
            );
        else
            notify.info(
                "Ninguna fuente propuesta",
                "La IA no ha encontrado ninguna que corresponda a estas frases.",
            );
    }

    return {
        status: status.data,
        isBusy: request.busy,
        ask,
        of: (claim: Claim) => proposals.filter((one) => isOpenFor(claim, one)),
        drop: (claim: string, source: string) =>
            setProposals((known) =>
                known.filter((one) => one.claim_id !== claim || one.source_id !== source),
            ),
    };
}

export type Proposals = ReturnType<typeof useProposals>;
