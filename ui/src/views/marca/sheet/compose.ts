import type { PDFDocument } from "pdf-lib";
import type {
    AspectPreset,
    KitDerivation,
    LogoVariantKind,
    ResolvedFont,
    SlidePresets,
    VerticalPosition,
} from "../../../api/contracts";
import { isLongLogo } from "../../../features/brand/logoPicture";
import { newPdf, toBytes } from "../../../features/pdf/document";
import { parseHexColor } from "../../../features/slides/colours";
import { buildPdf } from "../../../features/slides/export/pdf";
import { fontKeyFor, type SlideFonts } from "../../../features/slides/fonts";
import { loadOwnFont } from "../../../features/videoTexts/ownFonts";
import { readScript } from "../../../features/videoTexts/subtitleScript";
import { loadFonts, placeTexts } from "../../../features/videoTexts/textPainter";
import { writeNumber } from "../../../kit/numbers";
import { formatRatio, roles } from "../palette";
import { mockSlides } from "../samples/mockDecks";
import {
    Faces,
    grey,
    HEADING,
    ink,
    LINE,
    MARGIN,
    ROOM,
    rule,
    type SheetFont,
    SheetWriter,
    warning,
} from "./page";

export type SheetContent = {
    derived: KitDerivation;
    revision: number;
    registryNotice: string;
    hasConsent: boolean;
    presets: SlidePresets;
    slideFonts: SlideFonts;
    // The logo as it stands on slides.
    logo: { bytes: Uint8Array; width: number; height: number } | null;
    date: Date;
};

type SheetFonts = Record<"heading" | "headingBold" | "body" | "bodyBold", SheetFont>;

async function fontOf({ builtin, family, path, pdf }: ResolvedFont, isBold: boolean, { bytes }: SlideFonts) {
    if (builtin)
        return {
            label: family,
            bytes: bytes[fontKeyFor(builtin, isBold)],
            isOwn: false,
            canEmbed: true,
        };
    const own = await loadOwnFont({ family, path: path ?? "", weight: 400 });
    return { label: family, bytes: own.bytes, isOwn: true, canEmbed: pdf };
}

const captions: Record<LogoVariantKind, string> = {
    COLOR: "Color · sobre el fondo de la marca",
    MONO: "Monocroma · fondos claros e impresión",
    NEGATIVE: "Negativo · fondos oscuros o fotografía",
};

const uses = {
    primary: "Logotipo, titulares, rótulo",
    secondary: "Tablas, llamadas, cajas",
    accent: "Cifras, enlaces, detalles",
    text: "Texto principal",
    background: "Láminas y publicaciones",
};

const positions: Record<VerticalPosition, string> = {
    TOP: "arriba",
    MIDDLE: "en el centro",
    BOTTOM: "abajo",
};

const percent = (value: number) => `${writeNumber(Math.round(value * 10) / 10)} %`;

class Sheet {
    constructor(
        private readonly pdf: PDFDocument,
        private readonly writer: SheetWriter,
        private readonly fonts: SheetFonts,
        private readonly content: SheetContent,
    ) {}

    async write() {
        const { writer, fonts, content } = this;
        const { kit } = content.derived;
        writer.paragraph(kit.public_name || "Mi marca", fonts.headingBold, 26, { line: 34 / 26 });
        if (kit.tagline) writer.paragraph(kit.tagline, fonts.body, 12.5, { colour: grey, line: 20 / 12.5 });
        writer.heading("Logotipo");
        await this.#logo();
        writer.heading("Paleta");
        this.#palette();
        writer.heading("Contraste medido (WCAG 2.x)");
        this.#contrast();
        writer.newPage();
        writer.heading("Tipografía");
        this.#typefaces();
        writer.heading("Plantilla de lámina");
        await this.#slides();
        writer.heading("Vídeo: subtítulos, rótulo inferior y zona segura");
        this.#video();
        this.#notices();
    }

