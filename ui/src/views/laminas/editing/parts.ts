import type {
    ElementContent,
    NormRect,
    Slide,
    SlideElement,
    SlideFormat,
    TextStyle,
} from "../../../api/contracts";
import type { ElementKind } from "../../../features/slides/kinds";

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

export function newElement(kind: ElementKind, format: SlideFormat): SlideElement {
    const area = safeArea(format);
    const { y, h, w = 1 } = PLACEMENT[kind];
    const frame = { x: area.x, y: area.y + y * area.h, w: w * area.w, h: h * area.h };
    return { id: newId(), frame, content: newContent(kind, format), locked: false };
}

type Composition = {
    id: string;
    label: string;
    hint: string;
    // Where in the area above the footer each begins, and how much of it it takes.
    parts: [ElementKind, number, number][];
};

const COVER_TITLE = 1.3;
const ABOVE_FOOTER = 0.93;

export const compositions: Composition[] = [
    {
        id: "COVER",
        label: "Portada",
        hint: "Título grande y una línea de contexto",
        parts: [
            ["TITLE", 0.28, 0.34],
            ["TEXT", 0.66, 0.2],
        ],
    },
    {
        id: "TITLE_TEXT",
        label: "Título y texto",
        hint: "Una idea explicada",
        parts: [
            ["TITLE", 0, 0.2],
            ["TEXT", 0.24, 0.72],
        ],
    },
    {
        id: "BULLETS",
        label: "Título y viñetas",
        hint: "Lista breve de puntos",
        parts: [
            ["TITLE", 0, 0.2],
            ["BULLETS", 0.24, 0.72],
        ],
    },
    {
        id: "FIGURE",
        label: "Figura con pie",
        hint: "Imagen con licencia y pie",
        parts: [
            ["TITLE", 0, 0.18],
            ["FIGURE", 0.21, 0.77],
        ],
    },
    {
        id: "TABLE",
        label: "Tabla",
        hint: "Datos en filas y columnas",
        parts: [
            ["TITLE", 0, 0.18],
            ["TABLE", 0.22, 0.74],
        ],
    },
    {
        id: "CHART",
        label: "Gráfico",
        hint: "Solo con datos que introduzcas tú",
        parts: [
            ["TITLE", 0, 0.18],
            ["CHART", 0.21, 0.77],
        ],
    },
    { id: "QUOTE", label: "Cita", hint: "Frase literal con su fuente", parts: [["QUOTE", 0.14, 0.7]] },
    {
        id: "CALLOUT",
        label: "Mensaje clave",
        hint: "Texto y llamada destacada",
        parts: [
            ["TITLE", 0, 0.2],
            ["TEXT", 0.24, 0.4],
            ["CALLOUT", 0.7, 0.26],
        ],
    },
    {
        id: "BIBLIOGRAPHY",
        label: "Bibliografía",
        hint: "Referencias de tu biblioteca de fuentes",
        parts: [["BIBLIOGRAPHY", 0, 0.98]],
    },
    {
        id: "COI",
        label: "Conflictos de intereses",
        hint: "Declaración desde tu perfil",
        parts: [["COI", 0, 0.8]],
    },
    { id: "BLANK", label: "En blanco", hint: "Empieza desde cero", parts: [] },
];

export function newSlide({ id, label, parts }: Composition, format: SlideFormat): Slide {
    const { x, y, w, h } = safeArea(format);
    const elements = parts.map(([kind, from, part]) => {
        const element = newElement(kind, format);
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
