import { useNavigate, useSearchParams } from "react-router";

// What the address asks of the writing desk: the open script, or that a new one begins with a source.
export function useAddress() {
    const [search] = useSearchParams();
    const navigate = useNavigate();

    function put(values: Record<string, string | null>, replace = false) {
        const next = new URLSearchParams(window.location.search);
        for (const [key, value] of Object.entries(values))
            if (value === null) next.delete(key);
            else next.set(key, value);
        navigate({ search: next.toString() }, { replace });
    }

    return {
        script: search.get("guion"),
        wantsNew: search.get("nuevo") === "1",
        source: search.get("fuente"),
        // One step back leads to the last script, never to the dialog again.
        open: (id: string | null) => put({ guion: id, nuevo: null, fuente: null }, search.has("nuevo")),
        forgetNew: () => put({ nuevo: null, fuente: null }, true),
    };
}
