import type { SlideFormat } from "../../../api/contracts";
import { Select } from "../../../kit/Field";
import { Checkbox } from "../../../kit/Toggle";
import type { Wanted } from "./run";

const SCALES = [1, 2, 3];
// What a canvas can take.
const MOST_PIXELS = 2 ** 28;

export const scalesOf = ({ width, height }: SlideFormat) =>
    SCALES.filter((scale) => width * scale * height * scale <= MOST_PIXELS);

type Props = { format: SlideFormat; wanted: Wanted; onChange: (change: Partial<Wanted>) => void };

export function Formats({ format, wanted, onChange }: Props) {
    const { png, pngScale, pdf, pptx } = wanted;
    return (
        <fieldset className="formats">
            <legend>Formatos</legend>
            <div className="formats__images">
                <Checkbox
                    label="PNG (una imagen por lámina)"
                    checked={png}
                    onCheckedChange={(isWanted) => onChange({ png: isWanted })}
                />
                <Select
                    label="Resolución del PNG"
                    disabled={!png}
                    options={scalesOf(format).map((scale) => ({
                        value: String(scale),
                        label: `${format.width * scale} × ${format.height * scale} px (${scale}×)`,
                    }))}
                    value={String(pngScale)}
                    onChange={({ target }) => onChange({ pngScale: Number(target.value) })}
                />
            </div>
            <Checkbox
                label="PDF"
                description="El texto se puede seleccionar y se ve igual en todos los equipos."
                checked={pdf}
                onCheckedChange={(isWanted) => onChange({ pdf: isWanted })}
            />
            <Checkbox
                label="PPTX editable"
                description="Se abre en PowerPoint con textos, tablas y gráficos que se pueden cambiar. Si el equipo no tiene la tipografía IBM Plex, usará otra."
                checked={pptx}
                onCheckedChange={(isWanted) => onChange({ pptx: isWanted })}
            />
            <p className="muted">
                Los archivos se guardan en la carpeta «exportaciones/laminas» del proyecto, con una lista de
                su contenido. No se publica nada.
            </p>
        </fieldset>
    );
}
