// What the layout has to know of a TrueType file: how wide each letter is, and how high a line.
export type FontFile = {
    // In parts of the font's size. Nothing for a letter that the font can't draw.
    widthOf: (codePoint: number) => number | undefined;
    ascent: number;
    descent: number;
};

type Segment = { first: number; last: number; glyphOf: (codePoint: number) => number };

// Format 4 has the letters of the basic plane, format 12 all others too.
function segmentsOf(view: DataView, table: number): Segment[] {
    if (view.getUint16(table) === 12)
        return Array.from({ length: view.getUint32(table + 12) }, (_, index) => {
            const at = table + 16 + index * 12;
            const [first, last, glyph] = [0, 4, 8].map((offset) => view.getUint32(at + offset));
            return { first, last, glyphOf: (codePoint) => glyph + codePoint - first };
        });
    const size = view.getUint16(table + 6);
    return Array.from({ length: size / 2 }, (_, index) => {
        const end = table + 14 + index * 2;
        const start = end + size + 2;
        const [last, first, delta] = [end, start, start + size].map((at) => view.getUint16(at));
        const range = start + 2 * size;
        const offset = view.getUint16(range);
        return {
            first,
            last,
            glyphOf(codePoint) {
                const listed = offset ? view.getUint16(range + offset + 2 * (codePoint - first)) : codePoint;
                return listed || !offset ? (listed + delta) & 0xffff : 0;
            },
        };
    });
}

export function readFont(bytes: ArrayBuffer): FontFile {
    const view = new DataView(bytes);
    const tables = new Map<string, number>();
    for (let index = 0; index < view.getUint16(4); index++) {
        const at = 12 + index * 16;
        tables.set(String.fromCharCode(...new Uint8Array(bytes, at, 4)), view.getUint32(at + 8));
    }
    const table = (name: string) => tables.get(name) as number;
    const unit = view.getUint16(table("head") + 18);
    const widths = view.getUint16(table("hhea") + 34);
    const maps = Array.from({ length: view.getUint16(table("cmap") + 2) }, (_, index) => {
        return table("cmap") + view.getUint32(table("cmap") + 8 + index * 8);
    });
    const map = [12, 4].flatMap((format) => maps.filter((at) => view.getUint16(at) === format))[0];
    const segments = segmentsOf(view, map);
    return {
        widthOf(codePoint) {
            const segment = segments.find(({ last }) => codePoint <= last);
            const glyph = segment && codePoint >= segment.first ? segment.glyphOf(codePoint) : 0;
            // The last width holds for all glyphs behind it.
            return glyph ? view.getUint16(table("hmtx") + 4 * Math.min(glyph, widths - 1)) / unit : undefined;
        },
        ascent: view.getInt16(table("hhea") + 4) / unit,
        descent: Math.abs(view.getInt16(table("hhea") + 6)) / unit,
    };
}
