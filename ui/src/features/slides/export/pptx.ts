import PptxGenJS from "pptxgenjs";
import type { Deck, ElementContent, SlideElement, TextAlign, TextStyle } from "../../../api/contracts";
import { formatReference, shortReference } from "../../sources/references";
import { hasData, isLabelled, paletteOf } from "../chart";
import { mixColor } from "../colours";
import { colourOf, fontsOf, type SlideContext, type SlideResources } from "../context";
import {
    CELL_INSET,
    captionSize,
    coiLines,
    isUnchosen,
    lookOfShape,
    NO_CONFLICTS,
    QUOTE_INSET,
    rowHeights,
} from "../elements";
import type { FontKey, SlideFonts } from "../fonts";
import { elementKinds } from "../kinds";
import { type LaidOutSlide, layoutSlide, visibleSlides } from "../layout";
import { type IssueKind, PITCH } from "../primitives";
import { cleanSlide, cleanText, wrapText } from "../text";
import type { Pace, PictureSource } from "./pdf";
import type { ImagePrimitive } from "./pictures";
import { type PptxParts, putRight } from "./pptxPackage";
import { hexOf } from "./xml";

const PIXELS_PER_INCH = 144;

const inches = (pixels: number) => pixels / PIXELS_PER_INCH;
const points = (pixels: number) => Math.round((pixels * 720) / PIXELS_PER_INCH) / 10;

const families: Record<FontKey, { fontFace: string; bold?: true; italic?: true }> = {
    sans: { fontFace: "IBM Plex Sans" },
    sansBold: { fontFace: "IBM Plex Sans", bold: true },
    sansItalic: { fontFace: "IBM Plex Sans", italic: true },
    serif: { fontFace: "IBM Plex Serif" },
    serifBold: { fontFace: "IBM Plex Serif", bold: true },
    mono: { fontFace: "IBM Plex Mono" },
};

const aligns: Record<TextAlign, "left" | "center" | "right"> = {
    LEFT: "left",
    CENTER: "center",
    RIGHT: "right",
};

type Run = PptxGenJS.TextProps;
type Box = { x: number; y: number; w: number; h: number };

const placeOf = ({ x, y, w, h }: Box) => ({ x: inches(x), y: inches(y), w: inches(w), h: inches(h) });

// A text of several lines is as many paragraphs; what follows one follows the last of them.
function paragraphs(text: string, { paraSpaceAfter, ...look }: PptxGenJS.TextPropsOptions = {}): Run[] {
    const lines = text.split("\n");
    return lines.map((line, index) => ({
        text: line,
        options: { ...look, breakLine: true, ...(index === lines.length - 1 && { paraSpaceAfter }) },
    }));
}

const isBlank = (text: string) => !text.trim();

// An element while it is written. "size" is what the layout made of its letters.
type Part = {
    box: Box;
    size: number;
    position: number;
    context: SlideContext;
    slide: PptxGenJS.Slide;
    // The next picture that the layout has placed, if it is this one.
    takePicture: (path: string) => ImagePrimitive | null;
    pictureOf: PictureSource;
    charts: PptxParts["charts"];
    // What the layout had to say of it.
    issues: IssueKind[];
};

type TextBox = {
    font: FontKey;
    style: TextStyle;
    colour?: string;
    more?: PptxGenJS.TextPropsOptions;
};

const plainBox = { isTextBox: true, valign: "top", margin: 0, fit: "none", lang: "es-ES" } as const;

function addTextBox({ slide, box, size, context, position }: Part, kind: string, runs: Run[], text: TextBox) {
    if (runs.length === 0) return;
    const { font, style, colour = colourOf(style, context), more } = text;
    slide.addText(runs, {
        ...placeOf(box),
        ...plainBox,
        ...families[font],
        fontSize: points(size),
        color: hexOf(colour),
        align: aligns[style.align],
        fit: style.shrink ? "shrink" : "none",
        objectName: `${kind} ${position}`,
        ...more,
    });
}

type Note = { text: string; box: Box; size: number; name?: string };

// What stands under a picture, a table or a chart.
function addNote({ slide, context }: Part, { text, box, size, name }: Note) {
    slide.addText(paragraphs(text), {
        ...placeOf(box),
        ...plainBox,
        ...families[context.body],
        fontSize: points(size),
        color: hexOf(context.theme.muted),
        objectName: name,
    });
}

type Drawing = Pick<Part, "slide" | "pictureOf">;

