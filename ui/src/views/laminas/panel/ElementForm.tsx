import type { ElementContent, NormRect, SlideElement } from "../../../api/contracts";
import { type ElementKind, elementKinds } from "../../../features/slides/kinds";
import { Button } from "../../../kit/Button";
import { NumberField } from "../../../kit/NumberField";
import { Section } from "../../../kit/Section";
import { Switch } from "../../../kit/Toggle";
import { useEditor } from "../editing/editor";
import { lengths, room } from "../editing/frames";
import { BulletsForm } from "./BulletsForm";
import { ChartForm } from "./ChartForm";
import { FigureForm } from "./FigureForm";
import { type FormOf, StyleFields } from "./fields";
import { ShapeForm } from "./ShapeForm";
import { BibliographyForm, ConflictsForm } from "./sources";
import { TableForm } from "./TableForm";
import { CalloutForm, QuoteForm, TextForm, TitleForm } from "./textForms";

const forms: { [Kind in ElementKind]: React.ComponentType<FormOf<Kind>> } = {
    TITLE: TitleForm,
    TEXT: TextForm,
    BULLETS: BulletsForm,
    FIGURE: FigureForm,
    TABLE: TableForm,
    QUOTE: QuoteForm,
    CHART: ChartForm,
    CALLOUT: CalloutForm,
    BIBLIOGRAPHY: BibliographyForm,
    COI: ConflictsForm,
    SHAPE: ShapeForm,
};

const canBeBold: ElementKind[] = ["TEXT", "BULLETS", "CALLOUT"];
// Lists, tables and charts always begin at the left.
const canBeAligned: ElementKind[] = ["TITLE", "TEXT", "QUOTE", "CALLOUT"];

const sides: { name: keyof NormRect; label: string }[] = [
    { name: "x", label: "X" },
    { name: "y", label: "Y" },
    { name: "w", label: "Ancho" },
    { name: "h", label: "Alto" },
];

// In hundredths of the slide, as they are shown.
const shown = (value: number) => Math.round(value * 1000) / 10;

function PlaceFields({ element: { id, frame, locked } }: { element: SlideElement }) {
    const { setFrame, changeElement } = useEditor();
    const limits = { x: room.places(frame.w), y: room.places(frame.h), w: lengths, h: lengths };
    return (
        <Section title="Posición y tamaño (% de la lámina)">
            <div className="panel-place">
                {sides.map(({ name, label }) => (
                    <NumberField
                        key={name}
                        label={label}
                        step={0.5}
                        min={shown(limits[name][0])}
                        max={shown(limits[name][1])}
                        value={shown(frame[name])}
                        onChange={(value) => setFrame(id, { ...frame, [name]: value / 100 })}
                    />
                ))}
            </div>
            <Switch
                label="Bloquear posición"
                checked={locked}
                onCheckedChange={(next) => changeElement(id, "Bloquear posición", { locked: next })}
            />
        </Section>
    );
}

export function ElementForm({ element }: { element: SlideElement }) {
    const { deck, changeElement, duplicateElement, removeElement } = useEditor();
    const { id, content } = element;
    const { accent_text, text } = deck.theme;
    const isAccent = content.type === "CALLOUT" && content.tone === "ACCENT";
    const Form = forms[content.type] as React.ComponentType<{
        content: ElementContent;
        change: (label: string, fields: Partial<ElementContent>, place?: string) => void;
    }>;
    const change = (label: string, fields: object, place?: string) =>
        changeElement(
            id,
            label,
            (last) => ({ ...last, content: { ...last.content, ...fields } as ElementContent }),
            place,
        );
    return (
        <>
            <Section title={elementKinds[content.type].label}>
                <Form content={content} change={change} />
            </Section>
            {"style" in content && (
                <Section title="Aspecto del texto">
                    <StyleFields
                        style={content.style}
                        inherited={isAccent ? accent_text : text}
                        canBeBold={canBeBold.includes(content.type)}
                        canBeAligned={canBeAligned.includes(content.type)}
                        onChange={(fields, place) =>
                            change(
                                "Cambiar aspecto del texto",
                                { style: { ...content.style, ...fields } },
                                place,
                            )
                        }
                    />
                </Section>
            )}
            <PlaceFields element={element} />
            <Section title="Componente">
                <div className="vm-row">
                    <Button icon="copy" onClick={duplicateElement}>
                        Duplicar
                    </Button>
                    <Button icon="trash" variant="danger" onClick={() => removeElement(id)}>
                        Eliminar componente
                    </Button>
                </div>
            </Section>
        </>
    );
}
