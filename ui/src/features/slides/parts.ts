import type {
    ElementContent,
    NormRect,
    Slide,
    SlideElement,
    SlideFormat,
    TextStyle,
} from "../../api/contracts";
import type { ElementKind } from "./kinds";

// What slides begin with. Everything is born empty: the user brings the content.

const newId = () => crypto.randomUUID();

const PLACEMENT: Record<ElementKind, { y: number; h: number; w?: number }> = {
    TITLE: { y: 0, h: 0.2 },
    TEXT: { y: 0.25, h: 0.3 },
    BULLETS: { y: 0.25, h: 0.5 },
    FIGURE: { y: 0.24, h: 0.6 },
    TABLE: { y: 0.25, h: 0.5 },
    QUOTE: { y: 0.2, h: 0.5 },
    CHART: { y: 0.24, h: 0.62 },
    CALLOUT: { y: 0.6, h: 0.22 },
    BIBLIOGRAPHY: { y: 0, h: 0.9 },
    COI: { y: 0, h: 0.6 },
    SHAPE: { y: 0.4, h: 0.2, w: 0.3 },
};

function newContent(kind: ElementKind, format: SlideFormat): ElementContent {
    const unit = Math.min(format.width, format.height) / 1080;
    const style = (size: number, more: Partial<TextStyle> = {}): TextStyle => ({
        size: Math.max(6, Math.round(size * unit)),
        bold: false,
        align: "LEFT",
        color: null,
        shrink: false,
        ...more,
    });
    const contents: { [Kind in ElementKind]: () => Extract<ElementContent, { type: Kind }> } = {
        TITLE: () => ({ type: "TITLE", text: "", style: style(64, { bold: true }) }),
        TEXT: () => ({ type: "TEXT", text: "", style: style(36) }),
        BULLETS: () => ({ type: "BULLETS", items: [""], ordered: false, style: style(36) }),
        FIGURE: () => ({
            type: "FIGURE",
            image_id: null,
            image_path: null,
            alt: "",
            caption: "",
            fit: "CONTAIN",
        }),
        TABLE: () => ({
            type: "TABLE",
            header: true,
            rows: [1, 2, 3].map(() => ["", "", ""]),
            caption: "",
            style: style(28),
        }),
        QUOTE: () => ({ type: "QUOTE", text: "", attribution: "", source_id: null, style: style(44) }),
        CHART: () => ({
            type: "CHART",
            chart: "BAR",
            title: "",
            categories: [],
            series: [],
            unit: "",
            data_source_note: "",
            source_id: null,
            style: style(26),
        }),
        CALLOUT: () => ({ type: "CALLOUT", label: "", text: "", tone: "ACCENT", style: style(34) }),
        BIBLIOGRAPHY: () => ({
            type: "BIBLIOGRAPHY",
            title: "Referencias",
            source_ids: [],
            style: style(24, { shrink: true }),
        }),
        COI: () => ({
            type: "COI",
            title: "Conflictos de intereses",
            include_all: true,
            conflict_ids: [],
            style: style(28),
        }),
        SHAPE: () => ({ type: "SHAPE", shape: "RECTANGLE", fill: null, stroke: null, stroke_width: 0 }),
    };
    return contents[kind]();
}

function safeArea({ safe }: SlideFormat): NormRect {
    return { x: safe.left, y: safe.top, w: 1 - safe.left - safe.right, h: 1 - safe.top - safe.bottom };
}

const ABOVE_FOOTER = 0.93;
const LEAST_ROOM = 0.15;
const BETWEEN = 0.02;

// A photo or a colour for the whole slide, on which all else stands.
const isBackdrop = ({ w, h }: NormRect) => w > 0.9 && h > 0.9;

type Stretch = { from: number; to: number };

// From top to foot, what lies between the frames.
function gapsBetween(frames: NormRect[], { y, h }: NormRect): Stretch[] {
    const gaps: Stretch[] = [];
    let from = y;
    for (const frame of frames.toSorted((one, other) => one.y - other.y)) {
        gaps.push({ from, to: Math.min(frame.y, y + h) - BETWEEN });
        from = Math.max(from, frame.y + frame.h + BETWEEN);
    }
    return [...gaps, { from, to: y + h * ABOVE_FOOTER }];
}

