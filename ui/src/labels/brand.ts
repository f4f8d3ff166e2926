import type { FontFamily } from "../api/contracts";

// The typefaces that come with the program.
export const fontFamilies: Record<FontFamily, string> = {
    PLEX_SANS: "IBM Plex Sans",
    PLEX_SERIF: "IBM Plex Serif",
    PLEX_MONO: "IBM Plex Mono",
};
