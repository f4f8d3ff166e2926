import { useState } from "react";
import { Button, type ButtonVariant, type ControlSize, IconButton } from "../../kit/Button";
import { CardChoice } from "../../kit/CardChoice";
import { Choices } from "../../kit/Choices";
import { Input, Range, Select, TextArea } from "../../kit/Field";
import { FileField } from "../../kit/FileField";
import { Icon } from "../../kit/Icon";
import { Panel } from "../../kit/Page";
import { Segmented } from "../../kit/Segmented";
import { TagList } from "../../kit/TagList";
import { Checkbox, Switch } from "../../kit/Toggle";

const variants: ButtonVariant[] = ["secondary", "primary", "ghost", "rec"];
const sizes: ControlSize[] = ["sm", "md", "lg"];

function Buttons() {
    return (
        <Panel title="Botones">
            <div className="vm-stack">
                {variants.map((variant) => (
                    <div className="vm-row" key={variant}>
                        {sizes.map((size) => (
                            <Button key={size} variant={variant} size={size} icon="plus">
                                Añadir fuente
                            </Button>
                        ))}
                        <Button variant={variant}>Guardar</Button>
                        <Button variant={variant} busy>
                            Guardando
                        </Button>
                        <Button variant={variant} disabled>
                            Desactivado
                        </Button>
                        {sizes.map((size) => (
                            <IconButton
                                key={size}
                                variant={variant}
                                size={size}
                                icon="undo"
                                label="Deshacer"
                                shortcut="Ctrl Z"
                            />
                        ))}
                    </div>
                ))}
            </div>
        </Panel>
    );
}

const formats = [
    { value: "vertical", label: "Vertical" },
    { value: "cuadrado", label: "Cuadrado" },
    { value: "apaisado", label: "Apaisado" },
    { value: "panorama", label: "Panorámico", disabled: true },
];

export function Controls() {
    const [format, setFormat] = useState("vertical");
    const [speed, setSpeed] = useState(140);
    const [on, setOn] = useState(true);
    const [tags, setTags] = useState(["hipertensión", "prevención"]);
    const [file, setFile] = useState<File | null>(null);
    const toggles = { checked: on, onCheckedChange: setOn };
    return (
        <>
            <Buttons />
            <Panel title="Campos">
                <div className="kit-grid" style={{ "--column": "20rem" } as React.CSSProperties}>
                    <Input label="Título" placeholder="Sal y tensión arterial" />
                    <Input
                        label="Nombre"
                        defaultValue="Dra. Lucía Ferrer"
                        hint="Así firmas tus contenidos."
                    />
                    <Input label="DOI" defaultValue="10.1000/" error="Falta la segunda parte del DOI." />
                    <Input label="Desactivado" defaultValue="No se puede cambiar" disabled />
                    <Select
                        label="Formato"
                        options={formats}
                        value={format}
                        onChange={(event) => setFormat(event.target.value)}
                    />
                    <Select
                        label="Audiencia"
                        placeholder="Elige una audiencia"
                        defaultValue=""
                        options={formats}
                    />
                    <TextArea label="Gancho" placeholder="Una sola idea, clara, que anuncie de qué va." />
                    <div className="vm-stack">
                        <Range
                            label="Velocidad"
                            value={speed}
                            min={80}
                            max={220}
                            format={(words) => `${words} palabras/min`}
                            onChange={setSpeed}
                        />
                        <Range
                            label="Desactivado"
                            value={40}
                            min={0}
                            max={100}
                            disabled
                            onChange={() => {}}
                        />
                    </div>
                    <TagList label="Temas" items={tags} onChange={setTags} placeholder="Añade un tema" />
                    <FileField label="Documento" accept=".pdf,.docx" file={file} onChange={setFile} />
                </div>
            </Panel>
            <Panel title="Opciones">
                <div className="vm-stack">
                    <Switch
                        {...toggles}
                        label="Modo sin conexión"
                        description="No sale nada de este equipo."
                    />
                    <Switch {...toggles} label="Desactivado" disabled />
                    <Checkbox {...toggles} label="Incluir subtítulos" />
                    <Checkbox {...toggles} label="Desactivado" disabled />
                    <Choices
                        legend="Cómo se transcribe"
                        choices={[
                            { value: "on", label: "En la nube", description: "Necesita conexión." },
                            { value: "off", label: "En este equipo" },
                        ]}
                        value={on ? "on" : "off"}
                        onChange={(value) => setOn(value === "on")}
                    />
                    <Segmented label="Formato" options={formats} value={format} onChange={setFormat} />
                    <CardChoice
                        label="Formato, por su forma"
                        value={format}
                        choices={formats.map(({ value, label, disabled }) => ({
                            value,
                            label,
                            disabled,
                            children: (
                                <>
                                    <Icon name="frame" />
                                    <strong>{label}</strong>
                                </>
                            ),
                        }))}
                        onChange={setFormat}
                    />
                </div>
            </Panel>
        </>
    );
}