async function addPicture(
    { slide, pictureOf }: Drawing,
    image: ImagePrimitive,
    objectName: string,
    altText: string,
) {
    const { bytes, mime } = await pictureOf(image);
    let binary = "";
    const AT_ONCE = 32_768;
    for (let at = 0; at < bytes.length; at += AT_ONCE)
        binary += String.fromCharCode(...bytes.subarray(at, at + AT_ONCE));
    slide.addImage({ ...placeOf(image), data: `${mime};base64,${btoa(binary)}`, altText, objectName });
}

type Content<Type extends ElementContent["type"]> = Extract<ElementContent, { type: Type }>;

type Writers = {
    [Type in ElementContent["type"]]: (content: Content<Type>, part: Part, kind: string) => unknown;
};

// Begins at the left, whatever its style says, as the drawing does.
const list = { align: "left" } as const;
const bulletOf = (pixels: number) => ({ indent: points(pixels) });

const writers: Writers = {
    TITLE({ text, style }, part, kind) {
        const runs = isBlank(text) ? [] : paragraphs(text);
        const { heading: font } = part.context;
        addTextBox(part, kind, runs, { font, style, more: { lineSpacingMultiple: 0.95 } });
    },

    TEXT({ text, style }, part, kind) {
        const font = style.bold ? part.context.bodyBold : part.context.body;
        addTextBox(part, kind, isBlank(text) ? [] : paragraphs(text), { font, style });
    },

    BULLETS({ items, ordered, style }, part, kind) {
        const font = style.bold ? part.context.bodyBold : part.context.body;
        const bullet = ordered
            ? { type: "number" as const, ...bulletOf(1.6 * part.size) }
            : { characterCode: "2022", ...bulletOf(1.1 * part.size) };
        const runs = items
            .map((item) => item.trim())
            .filter(Boolean)
            .map((text): Run => {
                const options = { bullet, breakLine: true, paraSpaceAfter: points(0.4 * style.size) };
                // Within an item, a new line is no new item.
                return { text: text.replaceAll("\n", " "), options };
            });
        addTextBox(part, kind, runs, { font, style, more: list });
    },

    async FIGURE({ image_path: path, alt, caption }, part, kind) {
        const { context, position, box } = part;
        const placed = path && part.takePicture(path);
        if (placed)
            await addPicture(part, placed, `${kind} ${position}`, alt.trim() || caption.trim() || "Figura");
        if (isBlank(caption)) return;
        const size = captionSize(context);
        const h = wrapText(context.fonts, caption, context.body, size, box.w).length * PITCH * size;
        const name = `Pie de figura ${position}`;
        addNote(part, { text: caption, box: { ...box, y: box.y + box.h - h, h }, size, name });
    },

    TABLE({ header, rows, caption, style }, part, kind) {
        const { slide, context, box, size, position } = part;
        const { theme, background } = context;
        const columns = rows[0]?.length ?? 0;
        if (columns === 0 || rows.every((row) => row.every(isBlank))) return;
        const heights = rowHeights({ header, rows }, { context, size, w: box.w });
        const color = hexOf(mixColor(theme.muted, background, 0.5));
        const cells = rows.map((row, index) => {
            const isHeader = header && index === 0;
            const rule = { type: "solid" as const, pt: isHeader ? 1.5 : 0.75, color };
            const none = { type: "none" as const };
            return row.map((text): PptxGenJS.TableCell => {
                const border: PptxGenJS.TableCellProps["border"] = [none, none, rule, none];
                const fill = isHeader ? { color: hexOf(theme.surface) } : undefined;
                const options = { bold: isHeader, color: hexOf(colourOf(style, context)), border, fill };
                return { text: text.trimEnd(), options };
            });
        });
        slide.addTable(cells, {
            x: inches(box.x),
            y: inches(box.y),
            w: inches(box.w),
            colW: Array(columns).fill(inches(box.w / columns)),
            rowH: heights.map(inches),
            fontFace: families[context.body].fontFace,
            fontSize: points(size),
            // Less than a point would be taken for inches.
            margin: Math.max(1, points(CELL_INSET * size)),
            valign: "top",
            objectName: `${kind} ${position}`,
        });
        if (isBlank(caption)) return;
        const small = 0.8 * size;
        const y = heights.reduce((sum, height) => sum + height, box.y) + 0.4 * size;
        const h = wrapText(context.fonts, caption, context.body, small, box.w).length * PITCH * small;
        addNote(part, {
            text: caption,
            box: { ...box, y, h },
            size: small,
            name: `Pie de tabla ${position}`,
        });
    },

    QUOTE({ text, attribution, source_id: id, style }, part, kind) {
        if (isBlank(text)) return;
        const { theme, body, res } = part.context;
        const source = id ? res.sources.get(id) : undefined;
        const origin = [attribution.trim(), source && cleanText(shortReference(source))]
            .filter(Boolean)
            .join(". ");
        const font = theme.body_font === "PLEX_SANS" ? "sansItalic" : body;
        // The box is upright: what it says holds for all that doesn't differ.
        const runs = paragraphs(`“${text.trim()}”`, {
            ...families[font],
            paraSpaceAfter: points(0.5 * style.size),
        });
        if (origin)
            runs.push({
                text: `— ${origin}`,
                options: { fontSize: points(0.6 * part.size), color: hexOf(theme.muted) },
            });
        // Below the height of the mark that is painted before it.
        const { box } = part;
        const above = Math.min(QUOTE_INSET * part.size, box.h - 1);
        const place = { ...box, y: box.y + above, h: box.h - above };
        addTextBox({ ...part, box: place }, kind, runs, { font: body, style });
    },

    CHART(chart, part, kind) {
        if (!hasData(chart)) return;
        const { slide, context, box, size, position, charts, issues } = part;
        const { theme, background, body, fonts } = context;
        const small = 0.8 * size;
        const source = chart.data_source_note.trim();
        const note = source && `Datos: ${source}`;
        const band = note
            ? wrapText(fonts, note, body, small, box.w).length * PITCH * small + 0.4 * small
            : 0;
        charts.push({
            chart,
            look: {
                colour: colourOf(chart.style, context),
                muted: theme.muted,
                grid: mixColor(theme.muted, background, 0.65),
                colours: paletteOf(context, chart.series.length),
                hasValues: isLabelled(chart) && !issues.includes("NO_VALUES"),
                family: families[body].fontFace,
                size: points(small),
                titleSize: points(1.15 * size),
            },
        });
        // Only its place counts: the chart itself is written later.
        slide.addChart("bar", [{ name: "", labels: [""], values: [0] }], {
            ...placeOf({ ...box, h: Math.max(1, box.h - band) }),
            altText: [chart.title.trim(), source].filter(Boolean).join(". ") || "Gráfico",
            objectName: `${kind} ${position}`,
        });
        if (note)
            addNote(part, {
                text: note,
                box: { ...box, y: box.y + box.h - band + 0.4 * small, h: band },
                size: small,
                name: `Procedencia de los datos ${position}`,
            });
    },

    CALLOUT({ label, text, tone, style }, part, kind) {
        const { context, size } = part;
        const { theme, body, bodyBold } = context;
        const [fill, usual] =
            tone === "ACCENT" ? [theme.accent, theme.accent_text] : [theme.surface, theme.text];
        const runs = [
            ...(isBlank(label)
                ? []
                : paragraphs(label.trim(), {
                      bold: true,
                      fontSize: points(0.78 * size),
                      paraSpaceAfter: points(0.25 * size),
                  })),
            ...(isBlank(text) ? [] : paragraphs(text.trim())),
        ];
        addTextBox(part, kind, runs, {
            font: style.bold ? bodyBold : body,
            style,
            colour: style.color ?? usual,
            more: {
                isTextBox: false,
                shape: "roundRect",
                rectRadius: inches(0.35 * size),
                fill: { color: hexOf(fill) },
                margin: points(0.7 * size),
            },
        });
    },

    BIBLIOGRAPHY({ title, source_ids: ids, style }, part, kind) {
        const { context, size } = part;
        const references = ids.flatMap((id) => context.res.sources.get(id) ?? []);
        if (references.length === 0) return;
        const bullet = { type: "number" as const, ...bulletOf(1.6 * size) };
        const runs = references.map(
            (source): Run => ({
                text: cleanText(formatReference(source)).replaceAll("\n", " "),
                options: { bullet, breakLine: true, paraSpaceAfter: points(0.4 * size) },
            }),
        );
        addTextBox(part, kind, [...headingOf(part, title, 1.5), ...runs], {
            font: context.body,
            style,
            more: list,
        });
    },

    COI({ title, style, ...wanted }, part, kind) {
        const { context, size } = part;
        const lines = coiLines(context.res.conflicts, wanted).map(cleanText);
        if (isUnchosen(context.res.conflicts, lines)) return;
        const runs = (lines.length > 0 ? lines : [NO_CONFLICTS]).flatMap((line) =>
            paragraphs(line, { paraSpaceAfter: points(0.5 * size) }),
        );
        addTextBox(part, kind, [...headingOf(part, title, 1.4), ...runs], {
            font: context.body,
            style,
            more: list,
        });
    },

    SHAPE(content, { slide, context, box, position }, kind) {
        const { shape } = content;
        const { fill, stroke, strokeWidth } = lookOfShape(content, context.theme);
        const name = { objectName: `${kind} ${position}` };
        const line = stroke ? { color: hexOf(stroke), width: points(strokeWidth) } : undefined;
        if (shape === "LINE") {
            slide.addShape("line", { ...placeOf({ ...box, y: box.y + box.h / 2, h: 0 }), ...name, line });
            return;
        }
        slide.addShape(shape === "ELLIPSE" ? "ellipse" : "rect", {
            ...placeOf(box),
            ...name,
            fill: fill ? { color: hexOf(fill) } : undefined,
            line,
        });
    },
};

