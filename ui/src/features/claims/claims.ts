import type { Claim, ReviewFinding } from "../../api/contracts";
import { queries } from "../../hooks/queries";
import { useMethod } from "../../hooks/useMethod";

export type ClaimScope = { piece_id: string } | { script_id: string };

export const idOf = (scope: ClaimScope) => ("piece_id" in scope ? scope.piece_id : scope.script_id);

// The claims of a script or a piece. What a method has made of one shows at once, and what comes next is decided by it.
export function useClaims(scope: ClaimScope) {
    const list = useMethod("evidence.claims_list", scope, { changes: ["claim"] });
    const put = (change: (claims: Claim[]) => Claim[]) =>
        queries.setQueryData<Claim[]>(["evidence.claims_list", scope], (claims) => claims && change(claims));
    return {
        list,
        replaceAll: (claims: Claim[]) => put(() => claims),
        add: (claim: Claim) => put((claims) => [...claims.filter(({ id }) => id !== claim.id), claim]),
        change: (claim: Claim) => put((claims) => claims.map((one) => (one.id === claim.id ? claim : one))),
        remove: (id: string) => put((claims) => claims.filter((claim) => claim.id !== id)),
    };
}

// A person has confirmed it, and nothing has changed since.
export const isConfirmed = ({ status }: Claim) => status === "VERIFICADO";

// The text has changed, and no longer says it like this.
export const isGone = ({ findings }: Claim) => findings.some(({ rule }) => rule === "CLAIM_TEXT_CHANGED");

// Only a new confirmation settles that something has changed since the last one.
const isObstacle = ({ resolved, severity, rule }: ReviewFinding) =>
    !resolved && severity !== "INFO" && rule !== "DEPENDENCY_CHANGED";

export const obstaclesOf = ({ findings }: Claim) => findings.filter(isObstacle);

// These end with their cause, and with nothing else.
const causes = ["DEPENDENCY_CHANGED", "CLAIM_TEXT_CHANGED", "NO_EVIDENCE"];

export const canResolve = ({ severity, rule }: ReviewFinding) =>
    severity === "REVIEW" && !causes.includes(rule);
