import type { ComponentProps } from "react";
import type { ElementContent, TextStyle } from "../../../api/contracts";
import type { ElementKind } from "../../../features/slides/kinds";
import { ColorField } from "../../../kit/ColorField";
import { NumberField } from "../../../kit/NumberField";
import { Segmented } from "../../../kit/Segmented";
import { Switch } from "../../../kit/Toggle";
import { ValidText } from "../../../kit/ValidText";
import { useEditor } from "../editing/editor";

const MOST_CHARACTERS = 20_000;

const isTooLong = (text: string) =>
    text.length > MOST_CHARACTERS &&
    [...text].length > MOST_CHARACTERS &&
    "Es demasiado largo: caben 20 000 caracteres.";

type TextProps = Omit<ComponentProps<typeof ValidText>, "check">;

export function TextControl(props: TextProps) {
    return <ValidText {...props} check={isTooLong} />;
}

export type ContentOf<Kind extends ElementKind> = Extract<ElementContent, { type: Kind }>;

export type FormOf<Kind extends ElementKind> = {
    content: ContentOf<Kind>;
    // Changes of one place that follow each other quickly are one step.
    change: (label: string, fields: Partial<ContentOf<Kind>>, place?: string) => void;
};

// A colour that the theme has unless another is chosen.
export function ThemeColour({
    label,
    value,
    inherited,
    unchosen,
    onChange,
}: {
    label: string;
    value: string | null;
    inherited: string;
    unchosen?: string;
    onChange: (colour: string | null) => void;
}) {
    const { theme } = useEditor().deck;
    const swatches = [
        { value: theme.text, label: "Texto" },
        { value: theme.muted, label: "Texto secundario" },
        { value: theme.accent, label: "Acento" },
        { value: theme.surface, label: "Superficie" },
        { value: theme.background, label: "Fondo" },
    ];
    return <ColorField {...{ label, value, inherited, unchosen, onChange, swatches }} />;
}

const aligns = [
    { value: "LEFT" as const, label: "Izq." },
    { value: "CENTER" as const, label: "Centro" },
    { value: "RIGHT" as const, label: "Dcha." },
];

type StyleProps = {
    style: TextStyle;
    // Of the text, where none is chosen.
    inherited: string;
    canBeBold: boolean;
    canBeAligned: boolean;
    onChange: (fields: Partial<TextStyle>, place: string) => void;
};

export function StyleFields({ style, inherited, canBeBold, canBeAligned, onChange }: StyleProps) {
    return (
        <>
            <NumberField
                label="Cuerpo (px)"
                hint="De 6 a 600."
                min={6}
                max={600}
                value={Math.round(style.size * 100) / 100}
                onChange={(size) => onChange({ size }, "cuerpo")}
            />
            {canBeAligned && (
                <Segmented
                    label="Alineación"
                    options={aligns}
                    value={style.align}
                    onChange={(align) => onChange({ align }, "alineación")}
                />
            )}
            <ThemeColour
                label="Color del texto"
                value={style.color}
                inherited={inherited}
                onChange={(color) => onChange({ color }, "color")}
            />
            {canBeBold && (
                <Switch
                    label="Negrita"
                    checked={style.bold}
                    onCheckedChange={(bold) => onChange({ bold }, "negrita")}
                />
            )}
            <Switch
                label="Ajustar tamaño si no cabe"
                description="Reduce el cuerpo hasta un 60 % para que el texto quepa en su caja."
                checked={style.shrink}
                onCheckedChange={(shrink) => onChange({ shrink }, "ajuste")}
            />
        </>
    );
}
