import { readFileSync } from "node:fs";
import { type LetterFont, makeFonts } from "./fonts";

const readFile = (path: string) => {
    const { buffer, byteOffset, byteLength } = readFileSync(`node_modules/${path}.ttf`);
    return buffer.slice(byteOffset, byteOffset + byteLength) as ArrayBuffer;
};

const read = (name: string) => {
    const [family, weight] = name.split("/");
    const title = `IBMPlex${family[0].toUpperCase()}${family.slice(1)}_${weight}`;
    return readFile(`@expo-google-fonts/ibm-plex-${family}/${weight}/${title}`);
};

// For tests: the faces of slides, which the page fetches.
export const fonts = makeFonts({
    sans: read("sans/400Regular"),
    sansBold: read("sans/600SemiBold"),
    sansItalic: read("sans/400Regular_Italic"),
    serif: read("serif/400Regular"),
    serifBold: read("serif/600SemiBold"),
    mono: read("mono/400Regular"),
    signs: readFile("dejavu-fonts-ttf/ttf/DejaVuSans"),
    signsBold: readFile("dejavu-fonts-ttf/ttf/DejaVuSans-Bold"),
} satisfies Record<LetterFont, ArrayBuffer>);
