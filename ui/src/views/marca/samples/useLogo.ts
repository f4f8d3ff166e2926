import { useEffect, useState } from "react";
import type { KitDerivation } from "../../../api/contracts";
import { cropped, drawLogo, fetchLogo } from "../../../features/brand/logoPicture";

const HEIGHT = 512;

// The logo as it stands in the corner of slides: the monogram, or the author's own.
export function logoSource({ logos, imported_logo: own }: KitDerivation) {
    if (logos) return cropped(logos.mark);
    return own && fetchLogo(own.path, own.format === "SVG");
}

// The last one stays until the next is drawn.
export function useLogo(derived: KitDerivation) {
    const { logos, imported_logo: own } = derived;
    const [picture, setPicture] = useState<HTMLCanvasElement | null>(null);
    const key = logos?.mark.svg ?? own?.path;
    // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the logo
    useEffect(() => {
        let isWanted = true;
        async function draw() {
            const source = await logoSource(derived);
            return source ? drawLogo(source, HEIGHT) : null;
        }
        draw()
            .catch(() => null)
            .then((drawn) => isWanted && setPicture(drawn));
        return () => {
            isWanted = false;
        };
    }, [key]);
    return picture;
}