// At its usual place, or else where most room is left, if it is enough.
function freePlace(usual: NormRect, all: NormRect[], area: NormRect): NormRect | null {
    const taken = all.filter((frame) => !isBackdrop(frame));
    const isTaken = taken.some(({ y, h }) => y < usual.y + usual.h && y + h > usual.y);
    const size = ({ from, to }: Stretch) => to - from;
    const [widest] = gapsBetween(taken, area).sort((one, other) => size(other) - size(one));
    if (!isTaken) return usual;
    if (size(widest) < LEAST_ROOM) return null;
    return { ...usual, y: widest.from, h: Math.min(usual.h, size(widest)) };
}

// Beside the elements that the slide has already, or else beside what they fill.
export function newElement(
    kind: ElementKind,
    format: SlideFormat,
    others: Pick<SlideElement, "frame">[] = [],
    filled: NormRect[] = [],
): SlideElement {
    const area = safeArea(format);
    const { y, h, w = 1 } = PLACEMENT[kind];
    const usual = { x: area.x, y: area.y + y * area.h, w: w * area.w, h: h * area.h };
    const frames = others.map(({ frame }) => frame);
    const free = kind !== "SHAPE" && (freePlace(usual, frames, area) ?? freePlace(usual, filled, area));
    const frame = free || usual;
    return { id: newId(), frame, content: newContent(kind, format), locked: false };
}

type Composition = {
    id: string;
    label: string;
    hint: string;
    // Where in the area above the footer each begins, and how much of it it takes.
    parts: Partial<Record<ElementKind, [number, number]>>;
};

const COVER_TITLE = 1.3;

const compositionOf = (
    id: string,
    label: string,
    hint: string,
    parts: Composition["parts"],
): Composition => ({
    id,
    label,
    hint,
    parts,
});

export const compositions = [
    compositionOf("COVER", "Portada", "Título grande y una línea de contexto", {
        TITLE: [0.28, 0.34],
        TEXT: [0.66, 0.2],
    }),
    compositionOf("TITLE_TEXT", "Título y texto", "Una idea explicada", {
        TITLE: [0, 0.2],
        TEXT: [0.24, 0.72],
    }),
    compositionOf("BULLETS", "Título y viñetas", "Lista breve de puntos", {
        TITLE: [0, 0.2],
        BULLETS: [0.24, 0.72],
    }),
    compositionOf("FIGURE", "Figura con pie", "Imagen con licencia y pie", {
        TITLE: [0, 0.18],
        FIGURE: [0.21, 0.77],
    }),
    compositionOf("TABLE", "Tabla", "Datos en filas y columnas", { TITLE: [0, 0.18], TABLE: [0.22, 0.74] }),
    compositionOf("CHART", "Gráfico", "Solo con datos que introduzcas tú", {
        TITLE: [0, 0.18],
        CHART: [0.21, 0.77],
    }),
    compositionOf("QUOTE", "Cita", "Frase literal con su fuente", { QUOTE: [0.14, 0.7] }),
    compositionOf("CALLOUT", "Mensaje clave", "Texto y llamada destacada", {
        TITLE: [0, 0.2],
        TEXT: [0.24, 0.4],
        CALLOUT: [0.7, 0.26],
    }),
    compositionOf("BIBLIOGRAPHY", "Bibliografía", "Referencias de tu biblioteca de fuentes", {
        BIBLIOGRAPHY: [0, 0.98],
    }),
    compositionOf("COI", "Conflictos de intereses", "Declaración desde tu perfil", { COI: [0, 0.8] }),
    compositionOf("BLANK", "En blanco", "Empieza desde cero", {}),
];

export function newSlide({ id, label, parts }: Composition, format: SlideFormat): Slide {
    const { x, y, w, h } = safeArea(format);
    const elements = Object.entries(parts).map(([kind, [from, part]]) => {
        const element = newElement(kind as ElementKind, format);
        element.frame = { x, y: y + ABOVE_FOOTER * h * from, w, h: ABOVE_FOOTER * h * part };
        if (id === "COVER" && element.content.type === "TITLE")
            element.content.style.size = Math.round(element.content.style.size * COVER_TITLE);
        return element;
    });
    return { id: newId(), name: label, background: null, elements, notes: "", hidden: false };
}

const NEXT_TO = 0.02;

export const copyOfElement = (element: SlideElement): SlideElement => ({
    ...element,
    id: newId(),
    frame: { ...element.frame, x: element.frame.x + NEXT_TO, y: element.frame.y + NEXT_TO },
});

export const copyOfSlide = (slide: Slide): Slide => ({
    ...slide,
    id: newId(),
    name: `${slide.name} (copia)`,
    elements: slide.elements.map((element) => ({ ...element, id: newId() })),
});
