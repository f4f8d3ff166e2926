import { useEffect, useState } from "react";
import { previewFrameUrl } from "../../api/connection";
import { Icon } from "../../kit/Icon";

const EVERY = 3_000;
const WIDTH = 48;
const HEIGHT = 27;

// Nothing of a picture that was there before: a camera that is gone leaves its last one behind.
async function brightness(stream: string, last: { name: string | null }) {
    const reply = await fetch(previewFrameUrl(stream), { cache: "no-store" });
    const name = reply.headers.get("etag");
    if (name !== null && name === last.name) return null;
    last.name = name;
    const picture = await createImageBitmap(await reply.blob());
    const canvas = Object.assign(document.createElement("canvas"), { width: WIDTH, height: HEIGHT });
    const context = canvas.getContext("2d", { willReadFrequently: true });
    if (!context) return null;
    context.drawImage(picture, 0, 0, WIDTH, HEIGHT);
    picture.close();
    const { data } = context.getImageData(0, 0, WIDTH, HEIGHT);
    let sum = 0;
    for (let at = 0; at < data.length; at += 4)
        sum += 0.2126 * data[at] + 0.7152 * data[at + 1] + 0.0722 * data[at + 2];
    return sum / (WIDTH * HEIGHT);
}

function advice(light: number) {
    if (light < 45) return "Imagen oscura: añade luz";
    return light > 215 ? "Imagen quemada: reduce luz" : "Luz correcta";
}

// Whether the speaker stands in enough light, and not in too much.
export function Light({ stream }: { stream: string }) {
    const [light, setLight] = useState<number | null>(null);
    useEffect(() => {
        let isShown = true;
        const last = { name: null };
        const look = async () => {
            const found = await brightness(stream, last).catch(() => null);
            if (isShown) setLight(found);
        };
        void look();
        const timer = setInterval(look, EVERY);
        return () => {
            isShown = false;
            clearInterval(timer);
        };
    }, [stream]);
    if (light === null) return null;
    const text = advice(light);
    return (
        <li
            data-warn={text !== "Luz correcta" || undefined}
            title="Indicador orientativo calculado en local a partir de la vista previa"
        >
            <Icon name="bulb" size={14} />
            {text}
        </li>
    );
}
