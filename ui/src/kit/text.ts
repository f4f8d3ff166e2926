// Without accents and capitals, to compare what people type: "revision" finds "Revisión".
export function plainText(text: string) {
    return text
        .normalize("NFD")
        .replace(/[\u0300-\u036f]/g, "")
        .toLowerCase();
}
