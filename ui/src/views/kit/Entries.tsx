import { useState } from "react";
import { Button } from "../../kit/Button";
import { ColorField } from "../../kit/ColorField";
import { Combobox } from "../../kit/Combobox";
import { DateField } from "../../kit/DateField";
import { FormDialog } from "../../kit/Dialog";
import { DropZone } from "../../kit/DropZone";
import { Input } from "../../kit/Field";
import { NumberField } from "../../kit/NumberField";
import { Panel } from "../../kit/Page";
import { SearchField } from "../../kit/SearchField";
import { TimecodeField } from "../../kit/TimecodeField";

const specialties = [
    "Alergología",
    "Cardiología",
    "Dermatología",
    "Endocrinología",
    "Geriatría",
    "Medicina de familia",
    "Nefrología",
    "Neurología",
    "Oncología",
    "Pediatría",
    "Psiquiatría",
    "Reumatología",
].map((label) => ({ value: label, label }));

const palette = [
    { value: "#f4c542", label: "Amarillo" },
    { value: "#8fb4d9", label: "Azul" },
    { value: "#6fcf97", label: "Verde" },
];

export function Entries() {
    const [specialty, setSpecialty] = useState<string | null>("Nefrología");
    const [amount, setAmount] = useState(2.5);
    const [time, setTime] = useState(65_240_000_000);
    const [day, setDay] = useState<string | null>("2026-03-01");
    const [colour, setColour] = useState("#f4c542");
    const [ownColour, setOwnColour] = useState<string | null>(null);
    const [search, setSearch] = useState("");
    const [files, setFiles] = useState<string[]>([]);
    const [open, setOpen] = useState(false);
    const [name, setName] = useState("");
    return (
        <>
            <Panel title="Valores que se escriben">
                <div className="kit-grid" style={{ "--column": "18rem" } as React.CSSProperties}>
                    <Combobox
                        label="Especialidad"
                        options={specialties}
                        value={specialty}
                        onChange={setSpecialty}
                    />
                    <Combobox
                        label="Desactivado"
                        options={specialties}
                        value={null}
                        onChange={() => {}}
                        disabled
                    />
                    <NumberField
                        label="Tamaño"
                        hint="Con las flechas, de medio en medio."
                        value={amount}
                        min={0}
                        max={20}
                        step={0.5}
                        unit="em"
                        onChange={setAmount}
                    />
                    <TimecodeField label="Entrada" value={time} onChange={setTime} />
                    <DateField label="Publicar el" value={day} onChange={setDay} />
                    <ColorField label="Color" value={colour} swatches={palette} onChange={setColour} />
                    <ColorField
                        label="Color que puede faltar"
                        value={ownColour}
                        inherited={colour}
                        onChange={setOwnColour}
                    />
                    <SearchField label="Buscar una fuente" value={search} onChange={setSearch} />
                </div>
            </Panel>
            <Panel title="Archivos">
                <DropZone
                    label="Suelta aquí un documento"
                    hint={files.length > 0 ? files.join(", ") : "PDF o DOCX"}
                    accept=".pdf,.docx"
                    several
                    onFiles={(chosen) => setFiles(chosen.map((file) => file.name))}
                />
            </Panel>
            <Panel title="Diálogo con un formulario">
                <Button onClick={() => setOpen(true)}>Nuevo proyecto</Button>
                <FormDialog
                    open={open}
                    title="Nuevo proyecto"
                    confirmLabel="Crear proyecto"
                    disabled={!name.trim()}
                    onSubmit={() => setOpen(false)}
                    onClose={() => setOpen(false)}
                >
                    <Input label="Nombre" value={name} onChange={(event) => setName(event.target.value)} />
                    <Combobox
                        label="Especialidad"
                        options={specialties}
                        value={specialty}
                        onChange={setSpecialty}
                    />
                    <DateField label="Empieza el" value={day} onChange={setDay} />
                </FormDialog>
            </Panel>
        </>
    );
}
