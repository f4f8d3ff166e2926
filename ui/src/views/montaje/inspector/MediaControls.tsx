import type { MediaShape, NormRect } from "../../../api/contracts";
import { Range, Select } from "../../../kit/Field";
import { Switch } from "../../../kit/Toggle";
import { optionsOf } from "../../../labels/codes";
import { useCursor } from "../editing/cursor";
import { type Fit, fitNames, fitOf, fitted, sizeOf } from "../list/fit";
import { type Framed, withMedia } from "../list/keying";
import type { ControlsOf } from "./props";
import { RectFields } from "./RectFields";

const shapes: Record<MediaShape, string> = {
    RECTANGLE: "Rectángulo",
    ROUNDED: "Esquinas redondeadas",
    CIRCLE: "Círculo",
};

const placedByHand = { value: "HAND", label: "Colocada a mano", disabled: true };

// Where a rectangle begins that was none before.
const usual: Record<"crop" | "placement", NormRect> = {
    crop: { x: 0.1, y: 0.1, w: 0.8, h: 0.8 },
    placement: { x: 0.65, y: 0.65, w: 0.3, h: 0.3 },
};

export function MediaControls({ open, item, track, kind, overview }: ControlsOf<"MEDIA">) {
    const source = sizeOf(overview.session, kind);
    const fit = source && fitOf(kind, open.list, source);
    const onlyThis = useCursor((cursor) => cursor.onlyThis);
    const change = (label: string, what: Framed, field?: string) =>
        open.edit(label, (edl) => withMedia(edl, item.id, what, onlyThis), field && `${item.id} ${field}`);

    const rectangle = (name: "crop" | "placement", label: string, step: string, without: Framed = {}) => {
        const rect = kind[name];
        return (
            <>
                <Switch
                    label={label}
                    checked={rect !== null}
                    onCheckedChange={(isOn) =>
                        change(step, isOn ? { [name]: usual[name] } : { [name]: null, ...without })
                    }
                />
                {rect && (
                    <RectFields
                        legend={label}
                        rect={rect}
                        onChange={(part) => change(step, { [name]: { ...rect, ...part } }, name)}
                    />
                )}
            </>
        );
    };
    return (
        <>
            <Switch
                label="Solo este tramo"
                description="Si no, los cambios valen para toda la pista."
                checked={onlyThis}
                onCheckedChange={(isOn) => useCursor.setState({ onlyThis: isOn })}
            />
            {track.kind === "AUDIO" ? (
                <>
                    <Range
                        label="Volumen"
                        min={-24}
                        max={12}
                        step={0.5}
                        value={kind.gain_db}
                        format={(value) => `${String(value).replace(".", ",")} dB`}
                        onChange={(gain_db) => change("Volumen", { gain_db }, "gain")}
                    />
                    <Switch
                        label="En silencio"
                        checked={kind.muted}
                        onCheckedChange={(muted) => change("Silenciar", { muted })}
                    />
                </>
            ) : (
                <>
                    {source && (
                        <Select
                            label="Si la imagen no tiene la forma del formato"
                            options={[...optionsOf(fitNames), ...(fit ? [] : [placedByHand])]}
                            value={fit ?? placedByHand.value}
                            onChange={({ target }) =>
                                change("Encuadre", fitted(target.value as Fit, open.list, source))
                            }
                        />
                    )}
                    {rectangle("crop", "Recortar la imagen", "Recorte")}
                    {/* Over the whole picture a circle would leave its corners black. */}
                    {rectangle("placement", "En un recuadro", "Colocación", { shape: "RECTANGLE" })}
                    <Select
                        label="Contorno"
                        options={optionsOf(shapes)}
                        value={kind.shape ?? "RECTANGLE"}
                        onChange={({ target }) => change("Contorno", { shape: target.value as MediaShape })}
                    />
                </>
            )}
        </>
    );
}
