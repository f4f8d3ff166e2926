import type { Keyframe, MaskEffect, NormRect } from "../../../api/contracts";
import { ColorField } from "../../../kit/ColorField";
import { Range, Select } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";
import { NumberField } from "../../../kit/NumberField";
import { Checkbox, Switch } from "../../../kit/Toggle";
import { optionsOf } from "../../../labels/codes";
import { withValue } from "../list/keying";
import { largestValue, valueAt } from "../list/keys";
import { maskGroups, timesOf, withSeen } from "../list/maskGroups";
import { isBesideFrame } from "../list/windows";
import { Keys } from "./Keys";
import { effects } from "./names";
import type { ControlsOf } from "./props";
import { RectFields } from "./RectFields";
import { useMoment } from "./useMoment";

const percent = (value: number) => `${Math.round(value * 100)} %`;
const ACCENT = "#f4c542";

type Boxed = Record<"x" | "y" | "w" | "h", Keyframe[]>;

function rectAt({ x, y, w, h }: Boxed, at: number): NormRect {
    return { x: valueAt(x, at, 0), y: valueAt(y, at, 0), w: valueAt(w, at, 0.2), h: valueAt(h, at, 0.2) };
}

function withRect(kind: Boxed, change: Partial<NormRect>, at: number, fps: number): Partial<Boxed> {
    return Object.fromEntries(
        Object.entries(change).map(([name, value]) => [
            name,
            withValue(kind[name as keyof Boxed], at, value, fps),
        ]),
    );
}

export function MaskControls(props: ControlsOf<"MASK">) {
    const { open, player, kind, change, item } = props;
    const moment = useMoment(player);
    // One that is turned off stands for itself.
    const group = maskGroups(open.list).find(({ items }) => items.some(({ id }) => id === item.id)) ?? {
        id: item.id,
        items: [item],
        kind,
        isSeen: !kind.needs_manual_review,
    };
    const parts = timesOf(group).length;
    return (
        <>
            {isBesideFrame(kind) && (
                <p>Está fuera del encuadre de la pieza: tapa lo que solo enseñan otros formatos.</p>
            )}
            <Checkbox
                label={
                    parts > 1
                        ? `He revisado la máscara en sus ${parts} tramos`
                        : "He revisado la máscara en todo su intervalo"
                }
                checked={group.isSeen}
                onCheckedChange={(isSeen) =>
                    open.edit(isSeen ? "Máscara revisada" : "Máscara sin revisar", (edl) =>
                        withSeen(edl, [group], isSeen),
                    )
                }
            />
            <Select
                label="Efecto"
                options={optionsOf(effects)}
                value={kind.effect}
                onChange={({ target }) =>
                    change("Efecto de la máscara", { effect: target.value as MaskEffect })
                }
            />
            {kind.effect !== "SOLID" && (
                <Range
                    label="Intensidad"
                    min={0.1}
                    max={1}
                    step={0.05}
                    value={kind.strength}
                    format={percent}
                    onChange={(strength) => change("Intensidad de la máscara", { strength }, "strength")}
                />
            )}
            <RectFields
                legend="Lugar"
                rect={rectAt(kind, moment)}
                onChange={(part) =>
                    change("Mover máscara", withRect(kind, part, moment, open.list.fps), "rect")
                }
            />
            <p className="vm-field__hint">
                El tamaño aplicado es el mayor del intervalo, para no tapar nunca de menos.
            </p>
            <Keys {...props} moment={moment} />
        </>
    );
}

export function RegionControls(props: ControlsOf<"REGION_HIGHLIGHT">) {
    const { open, player, kind, change } = props;
    const moment = useMoment(player);
    return (
        <>
            {kind.needs_manual_review && (
                <Notice
                    tone="warn"
                    role="none"
                    title="Región propuesta automáticamente"
                    body="Sale del texto leído en la pantalla o de un clic, no de mirar la imagen. Comprueba que rodea lo que quieres señalar."
                />
            )}
            <Checkbox
                label="He revisado la región"
                checked={!kind.needs_manual_review}
                onCheckedChange={(isSeen) =>
                    change(isSeen ? "Resaltado revisado" : "Resaltado pendiente de revisión", {
                        needs_manual_review: !isSeen,
                    })
                }
            />
            <Switch
                label="Foco: oscurecer lo de fuera"
                checked={kind.focus}
                onCheckedChange={(focus) => change("Foco", { focus })}
            />
            {kind.focus && (
                <Range
                    label="Oscurecimiento"
                    min={0.1}
                    max={0.9}
                    step={0.05}
                    value={kind.dim_opacity}
                    format={percent}
                    onChange={(dim_opacity) => change("Oscurecimiento", { dim_opacity }, "dim")}
                />
            )}
            <ColorField
                label="Color"
                value={kind.color ?? ACCENT}
                onChange={(color) => change("Color de la región", { color }, "color")}
            />
            <RectFields
                legend="Lugar"
                rect={rectAt(kind, moment)}
                onChange={(part) =>
                    change("Mover región", withRect(kind, part, moment, open.list.fps), "rect")
                }
            />
            <Keys {...props} moment={moment} />
        </>
    );
}

export function ZoomControls(props: ControlsOf<"ZOOM">) {
    const { open, player, kind, change } = props;
    const moment = useMoment(player);
    const largest = largestValue(kind.scale);
    const center = (name: "center_x" | "center_y", label: string) => (
        <NumberField
            label={label}
            unit="%"
            min={0}
            max={100}
            value={Math.round(valueAt(kind[name], moment, 0.5) * 1000) / 10}
            onChange={(value) =>
                change(
                    "Encuadre del zoom",
                    { [name]: withValue(kind[name], moment, value / 100, open.list.fps) },
                    name,
                )
            }
        />
    );
    return (
        <>
            {kind.needs_manual_review && (
                <>
                    <Notice
                        tone="warn"
                        role="none"
                        title="Encuadre propuesto automáticamente"
                        body="El asistente no ve la imagen. Reproduce el tramo y comprueba que el zoom enseña lo que quieres."
                    />
                    <Checkbox
                        label="He revisado el encuadre"
                        checked={false}
                        onCheckedChange={() => change("Encuadre revisado", { needs_manual_review: false })}
                    />
                </>
            )}
            {/* The way in and out stays; only how near it comes changes. */}
            <Range
                label="Tamaño"
                min={1}
                max={8}
                step={0.1}
                value={Math.max(1, largest)}
                format={(value) => `${value.toFixed(1).replace(".", ",")}×`}
                onChange={(size) =>
                    change(
                        "Tamaño del zoom",
                        {
                            scale: kind.scale.length
                                ? kind.scale.map((key) =>
                                      key.value === largest ? { ...key, value: size } : key,
                                  )
                                : [{ at_ns: moment, value: size, easing: "LINEAR" }],
                        },
                        "scale",
                    )
                }
            />
            <div className="inspector__pair">
                {center("center_x", "Centro horizontal")}
                {center("center_y", "Centro vertical")}
            </div>
            <Keys {...props} moment={moment} />
        </>
    );
}
