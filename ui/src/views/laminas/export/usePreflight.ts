import { useEffect, useRef, useState } from "react";
import type { Deck } from "../../../api/contracts";
import type { SlideResources } from "../../../features/slides/context";
import type { SlideFonts } from "../../../features/slides/fonts";
import { type LaidOutSlide, layoutSlide, visibleSlides } from "../../../features/slides/layout";
import { useUnreadTexts } from "../../../kit/unread";
import { useEditor } from "../editing/editor";
import { type PreflightReport, type PrivacyResult, preflight } from "./preflight";

// Whoever writes isn't interrupted.
const PAUSE = 400;

export const notRun: PrivacyResult = { status: "not_run" };

type Drawn = { deck: Deck; res: SlideResources; fonts: SlideFonts; laidOut: LaidOutSlide[] };

// Only slides that have changed since the last time are laid out again.
function drawAgain(deck: Deck, res: SlideResources, fonts: SlideFonts, last: Drawn | null): Drawn {
    const slides = visibleSlides(deck);
    const before = last && visibleSlides(last.deck);
    const isSameLook =
        last?.res === res &&
        last.fonts === fonts &&
        last.deck.theme === deck.theme &&
        last.deck.format === deck.format &&
        before?.length === slides.length;
    const laidOut = slides.map((slide, index) =>
        isSameLook && before?.[index] === slide
            ? last.laidOut[index]
            : layoutSlide(deck, slide, index, slides.length, res, fonts, "export"),
    );
    return { deck, res, fonts, laidOut };
}

// What there is to say of the deck while it is edited. Null until it was looked at first.
export function usePreflight() {
    const { deck, fonts, resources } = useEditor();
    const { res, isLoading, error } = resources;
    const unread = useUnreadTexts();
    const drawn = useRef<Drawn>(null);
    const [report, setReport] = useState<PreflightReport | null>(null);
    // biome-ignore lint/correctness/useExhaustiveDependencies: the report tells of what could not be read too
    useEffect(() => {
        if (isLoading || error) return;
        const timer = setTimeout(() => {
            drawn.current = drawAgain(deck, res, fonts, drawn.current);
            setReport(preflight(deck, res, fonts, notRun, drawn.current.laidOut));
        }, PAUSE);
        return () => clearTimeout(timer);
    }, [deck, res, fonts, unread, isLoading, error]);
    return report;
}
