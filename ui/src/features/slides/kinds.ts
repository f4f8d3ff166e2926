import type { ElementContent, SlideElement } from "../../api/contracts";
import type { IconName } from "../../kit/icons";
import { textsOf } from "./contents";

export type ElementKind = ElementContent["type"];

export const elementKinds: Record<ElementKind, { label: string; icon: IconName }> = {
    TITLE: { label: "Título", icon: "heading" },
    TEXT: { label: "Texto", icon: "paragraph" },
    BULLETS: { label: "Viñetas", icon: "list" },
    FIGURE: { label: "Figura", icon: "image" },
    TABLE: { label: "Tabla", icon: "table" },
    CHART: { label: "Gráfico", icon: "chart" },
    QUOTE: { label: "Cita", icon: "quote" },
    CALLOUT: { label: "Llamada", icon: "callout" },
    BIBLIOGRAPHY: { label: "Bibliografía", icon: "book" },
    COI: { label: "Conflictos de intereses", icon: "handshake" },
    SHAPE: { label: "Forma", icon: "shapes" },
};

const LONGEST = 60;

// "Título 1: Cinco ideas"
export function elementLabel({ content }: SlideElement, position: number) {
    const { label } = elementKinds[content.type];
    const text = textsOf(content)
        .map((part) => part.trim())
        .find((part) => part && part !== label);
    const short = text && text.length > LONGEST ? `${text.slice(0, LONGEST).trimEnd()}…` : text;
    return `${label} ${position}${short ? `: ${short}` : ""}`;
}
