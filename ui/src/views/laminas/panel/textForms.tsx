import type { CalloutTone } from "../../../api/contracts";
import { Segmented } from "../../../kit/Segmented";
import { type FormOf, TextControl } from "./fields";
import { SourceLink } from "./sources";

export function TitleForm({ content, change }: FormOf<"TITLE">) {
    return (
        <TextControl
            label="Título"
            lines={3}
            value={content.text}
            onChange={(text) => change("Escribir título", { text }, "texto")}
        />
    );
}

export function TextForm({ content, change }: FormOf<"TEXT">) {
    return (
        <TextControl
            label="Texto"
            lines={6}
            value={content.text}
            onChange={(text) => change("Escribir texto", { text }, "texto")}
        />
    );
}

export function QuoteForm({ content, change }: FormOf<"QUOTE">) {
    return (
        <>
            <TextControl
                label="Cita literal"
                hint="Escribe solo palabras que realmente estén en la fuente."
                lines={4}
                value={content.text}
                onChange={(text) => change("Escribir cita", { text }, "texto")}
            />
            <TextControl
                label="Atribución"
                value={content.attribution}
                onChange={(attribution) => change("Escribir atribución", { attribution }, "atribución")}
            />
            <SourceLink
                id={content.source_id}
                onChange={(source) => change("Enlazar fuente", { source_id: source })}
            />
        </>
    );
}

const tones: { value: CalloutTone; label: string }[] = [
    { value: "ACCENT", label: "Color de acento" },
    { value: "NEUTRAL", label: "Neutro" },
];

export function CalloutForm({ content, change }: FormOf<"CALLOUT">) {
    return (
        <>
            <TextControl
                label="Mensaje"
                lines={3}
                value={content.text}
                onChange={(text) => change("Escribir mensaje", { text }, "texto")}
            />
            <TextControl
                label="Etiqueta"
                value={content.label}
                onChange={(label) => change("Escribir etiqueta", { label }, "etiqueta")}
            />
            <Segmented
                label="Tono"
                options={tones}
                value={content.tone}
                onChange={(tone) => change("Cambiar tono", { tone })}
            />
        </>
    );
}
