import { useNavigate, useSearchParams } from "react-router";

export const tabs = [
    { value: "propuestas", label: "Propuestas de clip" },
    { value: "transcripcion", label: "Transcripción" },
    { value: "editor", label: "Editor" },
    { value: "exportar", label: "Exportar" },
] as const;

export type Tab = (typeof tabs)[number]["value"];

// What the view shows stands in its address, so that it is there again after a reload and on the way back.
export function useAddress() {
    const [search] = useSearchParams();
    const navigate = useNavigate();
    const piece = search.get("pieza");
    const wanted = tabs.find(({ value }) => value === search.get("vista"))?.value;
    return {
        session: search.get("sesion"),
        piece,
        tab: wanted ?? (piece ? "editor" : "propuestas"),
        open({ tab, piece }: { tab?: Tab; piece?: string }) {
            // What ends after the user has left doesn't lead back here.
            if (window.location.pathname !== "/montaje") return;
            const next = new URLSearchParams(window.location.search);
            if (tab) next.set("vista", tab);
            if (piece) next.set("pieza", piece);
            if (next.toString() !== window.location.search.slice(1)) navigate({ search: next.toString() });
        },
    };
}
