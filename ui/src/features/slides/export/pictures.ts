import type { DeckImage } from "../../../api/contracts";
import { RpcError } from "../../../api/rpc";
import type { Pictures } from "../draw";
import type { LaidOutSlide } from "../layout";
import { isLargeEnough, type LoadedPicture, readPicture } from "../pictures";
import type { Primitive } from "../primitives";
import { encodeCanvas } from "./png";

export type ImagePrimitive = Extract<Primitive, { t: "image" }>;

// A picture as a file holds it: upright and cut, with nothing of what the camera or the hospital wrote into it.
export type ShownPicture = { bytes: Uint8Array; mime: "image/png" | "image/jpeg" };

// In print, a pixel of a slide takes two of a picture.
const SHARPNESS = 2;

// The pictures of a deck that is exported, read again as large as each is needed.
export class ExportedPictures {
    readonly #held = new Map<string, LoadedPicture>();
    readonly #shown = new Map<string, Promise<ShownPicture>>();

    constructor(private readonly images: DeckImage[]) {}

    // For a canvas of so many pixels for each of the slide. Only those of one slide are held at a time.
    async ofSlide(slide: LaidOutSlide, scale: number): Promise<Pictures> {
        const images = slide.prims.filter((primitive) => primitive.t === "image");
        for (const image of images) this.#held.set(image.path, await this.#read(image, scale));
        const paths = new Set(images.map(({ path }) => path));
        for (const path of this.#held.keys()) if (!paths.has(path)) this.#held.delete(path);
        return new Map([...this.#held].map(([path, { canvas }]) => [path, canvas]));
    }

    readonly shown = (image: ImagePrimitive) => {
        const { path, w, h, sx, sy, sw, sh } = image;
        const key = JSON.stringify([path, w, h, sx, sy, sw, sh]);
        const shown = this.#shown.get(key) ?? this.#cut(image);
        this.#shown.set(key, shown);
        return shown;
    };

    async #read({ path, w, h, sw, sh }: ImagePrimitive, scale: number) {
        const wanted = { path, width: (w / sw) * scale, height: (h / sh) * scale };
        const held = this.#held.get(path);
        const picture = held && isLargeEnough(held, wanted) ? held : await readPicture(wanted);
        if (picture) return picture;
        const name = this.images.find((image) => image.path === path)?.original_name ?? path;
        throw new RpcError({
            code: "IO",
            message: `No se puede leer la imagen «${name}».`,
            recovery: "Vuelve a importarla o quítala de la lámina.",
            retryable: false,
        });
    }

    async #cut(image: ImagePrimitive): Promise<ShownPicture> {
        const { canvas: whole } = await this.#read(image, SHARPNESS);
        const part = {
            x: image.sx * whole.width,
            y: image.sy * whole.height,
            w: image.sw * whole.width,
            h: image.sh * whole.height,
        };
        const canvas = document.createElement("canvas");
        canvas.width = Math.max(1, Math.round(part.w));
        canvas.height = Math.max(1, Math.round(part.h));
        canvas
            .getContext("2d")
            ?.drawImage(whole, part.x, part.y, part.w, part.h, 0, 0, canvas.width, canvas.height);
        const isPhoto = this.images.some(({ path, mime }) => path === image.path && mime === "image/jpeg");
        const mime = isPhoto ? "image/jpeg" : "image/png";
        const file = await encodeCanvas(canvas, mime);
        return { bytes: new Uint8Array(await file.arrayBuffer()), mime };
    }
}