// The title of a list, in as many of its letters' sizes.
function headingOf({ context, size }: Part, title: string, factor: number) {
    if (isBlank(title)) return [];
    return paragraphs(title.trim(), {
        ...families[context.heading],
        fontSize: points(factor * size),
        paraSpaceAfter: points(0.6 * size),
    });
}

// What every slide has beside its elements.
async function addMargins(drawing: Drawing, deck: Deck, context: SlideContext, logo: ImagePrimitive | null) {
    const { slide } = drawing;
    const { W, H, theme, body } = context;
    const { safe } = deck.format;
    const size = Math.max(14, 0.021 * Math.min(W, H));
    const band = { y: H * (1 - safe.bottom) - 1.4 * size, h: 1.4 * size };
    const look = { ...families[body], fontSize: points(size), color: hexOf(theme.muted) };
    const footer = cleanText(theme.footer_text).trim();
    if (footer)
        slide.addText(footer.replaceAll("\n", " "), {
            ...placeOf({ ...band, x: W * safe.left, w: 0.8 * W * (1 - safe.left - safe.right) }),
            ...plainBox,
            ...look,
            valign: "bottom",
            objectName: "Pie",
        });
    if (theme.show_page_number)
        slide.slideNumber = {
            ...placeOf({ ...band, x: W * (1 - safe.right) - 4 * size, w: 4 * size }),
            ...look,
            align: "right",
            valign: "bottom",
            margin: 0,
        };
    if (logo) await addPicture(drawing, logo, "Logotipo", "Logotipo");
}

