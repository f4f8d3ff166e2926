import type { ShapeKind } from "../../../api/contracts";
import { NumberField } from "../../../kit/NumberField";
import { Segmented } from "../../../kit/Segmented";
import { optionsOf } from "../../../labels/codes";
import { useEditor } from "../editing/editor";
import { type FormOf, ThemeColour } from "./fields";

const shapes: Record<ShapeKind, string> = { RECTANGLE: "Rectángulo", ELLIPSE: "Elipse", LINE: "Línea" };

export function ShapeForm({ content, change }: FormOf<"SHAPE">) {
    const { theme } = useEditor().deck;
    return (
        <>
            <Segmented
                label="Forma"
                options={optionsOf(shapes)}
                value={content.shape}
                onChange={(shape) => change("Cambiar forma", { shape })}
            />
            <ThemeColour
                label="Relleno"
                value={content.fill}
                inherited={theme.surface}
                onChange={(fill) => change("Cambiar relleno", { fill }, "relleno")}
            />
            <ThemeColour
                label="Trazo"
                value={content.stroke}
                inherited={theme.muted}
                onChange={(stroke) => change("Cambiar trazo", { stroke }, "trazo")}
            />
            <NumberField
                label="Grosor del trazo (px)"
                hint="De 0 a 200."
                min={0}
                max={200}
                value={content.stroke_width}
                onChange={(width) => change("Cambiar grosor", { stroke_width: width }, "grosor")}
            />
        </>
    );
}
