import type { ResolvedFont } from "../../api/contracts";
import { fontKeyFor, fontName } from "../slides/fonts";
import { ownFontName } from "../videoTexts/ownFonts";

// What the page calls a typeface of the brand.
export function cssFont({ builtin, path }: ResolvedFont, isBold: boolean) {
    return `"${builtin ? fontName(fontKeyFor(builtin, isBold)) : ownFontName(path ?? "")}", "IBM Plex Sans"`;
}