    #notices() {
        const { writer, fonts, content } = this;
        const size = 8.5;
        const notices = [content.registryNotice];
        if (content.derived.logos)
            notices.push(
                "El logotipo es un monograma tipográfico generado a partir de las iniciales con formas geométricas básicas. No imita ninguna marca existente.",
            );
        const lines = notices.flatMap((notice) => writer.lines(notice, fonts.body, size, ROOM));
        writer.close(HEADING + lines.length * size * LINE + 4);
        writer.heading("Avisos");
        for (const [index, notice] of notices.entries()) {
            writer.paragraph(notice, fonts.body, size, { colour: index === 0 ? ink : grey });
            writer.y += 4;
        }
    }

    async #logo() {
        const { writer, fonts, content } = this;
        const { logos, imported_logo: own, kit, colors } = content.derived;
        const width = (ROOM - 20) / 3;
        const place = (index: number) => MARGIN + index * (width + 10);
        if (logos) {
            writer.need(206);
            const half = (ROOM - 10) / 2;
            const tiles = isLongLogo(logos.variants[0])
                ? [
                      { x: MARGIN, top: 0, w: ROOM, h: 50 },
                      { x: MARGIN, top: 66, w: half, h: 30 },
                      { x: MARGIN + half + 10, top: 66, w: half, h: 30 },
                  ]
                : [0, 1, 2].map((index) => ({ x: place(index), top: 0, w: width, h: 96 }));
            for (const [index, variant] of logos.variants.entries()) {
                const { x, top, w, h } = tiles[index];
                writer.rect(x, writer.y + top, w, h, { fill: variant.backdrop, border: rule });
                writer.logo(variant, x, writer.y + top, w, h, 4);
                writer.text(captions[variant.variant], x, writer.y + top + h + 5, fonts.body, 7.5, grey);
            }
            writer.y += 118;
            this.#mark();
        } else if (own && content.logo) {
            writer.need(136);
            const { bytes, width: w, height: h } = content.logo;
            const picture = await this.pdf.embedPng(bytes);
            const scale = Math.min((width - 24) / w, 72 / h);
            const size = { width: w * scale, height: h * scale };
            for (const [index, fill] of [kit.palette.background, "#FFFFFF", colors.darkest].entries()) {
                writer.rect(place(index), writer.y, width, 96, { fill, border: rule });
                writer.page.drawImage(picture, {
                    x: place(index) + (width - size.width) / 2,
                    y: writer.under(writer.y + (96 - size.height) / 2, size.height),
                    ...size,
                });
            }
            writer.y += 104;
            writer.paragraph(
                `Logotipo importado (${own.original_name}). Licencia declarada: ${own.license}. Se muestra sobre el fondo de la marca, sobre blanco y sobre oscuro.`,
                fonts.body,
                8.5,
                { colour: grey },
            );
            writer.y += 4;
        } else {
            writer.paragraph(
                "La marca no tiene logotipo: los contenidos llevan solo el nombre.",
                fonts.body,
                9,
                { colour: grey },
            );
        }
    }

    #mark() {
        const { writer, fonts, content } = this;
        const mark = content.derived.logos?.mark;
        if (!mark) return;
        const top = writer.y;
        writer.rect(MARGIN, top, 84, 84, { fill: mark.backdrop, border: rule });
        const drawn = writer.logo(mark, MARGIN, top, 84, 84, 0);
        const space = mark.clear_space * drawn.scale;
        writer.rect(
            drawn.x + space,
            drawn.top + space,
            mark.width * drawn.scale - 2 * space,
            mark.height * drawn.scale - 2 * space,
            { border: grey, dash: [2, 2] },
        );
        writer.text("Área de protección y tamaño mínimo", 144, top + 4, fonts.bodyBold, 9);
        writer.y = top + 18;
        writer.paragraph(
            "Alrededor del logotipo queda libre al menos ¼ del lado del monograma por cada lado; los archivos SVG y PNG ya incluyen ese margen. Tamaño mínimo del monograma en pantalla: 24 px. No lo deformes, no lo recolorees fuera de estas tres variantes y no lo coloques sobre fondos con poco contraste.",
            fonts.body,
            8.5,
            { x: 144, width: 405.28 },
        );
        writer.y = Math.max(writer.y, top + 84) + 6;
    }

    #palette() {
        const { writer, fonts, content } = this;
        const width = (ROOM - 32) / 5;
        writer.need(100);
        for (const [index, { key, label }] of roles.entries()) {
            const colour = content.derived.kit.palette[key];
            const x = MARGIN + index * (width + 8);
            writer.rect(x, writer.y, width, 46, { fill: colour, border: rule });
            writer.text(label, x, writer.y + 51, fonts.bodyBold, 9);
            writer.text(colour, x, writer.y + 63, fonts.body, 8.5);
            writer.text(`RGB ${parseHexColor(colour).join(" · ")}`, x, writer.y + 74, fonts.body, 7, grey);
            writer.text(uses[key], x, writer.y + 84, fonts.body, 7, grey);
        }
        writer.y += 98;
    }

    #contrast() {
        const { writer, fonts, content } = this;
        writer.paragraph(
            "Cada par se usa de verdad en los contenidos. Mínimos: 4,5:1 para texto y 3:1 para elementos gráficos y texto grande. Las razones se redondean siempre hacia abajo.",
            fonts.body,
            8.5,
            { colour: grey },
        );
        writer.y += 6;
        const { checks } = content.derived;
        // A little closer where that keeps them on one page: the next section begins a new one.
        const closer = writer.room / checks.length;
        const height = closer >= 21.5 && closer < 25 ? closer - 0.1 : 25;
        for (const check of checks) {
            writer.need(height);
            const { y } = writer;
            writer.rect(MARGIN, y, 34, 18, { fill: check.background, border: rule });
            writer.text("Aa", 55, y + 3.5, fonts.bodyBold, 10.5, check.foreground);
            writer.text(check.label, 90, y, fonts.bodyBold, 9);
            const small = writer.fitting(check.usage, fonts.body, 7.5, 262);
            writer.text(check.usage, 90, y + 11, fonts.body, small, grey);
            writer.text(formatRatio(check.ratio), 359.28, y + 3, fonts.bodyBold, 10);
            writer.text(`mín. ${formatRatio(check.required)}`, 421.28, y + 4.5, fonts.body, 8, grey);
            const verdict = check.passes ? "Cumple" : "No llega";
            const width = writer.faces.measure(verdict, fonts.bodyBold, 9);
            const colour = check.passes ? ink : warning;
            writer.text(verdict, MARGIN + ROOM - width, y + 4, fonts.bodyBold, 9, colour);
            writer.y += height;
        }
    }

    #typefaces() {
        const { writer, fonts, content } = this;
        writer.text(`Titulares · ${fonts.heading.label}`, MARGIN, writer.y, fonts.bodyBold, 9);
        writer.y += 15;
        writer.text("Aa Bb Cc Ññ ¿? 0123456789", MARGIN, writer.y, fonts.headingBold, 25);
        writer.y += 38;
        writer.text(`Texto · ${fonts.body.label}`, MARGIN, writer.y, fonts.bodyBold, 9);
        writer.y += 15;
        writer.paragraph(
            "El veloz murciélago hindú comía feliz cardillo y kiwi. La cigüeña tocaba el saxofón detrás del palenque de paja. ¿Cuánto mide? 12,5 mm; un 25 % más.",
            fonts.body,
            11,
        );
        writer.y += 4;
        for (const { resource, license, source_url: address } of content.derived.visual.asset_licenses)
            writer.paragraph(`${resource}: ${license}${address ? ` (${address})` : ""}`, fonts.body, 8, {
                colour: grey,
            });
        if (writer.faces.replaced.size > 0)
            writer.paragraph(
                `${[...writer.faces.replaced].join(", ")} no permite incrustarse en un PDF: en esta hoja se muestra IBM Plex Sans en su lugar.`,
                fonts.body,
                8,
                { colour: warning },
            );
    }

    async #slides() {
        const { writer, fonts, content } = this;
        const { logo, slideFonts } = content;
        const mock = mockSlides({ ...content, fonts: slideFonts });
        if (!mock) return;
        const picture = { bytes: logo?.bytes ?? new Uint8Array(), mime: "image/png" as const };
        const slides = await buildPdf(
            "Maqueta de marca",
            mock.slides,
            slideFonts,
            async () => picture,
            async () => {},
        );
        const pages = await this.pdf.embedPdf(slides, [0, 1]);
        writer.need(206);
        let x = MARGIN;
        for (const [index, page] of pages.entries()) {
            const width = (176 * page.width) / page.height;
            writer.page.drawPage(page, { x, y: writer.under(writer.y, 176), width, height: 176 });
            writer.rect(x, writer.y, width, 176, { border: rule });
            const caption = index === 0 ? "Carrusel 4:5" : "Diapositiva 16:9";
            writer.text(caption, x, writer.y + 181, fonts.body, 7.5, grey);
            x += width + 14;
        }
        writer.y += 196;
        writer.paragraph(
            "Maquetas vectoriales generadas con el motor de Láminas y el tema «Mi marca». El texto es de muestra.",
            fonts.body,
            8.5,
            { colour: grey },
        );
    }

    #video() {
        const { writer, content } = this;
        const wide: AspectPreset = "HORIZONTAL16X9";
        const frame = content.derived.video.find(({ aspect }) => aspect === wide);
        if (!frame) return;
        const scale = 322 / frame.width;
        const height = frame.height * scale;
        writer.need(height + 20);
        const top = writer.y;
        writer.rect(MARGIN, top, 322, height, { fill: "#6E7780" });
        this.#texts(frame, top, scale);
        const { safe_side: side, safe_top: above, safe_bottom: below } = frame;
        writer.rect(
            MARGIN + side * scale,
            top + above * scale,
            (frame.width - 2 * side) * scale,
            (frame.height - above - below) * scale,
            { border: "#FFFFFF", dash: [3, 2] },
        );
        this.#videoNotes();
        writer.y = Math.max(writer.y, top + height) + 8;
    }

    // The very lines of the script, where they stand in videos.
    #texts(frame: KitDerivation["video"][number], top: number, scale: number) {
        const { writer, fonts, content } = this;
        const { visual } = content.derived;
        const x = (place: number) => MARGIN + place * scale;
        for (const { style, boxes, runs } of placeTexts(readScript(frame.script), frame)) {
            const { outlineWidth: outline } = style;
            if (style.isBoxed)
                for (const box of boxes)
                    writer.rect(
                        x(box.x - outline),
                        top + (box.y - outline) * scale,
                        (box.width + 2 * outline) * scale,
                        (box.height + 2 * outline) * scale,
                        { fill: style.outline },
                    );
            for (const run of runs) {
                const isHeading = run.font === visual.heading_font;
                const font = isHeading
                    ? fonts[run.isBold ? "headingBold" : "heading"]
                    : fonts[run.isBold ? "bodyBold" : "body"];
                const size = run.letters * scale;
                // The sheet's bold face is a little lighter than that of videos, and some fonts can't be embedded.
                const wide = (run.width * scale) / writer.faces.measure(run.text, font, size) || 1;
                const write = (right: number, down: number, colour: string) =>
                    writer.letters(
                        run.text,
                        x(run.x + right),
                        top + (run.y + down) * scale,
                        font,
                        size,
                        colour,
                        wide,
                    );
                if (!style.isBoxed)
                    for (const [right, down] of [
                        [-outline, 0],
                        [outline, 0],
                        [0, -outline],
                        [0, outline],
                    ])
                        write(right, down, style.outline);
                write(0, 0, run.fill);
            }
        }
    }

    #videoNotes() {
        const { writer, fonts, content } = this;
        const { subtitle_style: subtitles, lower_third_style: lower, ...visual } = content.derived.visual;
        const background = subtitles.background_color
            ? `sobre caja ${subtitles.background_color}`
            : `con contorno ${subtitles.outline_color}`;
        const lines = `${subtitles.max_lines} ${subtitles.max_lines === 1 ? "línea" : "líneas"}`;
        const notes = [
            [
                "Subtítulos",
                `${subtitles.font}, ${percent(subtitles.size_rel * 100)} de la altura del vídeo, ${positions[subtitles.position]}. Hasta ${subtitles.max_chars_per_line} caracteres por línea y ${lines}${subtitles.uppercase ? ", en mayúsculas" : ""}. Texto ${subtitles.color} ${background}.`,
            ],
            ["Rótulo inferior", `${lower.font}. Texto ${lower.text_color} sobre barra ${lower.bar_color}.`],
            [
                "Zona segura",
                `${percent(visual.safe_margin_pct)} del lado corto. En vídeo vertical se reservan además un 10 % arriba y un 16 % abajo.`,
            ],
        ];
        for (const [title, text] of notes) {
            writer.text(title, 384, writer.y, fonts.bodyBold, 9);
            writer.y += 13;
            writer.paragraph(text, fonts.body, 8.5, { x: 384, width: 165.28 });
            writer.y += 5;
        }
    }
}

