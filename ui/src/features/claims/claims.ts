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

// Whether nobody knows what is said in its recording. Undefined until that is known.
export function useIsUnheard(piece: string | null) {
    return useMethod("evidence.is_unheard", piece === null ? null : { piece_id: piece }, {
        changes: ["piece", "session", "transcript"],
    }).data;
}

// What nobody could search, as a sentence names it.
export function useUnsearched(piece: string | null) {
    const isUnheard = useIsUnheard(piece);
    return piece === null || isUnheard === false ? [] : ["lo que se oye en la grabación"];
}

// A person has confirmed it, and nothing has changed since.
export const isConfirmed = ({ status }: Claim) => status === "VERIFICADO";

// The text has changed, and no longer says it like this.
export const isGone = ({ findings }: Claim) => findings.some(({ rule }) => rule === "CLAIM_TEXT_CHANGED");

// What stands between a claim and its confirmation. The backend asks the same (src/evidence/claims/rules.cpp, whose
// finding_cases.json holds both to it).
export const obstaclesOf = ({ findings }: Pick<Claim, "findings">) =>
    findings.filter(
        ({ resolved, severity, rule }) => !resolved && severity !== "INFO" && rule !== "DEPENDENCY_CHANGED",
    );

const endWithTheirCause = ["DEPENDENCY_CHANGED", "CLAIM_TEXT_CHANGED", "NO_EVIDENCE"];

// Whether a note can settle it, as the backend says too.
export const canBeDismissed = ({ severity, rule }: ReviewFinding) =>
    severity !== "BLOCKING" && !endWithTheirCause.includes(rule);
