import { useAddress } from "../../../hooks/useAddress";

// The claim that is worked on stands in the address.
export function useOpenClaim() {
    const { get, put } = useAddress("revision");
    return [get("afirmacion"), (id: string | null) => put({ afirmacion: id }, { replace: true })] as const;
}
