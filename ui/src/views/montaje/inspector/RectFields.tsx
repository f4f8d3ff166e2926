import { useContext } from "react";
import type { NormRect } from "../../../api/contracts";
import { NumberField } from "../../../kit/NumberField";
import { FieldsOf } from "../../../kit/unread";

type Props = {
    legend: string;
    rect: NormRect;
    least?: number;
    // With what is changed, already inside the frame.
    onChange: (change: Partial<NormRect>) => void;
};

const fields = [
    { name: "x", label: "Izquierda" },
    { name: "y", label: "Arriba" },
    { name: "w", label: "Ancho" },
    { name: "h", label: "Alto" },
] as const;

// A rectangle in the picture, in hundredths of it. It never leaves the picture.
export function RectFields({ legend, rect, least = 0.02, onChange }: Props) {
    const owner = useContext(FieldsOf);
    const room = { x: 1 - rect.w, y: 1 - rect.h, w: 1 - rect.x, h: 1 - rect.y };
    return (
        <fieldset className="inspector__rect">
            <legend>{legend}</legend>
            {/* An item may have two rectangles, whose sides are called the same. */}
            <FieldsOf value={`${owner} ${legend}`}>
                {fields.map(({ name, label }) => (
                    <NumberField
                        key={name}
                        label={label}
                        unit="%"
                        min={name === "w" || name === "h" ? least * 100 : 0}
                        max={Math.max(0, Math.round(room[name] * 1000) / 10)}
                        value={Math.round(rect[name] * 1000) / 10}
                        onChange={(value) => onChange({ [name]: value / 100 })}
                    />
                ))}
            </FieldsOf>
        </fieldset>
    );
}