const longDate = new Intl.DateTimeFormat("es-ES", { day: "numeric", month: "long", year: "numeric" });

// The brand sheet: what the brand looks like and how others use it, with real text and vector drawings.
export async function composeSheet(content: SheetContent) {
    const { derived, slideFonts, revision, date } = content;
    const name = derived.kit.public_name || "Mi marca";
    const pdf = await newPdf(`Hoja de marca · ${name}`);
    pdf.setSubject("Identidad visual: logotipo, paleta, tipografía y estilos derivados");
    pdf.setCreationDate(date);
    const fonts: SheetFonts = {
        headingBold: await fontOf(derived.heading_font, true, slideFonts),
        heading: await fontOf(derived.heading_font, false, slideFonts),
        body: await fontOf(derived.body_font, false, slideFonts),
        bodyBold: await fontOf(derived.body_font, true, slideFonts),
    };
    for (const { script } of derived.video) await loadFonts(readScript(script));
    const faces = await Faces.embed(pdf, Object.values(fonts), slideFonts.bytes.sans);
    const footer = `Hoja de marca · ${name} · generada con Vellamor el ${longDate.format(date)} · revisión ${revision}`;
    const writer = new SheetWriter(pdf, faces, { heading: fonts.headingBold, body: fonts.body }, footer);
    await new Sheet(pdf, writer, fonts, content).write();
    return toBytes(pdf);
}
