// Without accents and capitals, to compare what people type: "revision" finds "Revisión".
export function plainText(text: string) {
    return text
        .normalize("NFD")
        .replace(/[\u0300-\u036f]/g, "")
        .toLowerCase();
}

const LINE_END = /\r\n|[\n\r\v\f\u0085\u2028\u2029]/;
// What no file and no font takes: control characters, and halves of a pair.
const FORBIDDEN = /(?!\t)\p{Cc}|[\p{Cs}\ufffe\uffff]/gu;

export const withoutForbidden = (text: string, instead = "") => text.replace(FORBIDDEN, instead);

// The lines of a text, wherever it was pasted from.
export function linesOf(text: string) {
    return text.split(LINE_END).map((line) => withoutForbidden(line));
}
