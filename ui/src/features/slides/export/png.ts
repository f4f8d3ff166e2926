import { RpcError } from "../../../api/rpc";
import { drawSlide, type Pictures } from "../draw";
import type { SlideFonts } from "../fonts";
import type { LaidOutSlide } from "../layout";

const PHOTO_QUALITY = 0.92;

export async function encodeCanvas(canvas: HTMLCanvasElement, mime: "image/png" | "image/jpeg") {
    // One that is too large has no context, and would be encoded as an empty picture.
    const file =
        canvas.getContext("2d") &&
        (await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, mime, PHOTO_QUALITY)));
    if (file?.type === mime) return file;
    throw new RpcError({
        code: "INTERNAL",
        message: "El navegador no ha podido generar el PNG.",
        recovery: "Elige una resolución menor y vuelve a exportar.",
        retryable: true,
    });
}

export async function renderSlidePng(
    slide: LaidOutSlide,
    scale: number,
    fonts: SlideFonts,
    pictures: Pictures,
) {
    const canvas = document.createElement("canvas");
    drawSlide(canvas, slide, scale, fonts, pictures);
    const file = await encodeCanvas(canvas, "image/png");
    // Its memory is given back now, and not when somebody tidies up.
    canvas.width = canvas.height = 0;
    return file;
}
