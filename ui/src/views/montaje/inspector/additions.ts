import type {
    EditDecisionList,
    EdlItem,
    EdlItemKind,
    EdlTrackKind,
    Keyframe,
    TimeRange,
} from "../../../api/contracts";
import type { IconName } from "../../../kit/icons";
import { cutsOf } from "../list/arrange";
import { newItem, stretchFrom } from "../list/items";

const SECOND = 1_000_000_000;
const RAMP = 350_000_000;

const key = (at_ns: number, value: number, easing: Keyframe["easing"] = "LINEAR") => ({
    at_ns,
    value,
    easing,
});

// How the author signs what he makes.
export type Author = { name: string; motto: string };

type Kind = (range: TimeRange, author: Author) => EdlItemKind;

const title =
    (style: string, text: string, subtitle: string | null = null): Kind =>
    () => ({ type: "TITLE", style, text, subtitle });

// In at the beginning and out at the end, as the zooms on clicks.
const zoom: Kind = ({ start_ns: start, end_ns: end }) => {
    const out = Math.max(end - RAMP, start + RAMP);
    return {
        type: "ZOOM",
        scale: [
            key(start, 1, "EASE_IN_OUT"),
            key(start + RAMP, 1.6, "HOLD"),
            key(out, 1.6, "EASE_IN_OUT"),
            key(Math.max(end, out + 1), 1),
        ],
        center_x: [key(start, 0.5, "EASE_IN_OUT")],
        center_y: [key(start, 0.5, "EASE_IN_OUT")],
        auto: false,
        needs_manual_review: false,
    };
};

const box = (at: number, place: number, size: number) => ({
    x: [key(at, place)],
    y: [key(at, place)],
    w: [key(at, size)],
    h: [key(at, size)],
});

export type Addition = {
    label: string;
    icon: IconName;
    track: EdlTrackKind;
    make: (list: EditDecisionList, at: number, author: Author) => EdlItem;
};

const lasting =
    (kind: Kind, seconds = 4): Addition["make"] =>
    (list, at, author) => {
        const range = stretchFrom(list, at, seconds * SECOND);
        return newItem(range, kind(range, author));
    };

// At the cut nearest to the play head; the start and the end of the piece fade.
function makeTransition(list: EditDecisionList, at: number) {
    const cuts = [0, ...cutsOf(list), list.duration_ns];
    const nearest = cuts.reduce((best, cut) => (Math.abs(cut - at) < Math.abs(best - at) ? cut : best));
    const isAtEnd = nearest <= 0 || nearest >= list.duration_ns;
    const half = 150_000_000;
    const start = Math.max(
        0,
        Math.min(isAtEnd && nearest > 0 ? nearest - 2 * half : nearest - half, nearest),
    );
    return newItem(
        { start_ns: start, end_ns: Math.min(start + 2 * half, list.duration_ns) },
        { type: "TRANSITION", style: isAtEnd ? "FADE" : "CROSSFADE", duration_ms: 300 },
    );
}

// What a person can put on the timeline. Sources are chosen first, and so not among these.
export const additions: Addition[] = [
    {
        label: "Subtítulo",
        icon: "text",
        track: "SUBTITLES",
        make: lasting(() => ({ type: "SUBTITLE", text: "Nuevo subtítulo" })),
    },
    { label: "Título", icon: "text", track: "TITLES", make: lasting(title("TITLE", "Título")) },
    {
        label: "Rótulo inferior",
        icon: "user",
        track: "TITLES",
        make: lasting((_, { name, motto }) => ({
            type: "TITLE",
            style: "LOWER_THIRD",
            text: name || "Nombre",
            subtitle: motto || "Especialidad",
        })),
    },
    { label: "Cierre", icon: "flag", track: "TITLES", make: lasting(title("END_CARD", "Gracias por verlo")) },
    {
        label: "Tarjeta",
        icon: "slides",
        track: "TITLES",
        make: lasting(title("CONTEXT_CARD", "Contexto", "")),
    },
    { label: "Capítulo", icon: "list", track: "MARKERS", make: lasting(title("CHAPTER", "Capítulo")) },
    { label: "Transición", icon: "layers", track: "TRANSITIONS", make: makeTransition },
    { label: "Zoom", icon: "zoomIn", track: "OVERLAYS", make: lasting(zoom) },
    {
        label: "Región",
        icon: "frame",
        track: "OVERLAYS",
        make: lasting(
            ({ start_ns }) => ({
                type: "REGION_HIGHLIGHT",
                ...box(start_ns, 0.35, 0.3),
                focus: false,
                dim_opacity: 0.55,
                color: null,
                needs_manual_review: false,
            }),
            3,
        ),
    },
    {
        label: "Máscara",
        icon: "mask",
        track: "MASKS",
        make: lasting(({ start_ns }) => ({
            type: "MASK",
            effect: "BLUR",
            ...box(start_ns, 0.4, 0.2),
            strength: 0.8,
            needs_manual_review: true,
            privacy_finding_id: null,
        })),
    },
    {
        label: "Marcador",
        icon: "flag",
        track: "MARKERS",
        make: lasting(() => ({ type: "MARKER", label: "Marcador" })),
    },
];
