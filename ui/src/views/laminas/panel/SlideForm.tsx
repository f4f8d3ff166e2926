import type { Slide } from "../../../api/contracts";
import { elementLabel } from "../../../features/slides/kinds";
import { IconButton } from "../../../kit/Button";
import { Section } from "../../../kit/Section";
import { SortableList } from "../../../kit/Sortable";
import { Switch } from "../../../kit/Toggle";
import { moved, useEditor } from "../editing/editor";
import { TextControl, ThemeColour } from "./fields";

export function SlideForm({ slide }: { slide: Slide }) {
    const { deck, changeSlide, select, removeElement } = useEditor();
    const elements = slide.elements.map((element, index) => ({
        id: element.id,
        label: elementLabel(element, index + 1),
    }));
    return (
        <>
            <Section title="Lámina">
                <TextControl
                    label="Nombre de la lámina"
                    value={slide.name}
                    onChange={(name) => changeSlide("Escribir nombre de la lámina", { name }, "nombre")}
                />
                <ThemeColour
                    label="Fondo de esta lámina"
                    value={slide.background}
                    inherited={deck.theme.background}
                    onChange={(background) => changeSlide("Cambiar fondo", { background }, "fondo")}
                />
                <Switch
                    label="Ocultar al exportar"
                    checked={slide.hidden}
                    onCheckedChange={(hidden) => changeSlide("Ocultar lámina", { hidden })}
                />
                <TextControl
                    label="Notas del orador"
                    hint="Se exportan como notas en el PPTX. También se analizan en busca de datos personales."
                    lines={4}
                    value={slide.notes}
                    onChange={(notes) => changeSlide("Escribir notas", { notes }, "notas")}
                />
            </Section>
            <Section
                title="Orden de lectura"
                help="Es el orden para lectores de pantalla y para los objetos del PPTX. Lo último se pinta encima."
            >
                {elements.length === 0 ? (
                    <p className="muted">Lámina vacía.</p>
                ) : (
                    <SortableList
                        label="Orden de lectura"
                        items={elements}
                        onMove={(id, index) =>
                            changeSlide("Cambiar orden de lectura", (last) => ({
                                ...last,
                                elements: moved(last.elements, id, index),
                            }))
                        }
                    >
                        {({ id, label }) => (
                            <div className="panel-item">
                                <button
                                    type="button"
                                    className="panel-item__name"
                                    onClick={() => select(slide.id, id)}
                                >
                                    {label}
                                </button>
                                <IconButton
                                    decides
                                    size="sm"
                                    icon="x"
                                    label={`Eliminar: ${label}`}
                                    onClick={() => removeElement(id)}
                                />
                            </div>
                        )}
                    </SortableList>
                )}
            </Section>
        </>
    );
}
