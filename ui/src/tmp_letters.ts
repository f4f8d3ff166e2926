import { buildPdf } from "./features/slides/export/pdf";
import { renderSlidePng } from "./features/slides/export/png";
import { type FontKey, loadSlideFonts } from "./features/slides/fonts";
import type { LaidOutSlide } from "./features/slides/layout";
import type { Primitive } from "./features/slides/primitives";

const asText = async (blob: Blob) => {
    const bytes = new Uint8Array(await blob.arrayBuffer());
    let binary = "";
    for (let at = 0; at < bytes.length; at += 32768)
        binary += String.fromCharCode(...bytes.subarray(at, at + 32768));
    return btoa(binary);
};

const samples = [
    "El veloz murciélago hindú comía feliz cardillo y kiwi.",
    "La cigüeña tocaba el saxofón detrás del palenque de paja.",
    "ABCDEFGHIJKLMNÑOPQRSTUVWXYZ ÁÉÍÓÚÜ ¿?¡! «»“”‘’—–…·",
    "abcdefghijklmnñopqrstuvwxyz áéíóúü 0123456789 (x,y);:",
    "αβγδεζηθικλμνξοπρστυφχψω ΑΒΓΔΣΩ ≥≤±×÷≠≈→←½¼°%‰µ€$£",
    "office fluffy Tavola AVATAR Ty. ll 1l I| ﬁ x̄ p̂ ŷ ñ",
    "çàèìòù âêîôû ãõ åæø ß œ ł š ž č ř ğ ı @#&*+=/\\[]{}<>",
];

declare global {
    interface Window {
        letters: () => Promise<unknown>;
    }
}
window.letters = async () => {
    const fonts = await loadSlideFonts();
    const size = 30,
        W = 1080,
        H = 1080;
    const keys: FontKey[] = ["sans", "sansBold", "sansItalic", "serif", "serifBold", "mono"];
    const slides = keys.flatMap((font) =>
        (["l", "c", "r"] as const).map(
            (align): LaidOutSlide => ({
                width: W,
                height: H,
                background: "#FFFFFF",
                texts: [],
                issues: [],
                sizes: {},
                prims: samples.flatMap((text, row) =>
                    [size, 21.3].map((px, half): Primitive => {
                        const width = fonts.measure(text, font, px);
                        const x = align === "l" ? 40 : align === "c" ? (W - width) / 2 : W - 40 - width;
                        return {
                            t: "text",
                            text,
                            font,
                            size: px,
                            color: "#000000",
                            width,
                            x,
                            y: 60 + row * 140 + half * 60.4,
                        } as Primitive;
                    }),
                ),
            }),
        ),
    );
    const pngs = [];
    for (const slide of slides) pngs.push(await asText(await renderSlidePng(slide, 1, fonts, new Map())));
    const pdf = await buildPdf(
        "x",
        slides,
        fonts,
        async () => {
            throw 0;
        },
        async () => {},
    );
    // How long thirty large ones take, drawn and encoded by export, and by hand.
    return { pngs, pdf: await asText(new Blob([pdf as BlobPart])) };
};
