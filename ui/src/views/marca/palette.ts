import type { Palette, PaletteToken } from "../../api/contracts";

type Role = { key: keyof Palette; token: PaletteToken; label: string; hint: string };

export const roles: Role[] = [
    {
        key: "primary",
        token: "PRIMARY",
        label: "Primario",
        hint: "Logotipo, titulares destacados, barra del rótulo.",
    },
    {
        key: "secondary",
        token: "SECONDARY",
        label: "Secundario",
        hint: "Superficie de tablas, llamadas y cajas.",
    },
    { key: "accent", token: "ACCENT", label: "Acento", hint: "Cifras, enlaces y detalles puntuales." },
    { key: "text", token: "TEXT", label: "Texto", hint: "Texto principal de láminas y publicaciones." },
    { key: "background", token: "BACKGROUND", label: "Fondo", hint: "Fondo de láminas y publicaciones." },
];

const twoDecimals = new Intl.NumberFormat("es-ES", { minimumFractionDigits: 2, maximumFractionDigits: 2 });

// "4,50:1"
export const formatRatio = (ratio: number) => `${twoDecimals.format(ratio)}:1`;

export const isSamePalette = (one: Palette, other: Palette) =>
    roles.every(({ key }) => one[key].toUpperCase() === other[key].toUpperCase());
