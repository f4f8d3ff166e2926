const isBlank = (text: string) => text.trim() === "";
// As the backend counts them.
const lengthOf = (text: string) => [...text].length;

export const isText = (text: string) => isBlank(text) && "Escribe un texto, o quita el elemento.";

export const isSubtitle = (text: string) =>
    isText(text) || (text.split("\n").length > 2 && "Un subtítulo tiene dos líneas como mucho.");

export const isHeading = (text: string) =>
    (isBlank(text) && "Necesita un título.") || (lengthOf(text) > 80 && "El título admite 80 caracteres.");

export const isCardBody = (text: string) => lengthOf(text) > 220 && "El texto admite 220 caracteres.";

export const anything = () => false as const;

// "30 %, riesgo": up to twelve words or short expressions.
export function readStressed(text: string) {
    const words = text
        .split(",")
        .map((word) => word.trim())
        .filter(Boolean);
    const isGood = words.length > 0 && words.length <= 12 && words.every((word) => lengthOf(word) <= 60);
    return isGood ? words : null;
}
