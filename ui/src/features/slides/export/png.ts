import { RpcError } from "../../../api/rpc";
import { drawSlide, type Pictures } from "../draw";
import type { SlideFonts } from "../fonts";
import type { LaidOutSlide } from "../layout";

const PHOTO_QUALITY = 0.92;

function checked(file: Blob | null, mime: string) {
    if (file?.type === mime) return file;
    throw new RpcError({
        code: "INTERNAL",
        message: "El navegador no ha podido generar el PNG.",
        recovery: "Elige una resolución menor y vuelve a exportar.",
        retryable: true,
    });
}

// One that is too large has no context, and would be encoded as an empty picture.
const isDrawn = (canvas: HTMLCanvasElement) => canvas.getContext("2d") !== null;

export async function encodeCanvas(canvas: HTMLCanvasElement, mime: "image/png" | "image/jpeg") {
    const file = await new Promise<Blob | null>((resolve) =>
        isDrawn(canvas) ? canvas.toBlob(resolve, mime, PHOTO_QUALITY) : resolve(null),
    );
    return checked(file, mime);
}

// In a thread of its own: the window's engine encodes a canvas in the page's, which stands still meanwhile.
async function encodeBeside(picture: ImageBitmap) {
    const worker = new Worker(new URL("./encoder.ts", import.meta.url), { type: "module" });
    try {
        return await new Promise<Blob | null>((resolve) => {
            worker.onmessage = ({ data }) => resolve(data);
            worker.onerror = () => resolve(null);
            worker.postMessage(picture, [picture]);
        });
    } finally {
        worker.terminate();
    }
}

// The slide is drawn at once, so that the next one can be while this one is encoded.
export async function renderSlidePng(
    slide: LaidOutSlide,
    scale: number,
    fonts: SlideFonts,
    pictures: Pictures,
) {
    const canvas = document.createElement("canvas");
    drawSlide(canvas, slide, scale, fonts, pictures);
    const picture = isDrawn(canvas) ? await createImageBitmap(canvas).catch(() => null) : null;
    // Its memory is given back now, and not when somebody tidies up.
    canvas.width = canvas.height = 0;
    return checked(picture && (await encodeBeside(picture)), "image/png");
}
