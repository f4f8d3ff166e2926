import type { ConflictDisclosure, DeckTheme, ElementContent } from "../../api/contracts";
import { formatReference, shortReference } from "../sources/references";
import { layoutChart } from "./chart";
import { mixColor } from "./colours";
import { colourOf, guide, type Place } from "./context";
import { cleanText, wrapText } from "./text";

export const NO_CONFLICTS = "Sin conflictos de intereses declarados.";

type Content<Type extends ElementContent["type"]> = Extract<ElementContent, { type: Type }>;

// Draws an element into its frame, and gives the height that it needs.
type Layouts = { [Type in ElementContent["type"]]: (content: Content<Type>, place: Place) => number };

const isBlank = (text: string) => !text.trim();

export const captionSize = ({ W, H }: { W: number; H: number }) => Math.max(14, 0.024 * Math.min(W, H));

export function coiLines(
    conflicts: ConflictDisclosure[],
    { include_all, conflict_ids }: Pick<Content<"COI">, "include_all" | "conflict_ids">,
) {
    return conflicts
        .filter(({ id }) => include_all || conflict_ids.includes(id))
        .map(
            ({ statement, relationship, entity }) =>
                statement.trim() || `${relationship.trim()} · ${entity.trim()}`,
        )
        .filter((line) => !/^[·\s]*$/.test(line));
}

// Whoever has declared interests, and chosen none of them for a slide, doesn't say that there are none.
export const isUnchosen = (conflicts: ConflictDisclosure[], lines: string[]) =>
    conflicts.length > 0 && lines.length === 0;

// Between the edge of a cell and its text, in as many of its letters' sizes.
export const CELL_INSET = 0.45;
const CELL_PITCH = 1.3;

export function rowHeights(
    { header, rows }: Pick<Content<"TABLE">, "header" | "rows">,
    { context, size, w }: Pick<Place, "context" | "size" | "w">,
) {
    const { fonts, body, bodyBold } = context;
    const inset = CELL_INSET * size;
    return rows.map((row, index) => {
        const font = header && index === 0 ? bodyBold : body;
        const width = Math.max(1, w / row.length - 2 * inset);
        const lines = row.map((text) => wrapText(fonts, text, font, size, width).length);
        return Math.max(1, ...lines) * CELL_PITCH * size + 2 * inset;
    });
}

// A line without a width of its own has the usual one. Only where neither the line nor the filling was chosen, the theme
// fills the shape.
export function lookOfShape(
    { shape, fill, stroke, stroke_width: width }: Content<"SHAPE">,
    theme: DeckTheme,
) {
    const isLine = shape === "LINE";
    const strokeWidth = width > 0 ? width : isLine && !stroke ? 3 : stroke ? 2 : 0;
    return {
        fill: fill ?? (stroke ? undefined : theme.surface),
        stroke: stroke ?? (isLine ? (fill ?? theme.muted) : width > 0 ? theme.muted : undefined),
        strokeWidth: isLine ? Math.max(1, strokeWidth) : strokeWidth,
    };
}

// How far below its top a quotation begins, in its letters' sizes: beside the large mark before it.
export const QUOTE_MARK = 2.4;
export const QUOTE_INSET = 0.62 * QUOTE_MARK;

