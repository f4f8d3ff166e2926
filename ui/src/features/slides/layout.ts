import type { Deck, Slide, SlideElement, SlideFormat } from "../../api/contracts";
import { fontsOf, type Place, type SlideContext, type SlideMode, type SlideResources } from "./context";
import { layouts } from "./elements";
import type { FontKey, SlideFonts } from "./fonts";
import { type IssueKind, Pen, type PlacedText, type Primitive, type Rect } from "./primitives";
import { cleanSlide, cleanText, wrapText } from "./text";

export type SlideText = {
    text: string;
    font: FontKey;
    size: number;
    color: string;
    // What it stands on, seen from far away: one colour, or those of a picture.
    backgrounds: string[];
    // Nothing for the footer and the page number.
    elementId: string | null;
    area: Rect;
};

export type SlideIssue = { elementId: string; kind: IssueKind; detail?: string };

export type LaidOutSlide = {
    width: number;
    height: number;
    background: string;
    prims: Primitive[];
    texts: SlideText[];
    issues: SlideIssue[];
    // The size in which each element is written in the end; 0 for those without letters of their own.
    sizes: Record<string, number>;
    // Where each stands.
    boxes: Record<string, Rect>;
    // The height that each would take, as a part of the slide's.
    needs: Record<string, number>;
};

const SMALLEST = 0.6;
const STEP = 0.96;
const TOLERANCE = 0.5;

// Charts, pictures and shapes are fitted into their frame; all others take the height that they need.
const flows = ({ content }: SlideElement) => !["FIGURE", "CHART", "SHAPE"].includes(content.type);

function covers(primitive: Primitive, x: number, y: number) {
    if (primitive.t === "rect" || primitive.t === "image")
        return (
            x >= primitive.x &&
            x <= primitive.x + primitive.w &&
            y >= primitive.y &&
            y <= primitive.y + primitive.h
        );
    if (primitive.t !== "ellipse") return false;
    return ((x - primitive.cx) / primitive.rx) ** 2 + ((y - primitive.cy) / primitive.ry) ** 2 <= 1;
}

// The last picture or filled shape under the middle of the text.
function backgroundsOf(
    { area }: PlacedText,
    below: Primitive[],
    { background, res }: Pick<SlideContext, "background" | "res">,
) {
    const [x, y] = [area.x + area.w / 2, area.y + area.h / 2];
    const under = below.findLast(
        (primitive) =>
            (primitive.t === "image" || ("fill" in primitive && primitive.fill)) && covers(primitive, x, y),
    );
    if (under?.t === "image") {
        const [left, top] = [Math.max(area.x, under.x), Math.max(area.y, under.y)];
        const part = {
            x: under.sx + ((left - under.x) / under.w) * under.sw,
            y: under.sy + ((top - under.y) / under.h) * under.sh,
            w: ((Math.min(area.x + area.w, under.x + under.w) - left) / under.w) * under.sw,
            h: ((Math.min(area.y + area.h, under.y + under.h) - top) / under.h) * under.sh,
        };
        const colours = res.images.get(under.path)?.coloursIn?.(part) ?? [];
        if (colours.length > 0) return colours;
    }
    return [under && "fill" in under && under.fill ? under.fill : background];
}

// In the upper corner of every slide. Nothing without a logo.
function logoBox({ W, H, theme, res }: SlideContext, { safe }: SlideFormat): Rect | null {
    const logo = theme.show_logo && theme.logo_path ? res.images.get(theme.logo_path) : undefined;
    if (!logo) return null;
    const h = 0.06 * Math.min(W, H);
    const w = (h * logo.width) / logo.height;
    return { x: W * (1 - safe.right) - w, y: H * safe.top, w, h };
}

const meet = (one: Rect, other: Rect) =>
    one.x < other.x + other.w &&
    one.x + one.w > other.x &&
    one.y < other.y + other.h &&
    one.y + one.h > other.y;

// What would run into the logo ends before it, as long as that leaves it most of its width.
function besideLogo(box: Rect, logo: Rect): Rect {
    const left = meet(box, logo) ? logo.x - logo.h / 2 - box.x : box.w;
    return left > box.w / 2 ? { ...box, w: left } : box;
}

// A title always leaves the logo its room; all others only if one of their texts would lie under it.
function placeElement(element: SlideElement, context: SlideContext, logo: Rect | null) {
    const { frame, content } = element;
    const { W, H } = context;
    const whole = { x: frame.x * W, y: frame.y * H, w: frame.w * W, h: frame.h * H };
    const box = logo && content.type === "TITLE" ? besideLogo(whole, logo) : whole;
    const drawn = { box, ...layoutElement(element, box, context) };
    const isCovered = ({ pen }: { pen: Pen }) => logo && pen.texts.some(({ area }) => meet(area, logo));
    if (!logo || !isCovered(drawn)) return drawn;
    const beside = besideLogo(box, logo);
    const narrow = { box: beside, ...layoutElement(element, beside, context) };
    if (!isCovered(narrow)) return narrow;
    drawn.pen.report("UNDER_LOGO");
    return drawn;
}

