import { useState } from "react";
import type { DeckImage, FigureFit } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { sendFile } from "../../../features/files/sendFile";
import { useAction } from "../../../hooks/useAction";
import { Button } from "../../../kit/Button";
import { FormDialog, firstFocus } from "../../../kit/Dialog";
import { Input } from "../../../kit/Field";
import { FileField } from "../../../kit/FileField";
import { oneStop } from "../../../kit/listStops";
import { Notice } from "../../../kit/Notice";
import { Segmented } from "../../../kit/Segmented";
import { useEditor } from "../editing/editor";
import { type FormOf, TextControl } from "./fields";

const fits: { value: FigureFit; label: string }[] = [
    { value: "CONTAIN", label: "Completa (sin recortar)" },
    { value: "COVER", label: "Rellenar la caja (recorta)" },
];

type DialogProps = { onPick: (image: DeckImage) => void; onClose: () => void };

function ImageDialog({ onPick, onClose }: DialogProps) {
    const { deck, resources } = useEditor();
    const [file, setFile] = useState<File | null>(null);
    const [license, setLicense] = useState("");
    const [address, setAddress] = useState("");
    const present = resources.images.filter((image) => image.present);

    const importing = useAction(async () => {
        if (!file) return;
        const image = await sendFile(file, {
            area: "slides",
            begin: () =>
                rpc("slides.image_begin", {
                    deck_id: deck.id,
                    original_name: file.name,
                    license,
                    source_url: address.trim() || undefined,
                }),
            commit: (args) => rpc("slides.image_commit", args),
        });
        await resources.refresh();
        onPick(image);
    });

    return (
        <FormDialog
            open
            wide
            title="Imagen de la figura"
            confirmLabel="Importar imagen"
            busy={importing.busy}
            disabled={!file || !license.trim()}
            onSubmit={() => importing.run()}
            onClose={onClose}
        >
            <FileField
                label="Archivo PNG o JPEG (máx. 25 MB)"
                accept="image/png,image/jpeg"
                file={file}
                onChange={setFile}
            />
            <Input
                label="Licencia o derecho de uso"
                placeholder="Elaboración propia, CC BY 4.0, cedida por…"
                hint="Obligatoria. Se guarda junto a la imagen. No importes imágenes de pacientes ni material sin permiso."
                value={license}
                onChange={({ target }) => setLicense(target.value)}
            />
            <Input
                type="url"
                label="Dirección de origen (opcional)"
                placeholder="https://…"
                value={address}
                onChange={({ target }) => setAddress(target.value)}
            />
            {present.length > 0 && (
                <fieldset>
                    <legend>Ya importadas en este proyecto</legend>
                    <ul ref={oneStop} className="panel-images">
                        {present.map((image) => (
                            <li key={image.id}>
                                <span>
                                    {image.original_name} · {image.width} × {image.height} · {image.license}
                                </span>
                                <Button
                                    size="sm"
                                    aria-label={`Usar ${image.original_name}`}
                                    onClick={() => onPick(image)}
                                >
                                    Usar
                                </Button>
                            </li>
                        ))}
                    </ul>
                </fieldset>
            )}
        </FormDialog>
    );
}

export function FigureForm({ content, change }: FormOf<"FIGURE">) {
    const { images } = useEditor().resources;
    const [isPicking, setIsPicking] = useState(false);
    const image = images.find(({ path }) => path === content.image_path);
    return (
        <>
            {content.image_path ? (
                <p>
                    {image?.original_name ?? "Imagen no disponible"} · licencia: {image?.license ?? "—"}
                </p>
            ) : (
                <Notice title="La figura está vacía. Importa una imagen propia o con licencia; no se usan imágenes de relleno." />
            )}
            <div className="vm-row">
                <Button icon="image" {...firstFocus} onClick={() => setIsPicking(true)}>
                    Importar o elegir imagen
                </Button>
                {content.image_path && (
                    <Button
                        decides
                        onClick={() => change("Quitar imagen", { image_id: null, image_path: null })}
                    >
                        Quitar imagen
                    </Button>
                )}
            </div>
            <TextControl
                label="Texto alternativo"
                hint="Describe la imagen para quien no pueda verla. Se exporta al PPTX."
                lines={3}
                value={content.alt}
                onChange={(alt) => change("Escribir texto alternativo", { alt }, "alternativo")}
            />
            <TextControl
                label="Pie de figura"
                value={content.caption}
                onChange={(caption) => change("Escribir pie de figura", { caption }, "pie")}
            />
            <Segmented
                label="Encaje"
                options={fits}
                value={content.fit}
                onChange={(fit) => change("Cambiar encaje", { fit })}
            />
            {isPicking && (
                <ImageDialog
                    onPick={({ id, path }) => {
                        change("Elegir imagen", { image_id: id, image_path: path });
                        setIsPicking(false);
                    }}
                    onClose={() => setIsPicking(false)}
                />
            )}
        </>
    );
}
