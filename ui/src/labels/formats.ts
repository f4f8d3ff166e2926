import type { AspectPreset } from "../api/contracts";

// How wide and high a piece is made, as the backend has it (src/media, whose format_cases.json holds both to it).
export const formats: Record<AspectPreset, { label: string; width: number; height: number }> = {
    VERTICAL9X16: { label: "9:16 vertical", width: 1080, height: 1920 },
    SQUARE1X1: { label: "1:1 cuadrado", width: 1080, height: 1080 },
    PORTRAIT4X5: { label: "4:5 retrato", width: 1080, height: 1350 },
    HORIZONTAL16X9: { label: "16:9 horizontal", width: 1920, height: 1080 },
};
