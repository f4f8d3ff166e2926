import { useNavigate, useSearchParams } from "react-router";
import type { AddressKeys, ViewName } from "../labels/addresses";

// What the address asks of a view, such as "?guion=4711", and how the view changes that:
//
//     const address = useAddress("escritorio");
//     const id = address.get("guion");
//     address.put({ guion: null });
//
// So it is there again after a reload and on the way back. What isn't named stays, null goes. A change that replaces
// the last address is no step back.
export function useAddress<View extends ViewName>(view: View) {
    const [search] = useSearchParams();
    const navigate = useNavigate();

    function put(
        values: { [Key in AddressKeys[View]]?: string | null },
        { replace = false }: { replace?: boolean } = {},
    ) {
        const { pathname, search: last } = window.location;
        // What ends after the user has left doesn't lead back here.
        if (pathname.split("/")[1] !== view) return;
        // As it is now, since several may change it at once.
        const next = new URLSearchParams(last);
        for (const [key, value] of Object.entries<string | null | undefined>(values))
            if (value === null) next.delete(key);
            else if (value !== undefined) next.set(key, value);
        if (next.toString() !== last.slice(1)) navigate({ search: next.toString() }, { replace });
    }

    return { get: (key: AddressKeys[View]) => search.get(key), put };
}
