import { memo, useEffect, useRef, useState } from "react";
import { drawSlide } from "../../../features/slides/draw";
import { layoutSlide } from "../../../features/slides/layout";
import { useShown } from "./shown";

const WIDTH = 320;
// Whoever types sees the slide itself.
const PAUSE = 250;

function useIsInSight(canvas: React.RefObject<HTMLCanvasElement | null>) {
    const [isInSight, setIsInSight] = useState(false);
    useEffect(() => {
        if (!canvas.current) return;
        const watch = new IntersectionObserver(([entry]) => setIsInSight(entry.isIntersecting), {
            rootMargin: "200px",
        });
        watch.observe(canvas.current);
        return () => watch.disconnect();
    }, [canvas]);
    return isInSight;
}

// The small picture of a slide, drawn while it is in sight.
export const Thumbnail = memo(function Thumbnail({ id }: { id: string }) {
    const canvas = useRef<HTMLCanvasElement>(null);
    const isDrawn = useRef(false);
    const isInSight = useIsInSight(canvas);
    const index = useShown(({ now }) => now?.deck.slides.findIndex((slide) => slide.id === id) ?? -1);
    const slide = useShown(({ now }) => now?.deck.slides[index]);
    const count = useShown(({ now }) => now?.deck.slides.length ?? 0);
    const theme = useShown(({ now }) => now?.deck.theme);
    const format = useShown(({ now }) => now?.deck.format);
    const res = useShown(({ now }) => now?.res);
    const pictures = useShown(({ now }) => now?.pictures);

    // biome-ignore lint/correctness/useExhaustiveDependencies: these are what the picture is made of
    useEffect(() => {
        if (!isInSight) return;
        const draw = () => {
            const { now } = useShown.getState();
            if (!canvas.current || !slide || !now) return;
            const laidOut = layoutSlide(now.deck, slide, index, count, now.res, now.fonts, "edit");
            drawSlide(canvas.current, laidOut, WIDTH / laidOut.width, now.fonts, now.pictures);
            isDrawn.current = true;
        };
        const timer = setTimeout(draw, isDrawn.current ? PAUSE : 0);
        return () => clearTimeout(timer);
    }, [isInSight, slide, index, count, theme, format, res, pictures]);

    return (
        <canvas
            ref={canvas}
            aria-hidden
            style={format && { aspectRatio: `${format.width} / ${format.height}` }}
        />
    );
});
