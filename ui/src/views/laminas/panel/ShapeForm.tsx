import type { ShapeKind } from "../../../api/contracts";
import { lookOfShape } from "../../../features/slides/elements";
import { NumberField } from "../../../kit/NumberField";
import { Segmented } from "../../../kit/Segmented";
import { optionsOf } from "../../../labels/codes";
import { useEditor } from "../editing/editor";
import { type FormOf, ThemeColour } from "./fields";

const shapes: Record<ShapeKind, string> = { RECTANGLE: "Rectángulo", ELLIPSE: "Elipse", LINE: "Línea" };

export function ShapeForm({ content, change }: FormOf<"SHAPE">) {
    const { theme } = useEditor().deck;
    const isLine = content.shape === "LINE";
    const { fill, strokeWidth } = lookOfShape(content, theme);

    // What fills the shape stays as it was, also where it was the theme's.
    function changeStroke(stroke: string | null) {
        const inside = isLine ? {} : { fill: fill ?? null };
        change("Cambiar trazo", { ...inside, stroke, stroke_width: strokeWidth || 2 }, "trazo");
    }
    function changeWidth(width: number) {
        const line = width > 0 ? {} : { stroke: null };
        change("Cambiar grosor", { ...line, stroke_width: width }, "grosor");
    }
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
                inherited={fill ?? theme.background}
                unchosen={fill ? undefined : "Sin relleno"}
                onChange={(fill) => change("Cambiar relleno", { fill }, "relleno")}
            />
            <ThemeColour
                label="Trazo"
                value={content.stroke}
                inherited={theme.muted}
                onChange={changeStroke}
            />
            <NumberField
                label="Grosor del trazo (px)"
                hint={isLine ? "De 1 a 200." : "De 0 a 200."}
                min={isLine ? 1 : 0}
                max={200}
                value={strokeWidth}
                onChange={changeWidth}
            />
        </>
    );
}