function layoutElement(element: SlideElement, box: Rect, context: SlideContext) {
    const { content } = element;
    const style = "style" in content ? content.style : null;
    const base = style?.size ?? 0;
    const draw = (size: number) => {
        const pen = new Pen(context.fonts);
        const layout = layouts[content.type] as (content: SlideElement["content"], place: Place) => number;
        return { pen, size, excess: layout(content, { ...box, pen, size, context }) - box.h };
    };
    let drawn = draw(base);
    if (style?.shrink && flows(element))
        while (drawn.excess > TOLERANCE && drawn.size > SMALLEST * base)
            drawn = draw(Math.max(SMALLEST * base, drawn.size * STEP));
    if (drawn.size < base) drawn.pen.report("SHRUNK");
    if (flows(element) && drawn.excess > TOLERANCE)
        drawn.pen.report(
            content.type === "BIBLIOGRAPHY" ? "REFERENCES_CUT" : "OVERFLOW",
            `${Math.round(drawn.excess)} px`,
        );
    return drawn;
}

// What every slide has beside its elements.
function drawMargins(
    pen: Pen,
    { W, H, theme, body }: SlideContext,
    deck: Deck,
    page: string,
    logo: Rect | null,
) {
    const { safe } = deck.format;
    const size = Math.max(14, 0.021 * Math.min(W, H));
    const y = H * (1 - safe.bottom) - pen.fonts.metrics(body, size).descent;
    const look = { font: body, size, color: theme.muted };
    const write = (text: string, x: number) => {
        const w = pen.fonts.measure(text, body, size);
        pen.check({ ...look, text, area: { x, y: y - size, w, h: size } });
        pen.label({ ...look, text, x, y });
    };
    const pageWidth = theme.show_page_number ? pen.fonts.measure(page, body, size) : 0;
    if (theme.show_page_number) write(page, W * (1 - safe.right) - pageWidth);
    const footer = cleanText(theme.footer_text).trim();
    const room = W * (1 - safe.left - safe.right) - pageWidth - size;
    if (footer) write(wrapText(pen.fonts, footer, body, size, room)[0], W * safe.left);
    if (logo && theme.logo_path)
        pen.draw({ t: "image", ...logo, path: theme.logo_path, sx: 0, sy: 0, sw: 1, sh: 1 });
}

// Turns a slide into what is painted. index and count only feed the page number.
export function layoutSlide(
    deck: Deck,
    slide: Slide,
    index: number,
    count: number,
    res: SlideResources,
    fonts: SlideFonts,
    mode: SlideMode,
): LaidOutSlide {
    const { theme, format } = deck;
    const background = slide.background ?? theme.background;
    const size = { W: format.width, H: format.height };
    const context = { ...size, theme, fonts, res, mode, background, ...fontsOf(theme) };
    const laidOut: LaidOutSlide = {
        width: format.width,
        height: format.height,
        background,
        prims: [],
        texts: [],
        issues: [],
        sizes: {},
        boxes: {},
        needs: {},
    };
    const logo = logoBox(context, format);
    const add = (pen: Pen, elementId: string | null) => {
        const below = laidOut.prims.length;
        laidOut.prims.push(...pen.prims);
        for (const text of pen.texts) {
            const under = laidOut.prims.slice(0, below + text.above);
            const { above: _, ...seen } = text;
            laidOut.texts.push({ ...seen, backgrounds: backgroundsOf(text, under, context), elementId });
        }
    };
    for (const element of cleanSlide(slide).elements) {
        const { box, pen, size, excess } = placeElement(element, context, logo);
        laidOut.sizes[element.id] = size;
        laidOut.boxes[element.id] = box;
        laidOut.needs[element.id] = (box.h + excess) / format.height;
        for (const issue of pen.issues) laidOut.issues.push({ elementId: element.id, ...issue });
        add(pen, element.id);
    }
    const margins = new Pen(fonts);
    drawMargins(margins, context, deck, `${index + 1} / ${count}`, logo);
    add(margins, null);
    return laidOut;
}

export const visibleSlides = (deck: Deck) => deck.slides.filter(({ hidden }) => !hidden);

// What is exported closes the gaps that hidden slides leave.
export function layoutDeck(deck: Deck, res: SlideResources, fonts: SlideFonts, mode: SlideMode) {
    const slides = mode === "export" ? visibleSlides(deck) : deck.slides;
    return slides.map((slide, index) => layoutSlide(deck, slide, index, slides.length, res, fonts, mode));
}
