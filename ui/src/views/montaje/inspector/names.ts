import type { EdlItem, EdlTrack, MaskEffect, TransitionStyle } from "../../../api/contracts";
import type { IconName } from "../../../kit/icons";

export const effects: Record<MaskEffect, string> = {
    BLUR: "Desenfoque",
    PIXELATE: "Pixelado",
    SOLID: "Bloque opaco",
};

export const transitionStyles: Record<TransitionStyle, string> = {
    FADE: "Fundido de entrada o salida",
    CROSSFADE: "Fundido encadenado",
    DIP_TO_BLACK: "Paso por negro",
};

export const titleStyles: Record<string, string> = {
    TITLE: "Título",
    LOWER_THIRD: "Rótulo inferior",
    END_CARD: "Cierre",
    CONTEXT_CARD: "Tarjeta de contexto",
    CONTEXT_CARD_SIDE: "Tarjeta de contexto lateral",
    CHAPTER: "Capítulo",
    CHAPTER_LABEL: "Capítulo con rótulo",
};

// What an item is called where there is room for it.
export function longName({ kind }: EdlItem, track: EdlTrack): string {
    const unseen = "needs_manual_review" in kind && kind.needs_manual_review ? " (sin revisar)" : "";
    switch (kind.type) {
        case "MEDIA":
            return track.name;
        case "SUBTITLE":
            return `Subtítulo «${kind.text}»${unseen}`;
        case "SUBTITLE_EMPHASIS":
            return `Énfasis en subtítulos: ${kind.words.join(", ")}`;
        case "TITLE":
            return `${titleStyles[kind.style] ?? titleStyles.TITLE} «${kind.text}»`;
        case "CITATION":
            return `Rótulo bibliográfico: ${kind.label}`;
        case "MASK":
            return `Máscara de ${effects[kind.effect].toLowerCase()}${unseen}`;
        case "ZOOM":
            return `Zoom${kind.auto ? " automático" : ""}${unseen}`;
        case "REGION_HIGHLIGHT":
            return `${kind.focus ? "Foco en una región" : "Región resaltada"}${unseen}`;
        case "CURSOR_HIGHLIGHT":
            return "Clics resaltados";
        case "TRANSITION":
            return transitionStyles[kind.style];
        case "IMAGE":
            return "Imagen superpuesta";
        case "MARKER":
            return `Marcador «${kind.label}»`;
    }
}

const kindIcons: Record<EdlItem["kind"]["type"], IconName> = {
    MEDIA: "clapper",
    SUBTITLE: "text",
    SUBTITLE_EMPHASIS: "text",
    TITLE: "text",
    CITATION: "quote",
    MASK: "mask",
    ZOOM: "zoomIn",
    REGION_HIGHLIGHT: "frame",
    CURSOR_HIGHLIGHT: "cursor",
    TRANSITION: "layers",
    IMAGE: "grid",
    MARKER: "flag",
};

export const iconOf = ({ kind }: EdlItem, track: EdlTrack): IconName =>
    track.kind === "AUDIO" ? "volume" : kindIcons[kind.type];
