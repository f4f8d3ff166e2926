import { useEffect, useRef } from "react";
import { drawSlide, type Pictures } from "./draw";
import type { SlideFonts } from "./fonts";
import type { LaidOutSlide } from "./layout";

const SHARPEST = 2;

type Props = {
    slide: LaidOutSlide;
    fonts: SlideFonts;
    pictures: Pictures;
    // In the page's pixels.
    width: number;
    // What it shows, for those who can't see it. Without it, something else says so.
    label?: string;
};

export function SlidePicture({ slide, fonts, pictures, width, label }: Props) {
    const canvas = useRef<HTMLCanvasElement>(null);
    useEffect(() => {
        const scale = (width / slide.width) * Math.min(SHARPEST, window.devicePixelRatio);
        if (canvas.current && width > 0) drawSlide(canvas.current, slide, scale, fonts, pictures);
    }, [slide, fonts, pictures, width]);
    return (
        <canvas
            ref={canvas}
            style={{ width, aspectRatio: `${slide.width} / ${slide.height}`, display: "block" }}
            role={label ? "img" : undefined}
            aria-label={label}
            aria-hidden={label ? undefined : true}
        />
    );
}
