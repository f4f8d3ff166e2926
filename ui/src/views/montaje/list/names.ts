import type { EdlItemKind, TransitionStyle } from "../../../api/contracts";

const transitions: Record<TransitionStyle, string> = {
    FADE: "Fundido",
    CROSSFADE: "Fundido cruzado",
    DIP_TO_BLACK: "Fundido a negro",
};

// What an item is called where there is little room. Pictures and sounds show what they are.
export function shortName(kind: EdlItemKind): string {
    switch (kind.type) {
        case "MEDIA":
            return "";
        case "SUBTITLE":
        case "TITLE":
            return kind.text;
        case "CITATION":
        case "MARKER":
            return kind.label;
        case "SUBTITLE_EMPHASIS":
            return kind.words.join(" · ");
        case "MASK":
            return kind.needs_manual_review ? "Máscara sin revisar" : "Máscara";
        case "ZOOM":
            return "Zoom";
        case "REGION_HIGHLIGHT":
            return kind.focus ? "Foco" : "Resaltado";
        case "CURSOR_HIGHLIGHT":
            return "Clics";
        case "TRANSITION":
            return transitions[kind.style];
        case "IMAGE":
            return "Imagen";
    }
}

// Whether a person still has to look at it.
export function needsReview(kind: EdlItemKind) {
    return "needs_manual_review" in kind && kind.needs_manual_review;
}
