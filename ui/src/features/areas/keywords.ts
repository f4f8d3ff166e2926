const MOST = 12;
const LONGEST = 120;

// What the user has parted with commas, semicolons or lines, each once.
export function readKeywords(text: string) {
    const keywords = new Map<string, string>();
    for (const part of text.split(/[,;\n]/)) {
        const keyword = part.trim().replace(/\s+/g, " ");
        const key = keyword.toLocaleLowerCase("es");
        if (keyword && !keywords.has(key)) keywords.set(key, keyword);
    }
    return [...keywords.values()];
}

// Why an area can't have them all.
export function keywordFault(keywords: string[]) {
    const long = keywords.find((keyword) => [...keyword].length > LONGEST);
    if (long) return `«${[...long].slice(0, 30).join("")}…» pasa de los ${LONGEST} caracteres.`;
    const query = keywords.find((keyword) => /\b(AND|OR|NOT)\b|["()[\]]/.test(keyword));
    if (query)
        return `«${query}» se buscaría como una sola frase: sepárala con comas, sin comillas, paréntesis ni AND, OR o NOT.`;
    if (keywords.length > MOST) return `Son ${keywords.length} palabras clave, y caben ${MOST}.`;
    return undefined;
}
