import type { TransitionStyle } from "../../../api/contracts";
import { ColorField } from "../../../kit/ColorField";
import { Range, Select } from "../../../kit/Field";
import { ValidText } from "../../../kit/ValidText";
import { optionsOf } from "../../../labels/codes";
import { isText } from "./checks";
import { transitionStyles } from "./names";
import type { ControlsOf } from "./props";

export function TransitionControls({ kind, change }: ControlsOf<"TRANSITION">) {
    return (
        <>
            <Select
                label="Tipo"
                options={optionsOf(transitionStyles)}
                value={kind.style}
                onChange={({ target }) =>
                    change("Tipo de transición", { style: target.value as TransitionStyle })
                }
            />
            <Range
                label="Duración"
                min={100}
                max={1000}
                step={50}
                value={kind.duration_ms}
                format={(value) => `${value} ms`}
                onChange={(duration_ms) => change("Duración de la transición", { duration_ms }, "duration")}
            />
        </>
    );
}

export function MarkerControls({ kind, change }: ControlsOf<"MARKER">) {
    return (
        <ValidText
            label="Nombre"
            value={kind.label}
            check={isText}
            onChange={(label) => change("Nombrar marcador", { label }, "label")}
        />
    );
}

export function ClicksControls({ kind, change }: ControlsOf<"CURSOR_HIGHLIGHT">) {
    return (
        <>
            <Range
                label="Tamaño"
                min={0.005}
                max={0.2}
                step={0.005}
                value={kind.radius_rel}
                format={(value) => `${(value * 100).toFixed(1).replace(".", ",")} %`}
                onChange={(radius_rel) => change("Tamaño de los clics", { radius_rel }, "radius")}
            />
            <ColorField
                label="Color"
                value={kind.color}
                onChange={(color) => change("Color de los clics", { color }, "color")}
            />
        </>
    );
}
