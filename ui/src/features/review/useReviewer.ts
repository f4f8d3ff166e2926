import { useKept } from "../../hooks/useKept";
import { useMethod } from "../../hooks/useMethod";

// The name of whoever answers for something: the user's own, until another is typed.
export function useReviewer(what: string) {
    const [typed, setTyped] = useKept<string | null>(what, null);
    const identity = useMethod("identity.get", {}, { changes: ["identity"] });
    return [typed ?? identity.data?.display_name ?? "", setTyped] as const;
}
