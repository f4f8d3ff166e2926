import type { Deck, NormRect, Slide } from "../../api/contracts";
import type { SlideResources } from "./context";
import type { SlideFonts } from "./fonts";
import { layoutSlide } from "./layout";

const LINE = 1.5;

// What the elements of a slide fill of their frames: a short text leaves most of its own free.
export function filledFrames(deck: Deck, slide: Slide, res: SlideResources, fonts: SlideFonts): NormRect[] {
    const { texts, sizes, height } = layoutSlide(deck, slide, 0, 1, res, fonts, "export");
    return slide.elements.map(({ id, frame, content }) => {
        if (["FIGURE", "CHART", "CALLOUT", "SHAPE"].includes(content.type)) return frame;
        const ends = texts.flatMap(({ elementId, area }) =>
            elementId === id ? (area.y + area.h) / height - frame.y : [],
        );
        // Where there is no text yet, its first line is going to stand.
        return { ...frame, h: Math.min(frame.h, Math.max(...ends, (LINE * sizes[id]) / height)) };
    });
}
