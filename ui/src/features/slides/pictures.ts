import { useEffect, useRef, useState } from "react";
import { mediaUrl } from "../../api/connection";
import type { Deck } from "../../api/contracts";
import type { Rect } from "./primitives";

// How large a picture is needed.
type Wanted = { path: string; width: number; height: number };

export type LoadedPicture = {
    canvas: HTMLCanvasElement;
    // Of the whole picture, upright: phones store upright photos lying down.
    width: number;
    height: number;
};

const [ACROSS, DOWN] = [8, 4];

export function coloursIn({ canvas }: LoadedPicture, { x, y, w, h }: Rect) {
    const small = document.createElement("canvas");
    [small.width, small.height] = [ACROSS, DOWN];
    const context = small.getContext("2d", { willReadFrequently: true });
    if (!context) return [];
    const { width, height } = canvas;
    context.drawImage(canvas, x * width, y * height, w * width, h * height, 0, 0, ACROSS, DOWN);
    const { data } = context.getImageData(0, 0, ACROSS, DOWN);
    return Array.from({ length: ACROSS * DOWN }, (_, index) =>
        [...data.slice(4 * index, 4 * index + 3)].reduce(
            (colour, channel) => colour + channel.toString(16).padStart(2, "0"),
            "#",
        ),
    );
}

const LOGO_HEIGHT = 0.06;

// In pixels of the slide.
function wantedBy({ theme, format, slides }: Deck): Wanted[] {
    const wanted = new Map<string, Wanted>();
    const add = (path: string, width: number, height: number) => {
        const known = wanted.get(path);
        wanted.set(path, {
            path,
            width: Math.ceil(Math.max(width, known?.width ?? 0)),
            height: Math.ceil(Math.max(height, known?.height ?? 0)),
        });
    };
    const logoHeight = LOGO_HEIGHT * Math.min(format.width, format.height);
    if (theme.show_logo && theme.logo_path) add(theme.logo_path, logoHeight, logoHeight);
    for (const { elements } of slides)
        for (const { content, frame } of elements)
            if (content.type === "FIGURE" && content.image_path)
                add(content.image_path, frame.w * format.width, frame.h * format.height);
    return [...wanted.values()];
}

export const isLargeEnough = ({ canvas, width, height }: LoadedPicture, wanted: Wanted) =>
    canvas.width >= Math.min(width, wanted.width) && canvas.height >= Math.min(height, wanted.height);

// No larger than it is needed: thirty photos of a phone would take more memory than many computers have. Null for one that
// can't be read.
export async function readPicture({ path, width, height }: Wanted): Promise<LoadedPicture | null> {
    const picture = new Image();
    picture.crossOrigin = "anonymous";
    picture.src = mediaUrl(path);
    try {
        await picture.decode();
    } catch {
        return null;
    }
    const whole = { width: picture.naturalWidth, height: picture.naturalHeight };
    const scale = Math.min(1, Math.max(width / whole.width, height / whole.height));
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.ceil(whole.width * scale));
    canvas.height = Math.max(1, Math.ceil(whole.height * scale));
    const context = canvas.getContext("2d");
    if (!context) return null;
    context.imageSmoothingQuality = "high";
    context.drawImage(picture, 0, 0, canvas.width, canvas.height);
    return { canvas, ...whole };
}

// The pictures of a deck, one after another, and whether more of them are to come. Those that can't be read are left out, as
// are those that the project no longer has.
export function useDeckPictures(deck: Deck, present: ReadonlySet<string>) {
    const known = useRef(new Map<string, LoadedPicture>());
    const [loaded, setLoaded] = useState<ReadonlyMap<string, LoadedPicture>>(known.current);
    const [attempt, setAttempt] = useState(0);
    // What was wanted when all were there last, and at which attempt.
    const [finished, setFinished] = useState("0 []");
    const wanted = JSON.stringify(wantedBy(deck).filter(({ path }) => present.has(path)));
    const aim = `${attempt} ${wanted}`;
    useEffect(() => {
        const pictures = known.current;
        const all: Wanted[] = JSON.parse(wanted);
        let isWanted = true;
        async function loadAll() {
            for (const path of pictures.keys())
                if (!all.some((one) => one.path === path)) pictures.delete(path);
            for (const one of all) {
                const last = pictures.get(one.path);
                if (last && isLargeEnough(last, one)) continue;
                const picture = await readPicture(one);
                if (!isWanted) return;
                if (picture) pictures.set(one.path, picture);
                setLoaded(new Map(pictures));
            }
            setLoaded(new Map(pictures));
            setFinished(aim);
        }
        void loadAll();
        return () => {
            isWanted = false;
        };
    }, [wanted, aim]);
    return {
        loaded,
        isLoading: finished !== aim,
        // Those that couldn't be read: the computer may have been too busy, or their disk away.
        retry: () => setAttempt((last) => last + 1),
    };
}
