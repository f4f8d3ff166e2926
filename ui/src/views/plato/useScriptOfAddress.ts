import { useEffect, useState } from "react";
import { notify } from "../../hooks/notify";
import { useAddress } from "../../hooks/useAddress";
import type { Scripts } from "./useScripts";

// A script that another view sends here, "?guion=4711", is read now, or next while another is being recorded.
export function useScriptOfAddress(scripts: Scripts) {
    const address = useAddress("plato");
    const id = address.get("guion");
    const { refetch } = scripts.summaries;
    // The list may be older than the script.
    const [freshFor, setFreshFor] = useState<string | null>(null);
    useEffect(() => {
        if (id) refetch().then(() => setFreshFor(id));
        else setFreshFor(null);
    }, [id, refetch]);
    const isFresh = id === freshFor;
    // biome-ignore lint/correctness/useExhaustiveDependencies: once for each script
    useEffect(() => {
        if (!id || !isFresh) return;
        if (scripts.find(id)) scripts.choose(id);
        else notify.warn("El guion que ibas a grabar ya no está en el estante.");
        address.put({ guion: null }, { replace: true });
    }, [id, isFresh]);
}
