import { useAddress } from "../../hooks/useAddress";

export const tabs = [
    { value: "propuestas", label: "Propuestas de clip" },
    { value: "transcripcion", label: "Transcripción" },
    { value: "editor", label: "Editor" },
    { value: "exportar", label: "Exportar" },
] as const;

export type Tab = (typeof tabs)[number]["value"];

// The recording, the tab and the piece that the address names.
export function useShown() {
    const { get, put } = useAddress("montaje");
    const piece = get("pieza");
    const wanted = tabs.find(({ value }) => value === get("vista"))?.value;
    return {
        session: get("sesion"),
        piece,
        tab: wanted ?? (piece ? "editor" : "propuestas"),
        show: ({ tab, piece }: { tab?: Tab; piece?: string }) => put({ vista: tab, pieza: piece }),
    };
}
