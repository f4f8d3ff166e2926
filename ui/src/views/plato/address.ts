import { useLocation, useNavigate, useSearchParams } from "react-router";

type Key = "sesion" | "guion" | "preparar";

// What the address asks of the studio, and how that is changed without another step back.
export function useAddress() {
    const [search] = useSearchParams();
    const navigate = useNavigate();
    const { pathname } = useLocation();
    function put(key: Key, value: string | null) {
        // What ends after the user has left doesn't lead back here.
        if (window.location.pathname !== pathname) return;
        // As it is now, since several may change it at once.
        const next = new URLSearchParams(window.location.search);
        if (value === null) next.delete(key);
        else next.set(key, value);
        navigate({ search: next.toString() }, { replace: true });
    }
    return { get: (key: Key) => search.get(key), put };
}