// Pictures in the order in which the layout has placed them: those of the figures, then the logo.
function placedPictures({ prims }: LaidOutSlide) {
    const images = prims.filter((primitive) => primitive.t === "image");
    return {
        take: (path: string) => (images[0]?.path === path ? (images.shift() ?? null) : null),
        rest: () => images[0] ?? null,
    };
}

// The visible slides as a presentation that others can go on editing: with their texts, tables, charts and notes.
export async function buildPptx(
    deck: Deck,
    res: SlideResources,
    fonts: SlideFonts,
    pictureOf: PictureSource,
    pace: Pace,
) {
    const { theme, format } = deck;
    const { width: W, height: H } = format;
    const faces = fontsOf(theme);
    const pptx = new PptxGenJS();
    pptx.defineLayout({ name: "VELLAMOR", width: inches(W), height: inches(H) });
    pptx.layout = "VELLAMOR";
    pptx.title = pptx.subject = cleanText(deck.title);
    pptx.company = pptx.author = "";
    pptx.theme = {
        headFontFace: families[faces.heading].fontFace,
        bodyFontFace: families[faces.body].fontFace,
    };
    const charts: PptxParts["charts"] = [];
    const slides = visibleSlides(deck);
    for (const [index, original] of slides.entries()) {
        await pace();
        const laidOut = layoutSlide(deck, original, index, slides.length, res, fonts, "export");
        const { background, sizes, boxes } = laidOut;
        const context: SlideContext = { W, H, theme, fonts, res, mode: "export", background, ...faces };
        const slide = pptx.addSlide();
        slide.background = { color: hexOf(background) };
        const pictures = placedPictures(laidOut);
        for (const [place, element] of cleanSlide(original).elements.entries()) {
            const { id, content }: SlideElement = element;
            const write = writers[content.type] as (
                content: ElementContent,
                part: Part,
                kind: string,
            ) => unknown;
            const part: Part = {
                box: boxes[id],
                size: sizes[id],
                position: place + 1,
                context,
                slide,
                takePicture: pictures.take,
                pictureOf,
                charts,
                issues: laidOut.issues.flatMap(({ elementId, kind }) => (elementId === id ? kind : [])),
            };
            await write(content, part, elementKinds[content.type].label);
        }
        await addMargins({ slide, pictureOf }, deck, context, pictures.rest());
    }
    const file = (await pptx.write({ outputType: "arraybuffer" })) as ArrayBuffer;
    const marks = {
        [elementKinds.BULLETS.label]: theme.accent,
        [elementKinds.BIBLIOGRAPHY.label]: theme.muted,
    };
    return putRight(file, { marks, notes: slides.map((slide) => cleanSlide(slide).notes), charts });
}
