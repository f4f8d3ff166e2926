import { mediaUrl } from "../../api/connection";
import type { LogoVariant } from "../../api/contracts";
import { pageFailure } from "../../api/rpc";
import { encodeCanvas } from "../slides/export/png";

const svgFile = (svg: string | Blob) => new Blob([svg], { type: "image/svg+xml" });

// The drawing of a generated logo without the space around it.
export function cropped({ svg, width, height, clear_space: space }: LogoVariant) {
    const [w, h] = [width, height].map((side) => Math.max(1, side - 2 * space));
    return svg.replace(
        /viewBox="[^"]*" width="[^"]*" height="[^"]*"/,
        `viewBox="${space} ${space} ${w} ${h}" width="${w}" height="${h}"`,
    );
}

// With a long name beside the mark, whose letters nobody could read in a third of the room.
export const isLongLogo = ({ width, height }: LogoVariant) => width > 5 * height;

export const svgAddress = (svg: string) => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;

// One of its own, as a file.
export async function fetchLogo(path: string, isSvg = /\.svg$/i.test(path)) {
    const reply = await fetch(mediaUrl(path)).catch(() => null);
    if (!reply?.ok) throw pageFailure("El archivo del logotipo ya no está disponible.");
    const file = await reply.blob();
    return isSvg ? svgFile(file) : file;
}

// As high as it is asked for.
export async function drawLogo(logo: string | Blob, height: number) {
    const address = URL.createObjectURL(typeof logo === "string" ? svgFile(logo) : logo);
    try {
        const picture = new Image();
        picture.src = address;
        await picture.decode().catch(() => {
            throw pageFailure("No se ha podido leer el logotipo.");
        });
        const canvas = document.createElement("canvas");
        canvas.height = Math.round(height);
        canvas.width = Math.max(
            1,
            Math.round(((picture.naturalWidth || 1) * canvas.height) / (picture.naturalHeight || 1)),
        );
        const context = canvas.getContext("2d");
        if (!context) throw pageFailure("No se ha podido dibujar el logotipo.");
        context.imageSmoothingQuality = "high";
        context.drawImage(picture, 0, 0, canvas.width, canvas.height);
        return canvas;
    } finally {
        URL.revokeObjectURL(address);
    }
}

export async function logoPng(logo: string | Blob, height: number) {
    return encodeCanvas(await drawLogo(logo, height), "image/png");
}
