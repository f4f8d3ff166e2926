import type { Deck, NormRect, Slide, SlideElement, SlideFormat } from "../../../api/contracts";
import type { SlideResources } from "../../../features/slides/context";
import type { SlideFonts } from "../../../features/slides/fonts";
import { layoutSlide } from "../../../features/slides/layout";
import { tidyFrame } from "./frames";

const GAP = 0.015;
const TOLERANCE = 0.001;

const spans = (one: NormRect, other: NormRect) =>
    one.x < other.x + other.w - TOLERANCE && other.x < one.x + one.w - TOLERANCE;
const overlap = (one: NormRect, other: NormRect) =>
    spans(one, other) && one.y < other.y + other.h - TOLERANCE && other.y < one.y + one.h - TOLERANCE;

// A photo or a colour for the whole slide, on which all else stands.
const isBackdrop = ({ frame: { w, h } }: SlideElement) => w > 0.9 && h > 0.9;

// The same place in the safe area of another format.
function mapped({ x, y, w, h }: NormRect, from: SlideFormat["safe"], to: SlideFormat["safe"]): NormRect {
    const across = (1 - to.left - to.right) / (1 - from.left - from.right);
    const down = (1 - to.top - to.bottom) / (1 - from.top - from.bottom);
    return {
        x: to.left + (x - from.left) * across,
        y: to.top + (y - from.top) * down,
        w: w * across,
        h: h * down,
    };
}

// What keeps its place to each other: a text stays on the shape that it stands on.
type Block = { elements: SlideElement[]; frame: NormRect; least: number };

function blocksOf(before: SlideElement[], now: SlideElement[], leastOf: (element: SlideElement) => number) {
    const groups: number[][] = [];
    for (const [index, { frame }] of before.entries()) {
        const met = groups.filter((group) => group.some((other) => overlap(frame, before[other].frame)));
        for (const group of met) groups.splice(groups.indexOf(group), 1);
        groups.push([...met.flat(), index]);
    }
    return groups.map((group): Block => {
        const elements = group.map((index) => now[index]);
        const [x, y] = [
            Math.min(...elements.map(({ frame }) => frame.x)),
            Math.min(...elements.map(({ frame }) => frame.y)),
        ];
        const w = Math.max(...elements.map(({ frame }) => frame.x + frame.w)) - x;
        const h = Math.max(...elements.map(({ frame }) => frame.y + frame.h)) - y;
        return { elements, frame: { x, y, w, h }, least: elements.length > 1 ? h : leastOf(elements[0]) };
    });
}

// From the top down where there is room for it, and up again from the foot. Nothing if they don't all fit.
function stacked(blocks: Block[], tightness: number, top: number, foot: number): NormRect[] | null {
    const frames = blocks.map(({ frame, least }) => ({
        ...frame,
        h: Math.max(least, least + (frame.h - least) * (1 - tightness)),
    }));
    for (const [index, frame] of frames.entries())
        for (const above of frames.slice(0, index))
            if (spans(frame, above)) frame.y = Math.max(frame.y, above.y + above.h + GAP);
    for (const [index, frame] of [...frames.entries()].reverse()) {
        const below = frames.slice(index + 1).filter((other) => spans(frame, other));
        frame.y = Math.min(frame.y, foot - frame.h, ...below.map(({ y }) => y - GAP - frame.h));
    }
    return frames.every(({ y }) => y > top - TOLERANCE) ? frames : null;
}

const FIGURE_LEAST = 0.5;
const SMALLER = [1, 0.9, 0.8, 0.7, 0.6];

// Titles keep their size, so that all slides have the same.
function written(element: SlideElement, share: number): SlideElement {
    const { content } = element;
    if (!("style" in content) || content.type === "TITLE") return element;
    const size = Math.round(content.style.size * share);
    return { ...element, content: { ...content, style: { ...content.style, size } } as typeof content };
}

function refitSlide(slide: Slide, from: SlideFormat, deck: Deck, res: SlideResources, fonts: SlideFonts) {
    const { safe } = deck.format;
    const placed = slide.elements.map((element) =>
        isBackdrop(element) ? element : { ...element, frame: mapped(element.frame, from.safe, safe) },
    );
    const isFree = (element: SlideElement) => !isBackdrop(element);
    for (const share of SMALLER) {
        const now = placed.map((element) => written(element, share));
        const { needs } = layoutSlide(deck, { ...slide, elements: now }, 0, 1, res, fonts, "export");
        const leastOf = ({ id, frame, content }: SlideElement) =>
            ["FIGURE", "CHART", "SHAPE"].includes(content.type) ? FIGURE_LEAST * frame.h : needs[id];
        const blocks = blocksOf(slide.elements.filter(isFree), now.filter(isFree), leastOf).sort(
            (one, other) => one.frame.y - other.frame.y,
        );
        const top = Math.min(safe.top, ...blocks.map(({ frame }) => frame.y));
        const foot = Math.max(1 - safe.bottom, ...blocks.map(({ frame }) => frame.y + frame.h));
        for (const tightness of [0, 0.25, 0.5, 0.75, 1]) {
            const frames = stacked(blocks, tightness, top, foot);
            if (!frames) continue;
            const found = new Map(
                blocks.flatMap(({ elements, frame }, index) =>
                    elements.map((element): [string, NormRect] => [
                        element.id,
                        elements.length > 1
                            ? { ...element.frame, y: element.frame.y + frames[index].y - frame.y }
                            : frames[index],
                    ]),
                ),
            );
            return now.map((element) => ({
                ...element,
                frame: tidyFrame(found.get(element.id) ?? element.frame),
            }));
        }
    }
    return placed.map((element) => ({ ...element, frame: tidyFrame(element.frame) }));
}

// The deck in another format: what stood below each other still does, each component within the slide, and with smaller
// letters only where there is no room otherwise.
export function refit(deck: Deck, format: SlideFormat, res: SlideResources, fonts: SlideFonts): Deck {
    const next = { ...deck, format, kind: format.kind };
    return {
        ...next,
        slides: deck.slides.map((slide) => ({
            ...slide,
            elements: refitSlide(slide, deck.format, next, res, fonts),
        })),
    };
}
