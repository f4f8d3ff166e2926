import { mediaUrl } from "../../api/connection";
import { onAppEvent } from "../../api/events";
import { pageFailure, rpc } from "../../api/rpc";

type OwnFont = { family: string; path: string; weight: number };

// How much of a line lies above and below the letters' foot, in sizes of the letters.
export type LineHeight = [above: number, below: number];

export type OwnFace = { name: string; weight: number; line: LineHeight };

// Under a name of its own: one called "IBM Plex Sans" would else change the whole interface.
export function ownFontName(path: string) {
    let hash = 0;
    for (let index = 0; index < path.length; index++) hash = (hash * 31 + path.charCodeAt(index)) >>> 0;
    return `VellamorMarca-${hash.toString(36)}`;
}

// As ffmpeg takes it: by the sizes that a font declares for Windows.
function lineHeightOf(bytes: ArrayBuffer): LineHeight {
    const view = new DataView(bytes);
    const tables = new Map<string, number>();
    for (let index = 0; index < view.getUint16(4); index++) {
        const at = 12 + index * 16;
        tables.set(String.fromCharCode(...new Uint8Array(bytes, at, 4)), view.getUint32(at + 8));
    }
    const unit = view.getUint16((tables.get("head") ?? 0) + 18);
    const windows = tables.get("OS/2");
    const sizes = windows && [view.getUint16(windows + 74), view.getUint16(windows + 76)];
    const lines = tables.get("hhea") ?? 0;
    const [above, below] =
        sizes && sizes[0] + sizes[1] > 0
            ? sizes
            : [view.getInt16(lines + 4), Math.abs(view.getInt16(lines + 6))];
    return [above / unit, below / unit];
}

const files = new Map<string, Promise<{ bytes: ArrayBuffer; face: OwnFace }>>();

// An imported font, ready to be written with. With its own weight: of a variable font, videos show that one only.
export function loadOwnFont({ family, path, weight }: OwnFont) {
    const known = files.get(path);
    if (known) return known;
    const loading = (async () => {
        const reply = await fetch(mediaUrl(path)).catch(() => null);
        if (!reply?.ok) throw pageFailure(`No se ha podido leer la tipografía «${family}».`);
        const bytes = await reply.arrayBuffer();
        const name = ownFontName(path);
        document.fonts.add(await new FontFace(name, bytes.slice(0), { weight: String(weight) }).load());
        return { bytes, face: { name, weight, line: lineHeightOf(bytes) } };
    })();
    files.set(path, loading);
    loading.catch(() => files.delete(path));
    return loading;
}

// By the names that subtitle scripts use. Nothing for those that the author hasn't imported.
const families = new Map<string, OwnFace[]>();
let isListening = false;

async function findFamilies(names: string[]) {
    if (!isListening)
        onAppEvent(({ type, payload }) => {
            if (type === "ENTITY_CHANGED" && payload.entity === "brand_font") families.clear();
        });
    isListening = true;
    const { fonts } = await rpc("brand.get", {});
    for (const name of names) {
        const usable = fonts.filter((font) => font.family === name && font.present && font.usage.video);
        const loaded = await Promise.allSettled(usable.map(loadOwnFont));
        families.set(
            name,
            loaded.flatMap((result) => (result.status === "fulfilled" ? result.value.face : [])),
        );
    }
}

export async function loadFamilies(names: string[]) {
    const unknown = [...new Set(names)].filter((name) => !families.has(name));
    // Without them, texts are shown in another font.
    if (unknown.length > 0) await findFamilies(unknown).catch(() => {});
}

// That of the family which comes closest.
export function ownFaceOf(family: string, isBold: boolean): OwnFace | undefined {
    const distance = ({ weight }: OwnFace) => Math.abs(weight - (isBold ? 700 : 400));
    return families.get(family)?.toSorted((one, other) => distance(one) - distance(other))[0];
}