export const layouts: Layouts = {
    TITLE({ text, style }, place) {
        const { pen, context, size, ...box } = place;
        const font = context.heading;
        if (isBlank(text)) {
            pen.report("EMPTY");
            return guide(place, "Escribe el título", { font });
        }
        const { align } = style;
        return pen.text({ ...box, text, font, size, color: colourOf(style, context), align, pitch: 1.15 });
    },

    TEXT({ text, style }, place) {
        const { pen, context, size, ...box } = place;
        if (isBlank(text)) {
            pen.report("EMPTY");
            return guide(place, "Escribe el texto");
        }
        const font = style.bold ? context.bodyBold : context.body;
        return pen.text({ ...box, text, font, size, color: colourOf(style, context), align: style.align });
    },

    BULLETS({ items, ordered, style }, place) {
        const { pen, context, size, x, y, w } = place;
        const { body, bodyBold, theme } = context;
        const texts = items.map((item) => item.trim()).filter(Boolean);
        if (texts.length === 0) {
            pen.report("EMPTY");
            return guide(place, "• Escribe los puntos de la lista");
        }
        const indent = ordered
            ? pen.fonts.measure(`${texts.length}. `, bodyBold, size) + 0.2 * size
            : 1.1 * size;
        const font = style.bold ? bodyBold : body;
        let cursor = y;
        for (const [index, text] of texts.entries()) {
            if (index > 0) cursor += 0.4 * size;
            const marker = ordered ? { text: `${index + 1}.`, font: bodyBold } : { text: "•", font: body };
            pen.text({ x, y: cursor, w: indent, size, color: theme.accent, ...marker });
            cursor += pen.text({
                x: x + indent,
                y: cursor,
                w: Math.max(1, w - indent),
                text,
                font,
                size,
                color: colourOf(style, context),
            });
        }
        return cursor - y;
    },

    FIGURE({ image_path: path, caption, fit }, place) {
        const { pen, context, x, y, w, h } = place;
        const { theme, body, res } = context;
        const size = captionSize(context);
        const look = { x, w, text: caption, font: body, size, color: theme.muted };
        const captionHeight = isBlank(caption) ? 0 : pen.heightOf(caption, body, size, w) + 0.5 * size;
        const height = Math.max(1, h - captionHeight);
        const image = path ? res.images.get(path) : undefined;
        if (path && image) {
            const [shape, room] = [image.width / image.height, w / height];
            if (fit === "COVER") {
                const [sw, sh] = shape > room ? [room / shape, 1] : [1, shape / room];
                pen.draw({
                    t: "image",
                    x,
                    y,
                    w,
                    h: height,
                    path,
                    sx: (1 - sw) / 2,
                    sy: (1 - sh) / 2,
                    sw,
                    sh,
                });
            } else {
                const [width, tall] = shape > room ? [w, w / shape] : [height * shape, height];
                const corner = { x: x + (w - width) / 2, y: y + (height - tall) / 2 };
                pen.draw({ t: "image", ...corner, w: width, h: tall, path, sx: 0, sy: 0, sw: 1, sh: 1 });
            }
        } else {
            pen.report("MISSING_IMAGE", path ? "El archivo de la imagen ya no está disponible." : undefined);
            if (context.mode === "edit") {
                pen.draw({
                    t: "rect",
                    x,
                    y,
                    w,
                    h: height,
                    stroke: theme.muted,
                    strokeWidth: 2,
                    dashed: true,
                });
                const text = path
                    ? "Imagen no disponible"
                    : "Importa una imagen (con su licencia) desde el panel";
                const inset = { x: x + size, y: y + size, w: Math.max(1, w - 2 * size) };
                guide(place, text, { ...inset, size: 1.2 * size, color: theme.muted });
            }
        }
        if (captionHeight > 0) pen.text({ ...look, y: y + height + 0.5 * size });
        return h;
    },

    TABLE({ header, rows, caption, style }, place) {
        const { pen, context, size: n, x, y, w } = place;
        const { theme, background, body, bodyBold } = context;
        const columns = rows[0]?.length ?? 0;
        if (columns === 0 || rows.every((row) => row.every(isBlank))) {
            pen.report("EMPTY");
            if (context.mode === "export") return 0;
        }
        const inset = CELL_INSET * n;
        const width = w / Math.max(1, columns);
        const stroke = mixColor(theme.muted, background, 0.5);
        const heights = rowHeights({ header, rows }, place);
        let cursor = y;
        for (const [index, row] of rows.entries()) {
            const isHeader = header && index === 0;
            const font = isHeader ? bodyBold : body;
            const cell = { w: Math.max(1, width - 2 * inset), font, size: n };
            const height = heights[index];
            if (isHeader) pen.draw({ t: "rect", x, y: cursor, w, h: height, fill: theme.surface });
            for (const [column, text] of row.entries())
                pen.text({
                    ...cell,
                    x: x + column * width + inset,
                    y: cursor + inset,
                    text,
                    color: colourOf(style, context),
                    pitch: CELL_PITCH,
                });
            cursor += height;
            const strokeWidth = isHeader ? 2 : 1;
            pen.draw({ t: "line", x1: x, y1: cursor, x2: x + w, y2: cursor, stroke, strokeWidth });
        }
        if (!isBlank(caption)) {
            const look = { font: body, size: 0.8 * n, color: theme.muted };
            cursor += 0.4 * n;
            cursor += pen.text({ x, y: cursor, w, text: caption, ...look });
        }
        return cursor - y;
    },

    QUOTE({ text, attribution, source_id: sourceId, style }, place) {
        const { pen, context, size: n, x, y, w } = place;
        const { theme, body, heading, res } = context;
        if (isBlank(text)) {
            pen.report("EMPTY");
            return guide(place, "Escribe la cita literal");
        }
        const mark = QUOTE_MARK * n;
        const { ascent } = pen.fonts.metrics(heading, mark);
        pen.label({
            x,
            y: y + 0.82 * ascent,
            text: "“",
            font: heading,
            size: mark,
            color: theme.accent,
        });
        const { align } = style;
        const font = theme.body_font === "PLEX_SANS" ? "sansItalic" : body;
        const color = colourOf(style, context);
        let cursor = y + QUOTE_INSET * n;
        cursor += pen.text({ x, y: cursor, w, text, font, size: n, color, align, pitch: 1.3 });
        const source = sourceId ? res.sources.get(sourceId) : undefined;
        if (sourceId && !source) pen.report("MISSING_SOURCE", sourceId);
        const origin = [attribution.trim(), source && cleanText(shortReference(source))]
            .filter(Boolean)
            .join(". ");
        if (origin) {
            const look = { text: `— ${origin}`, font: body, size: 0.6 * n, color: theme.muted, align };
            cursor += 0.5 * n;
            cursor += pen.text({ x, y: cursor, w, ...look });
        }
        return cursor - y;
    },

    CHART(chart, place) {
        const { source_id: source } = chart;
        if (source && !place.context.res.sources.has(source)) place.pen.report("MISSING_SOURCE", source);
        return layoutChart(chart, place);
    },

    CALLOUT({ label, text, tone, style }, place) {
        const { pen, context, size: n, x, y, w, h } = place;
        const { theme, body, bodyBold } = context;
        const [fill, usual] =
            tone === "ACCENT" ? [theme.accent, theme.accent_text] : [theme.surface, theme.text];
        const color = style.color ?? usual;
        const isEmpty = isBlank(label) && isBlank(text);
        if (isEmpty) {
            pen.report("EMPTY");
            if (context.mode === "export") return 0;
        }
        const inset = 0.7 * n;
        const inner = { x: x + inset, w: Math.max(1, w - 2 * inset), color, align: style.align };
        pen.draw({ t: "rect", x, y, w, h, fill, radius: 0.35 * n });
        let cursor = y + inset;
        if (isEmpty)
            cursor += guide(place, "Escribe el mensaje destacado", {
                ...inner,
                y: cursor,
                color: mixColor(color, fill, 0.4),
            });
        if (!isBlank(label))
            cursor +=
                pen.text({ ...inner, y: cursor, text: label, font: bodyBold, size: 0.78 * n }) + 0.25 * n;
        if (!isBlank(text))
            cursor += pen.text({
                ...inner,
                y: cursor,
                text,
                font: style.bold ? bodyBold : body,
                size: n,
            });
        return cursor + inset - y;
    },

    BIBLIOGRAPHY({ title, source_ids: ids, style }, place) {
        const { pen, context, size: n, x, y, w } = place;
        const { theme, body, heading, res } = context;
        const color = colourOf(style, context);
        let cursor = y;
        if (!isBlank(title)) {
            const look = { text: title, font: heading, size: 1.5 * n, color, pitch: 1.2 };
            cursor += pen.text({ x, y: cursor, w, ...look }) + 0.6 * n;
        }
        if (ids.length === 0) {
            pen.report("EMPTY");
            const text = "Añade referencias de tu biblioteca de fuentes desde el panel.";
            cursor += guide(place, text, { y: cursor, color: theme.muted });
        }
        const indent = pen.fonts.measure(`${ids.length}. `, body, n) + 0.2 * n;
        const entry = { x: x + indent, w: Math.max(1, w - indent) };
        let number = 0;
        for (const id of ids) {
            const source = res.sources.get(id);
            if (!source) {
                pen.report("MISSING_SOURCE", id);
                const text = "[Fuente no disponible en la biblioteca: no se exportará]";
                const height = guide(place, text, { ...entry, y: cursor, color: theme.muted });
                if (height > 0) cursor += height + 0.4 * n;
                continue;
            }
            number++;
            const foot = cursor + pen.footOf(body, n);
            pen.label({ x, y: foot, text: `${number}.`, font: body, size: n, color: theme.muted });
            const text = cleanText(formatReference(source));
            cursor += pen.text({ ...entry, y: cursor, text, font: body, size: n, color }) + 0.4 * n;
        }
        return cursor - y;
    },

    COI({ title, style, ...wanted }, place) {
        const { pen, context, size: n, x, y, w } = place;
        const { body, heading, res } = context;
        const color = colourOf(style, context);
        const lines = coiLines(res.conflicts, wanted).map(cleanText);
        if (isUnchosen(res.conflicts, lines)) {
            pen.report("EMPTY");
            return guide(place, "Elige en el panel qué declaraciones muestra la lámina.");
        }
        let cursor = y;
        if (!isBlank(title)) {
            const look = { text: title, font: heading, size: 1.4 * n, color, pitch: 1.2 };
            cursor += pen.text({ x, y: cursor, w, ...look }) + 0.6 * n;
        }
        if (lines.length === 0) {
            pen.report("NO_COI_DECLARED");
            return cursor + pen.text({ x, y: cursor, w, text: NO_CONFLICTS, font: body, size: n, color }) - y;
        }
        for (const text of lines)
            cursor += pen.text({ x, y: cursor, w, text, font: body, size: n, color }) + 0.5 * n;
        return cursor - y;
    },

    SHAPE(content, { pen, context, x, y, w, h }) {
        const { shape } = content;
        const { fill, stroke, strokeWidth } = lookOfShape(content, context.theme);
        if (shape === "RECTANGLE") pen.draw({ t: "rect", x, y, w, h, fill, stroke, strokeWidth });
        if (shape === "ELLIPSE")
            pen.draw({
                t: "ellipse",
                cx: x + w / 2,
                cy: y + h / 2,
                rx: w / 2,
                ry: h / 2,
                fill,
                stroke,
                strokeWidth,
            });
        if (shape === "LINE" && stroke)
            pen.draw({ t: "line", x1: x, y1: y + h / 2, x2: x + w, y2: y + h / 2, stroke, strokeWidth });
        return h;
    },
};
