import type {
    Deck,
    ElementContent,
    PreflightOutcome,
    PreflightSummary,
    Slide,
    SourceRecord,
    UnsearchedPicture,
    UnsearchedReason,
} from "../../../api/contracts";
import { hasData } from "../../../features/slides/chart";
import { contrastRatio } from "../../../features/slides/colours";
import { type DeckPlace, textsOf } from "../../../features/slides/contents";
import type { SlideResources } from "../../../features/slides/context";
import type { SlideFonts } from "../../../features/slides/fonts";
import { elementKinds } from "../../../features/slides/kinds";
import {
    type LaidOutSlide,
    layoutDeck,
    type SlideIssue,
    visibleSlides,
} from "../../../features/slides/layout";
import { count } from "../../../kit/format";
import { allUnreadIn } from "../../../kit/unread";

export const checks = {
    fonts: "Fuentes incrustables",
    overflow: "Texto que no cabe",
    references: "Referencias",
    contrast: "Contraste",
    margins: "Márgenes y zona segura",
    figures: "Figuras",
    charts: "Gráficos y datos",
    structure: "Orden de lectura y coherencia",
    coi: "Conflictos de intereses",
    privacy: "Datos sensibles",
};

export type CheckId = keyof typeof checks;

// What the detector of patient data said of the texts.
export type PrivacyResult =
    | { status: "ok"; critical: number; others: number; unsearched: UnsearchedPicture[] }
    | { status: "unavailable" }
    | { status: "not_run" };

export type PreflightItem = DeckPlace & {
    check: CheckId;
    severity: "ERROR" | "WARNING";
    message: string;
    hint?: string;
    // Counts hidden slides too.
    slide?: { position: number };
    // One that nobody has searched, and that is confirmed by itself.
    picture?: string;
};

export type PreflightReport = {
    items: PreflightItem[];
    // Nothing leaves, whatever the user says.
    isBlocked: boolean;
    summary: PreflightSummary;
};

type Finding = Omit<PreflightItem, "slide">;

const error = (check: CheckId, message: string, hint?: string, elementId?: string): Finding => ({
    check,
    severity: "ERROR",
    message,
    hint,
    elementId,
});
const warning = (check: CheckId, message: string, hint?: string, elementId?: string): Finding => ({
    ...error(check, message, hint, elementId),
    severity: "WARNING",
});

const FOOTER = "el pie de lámina";

function nameOf(slide: Slide, elementId: string | null) {
    const element = slide.elements.find(({ id }) => id === elementId);
    return element ? elementKinds[element.content.type].label : "componente";
}

const quoted = (slide: Slide, elementId: string | null) =>
    elementId === null ? FOOTER : `«${nameOf(slide, elementId).toLowerCase()}»`;

function isLying({ elements }: Slide, elementId: string) {
    const content = elements.find(({ id }) => id === elementId)?.content;
    return content?.type === "CHART" && content.chart === "HORIZONTAL_BAR";
}

function ofIssue(slide: Slide, { kind, detail, elementId }: SlideIssue): Finding | null {
    const name = quoted(slide, elementId);
    switch (kind) {
        case "OVERFLOW":
            return error(
                "overflow",
                `El texto de ${name} no cabe en su caja (sobran ${detail}).`,
                "Acorta el texto, amplía la caja o activa «Ajustar tamaño».",
                elementId,
            );
        case "UNDER_LOGO":
            return error(
                "structure",
                `El logotipo tapa el texto de ${name}.`,
                "Separa el componente del logotipo, o quita el logotipo en «Tema».",
                elementId,
            );
        case "REFERENCES_CUT":
            return error(
                "references",
                `La bibliografía no cabe: quedarían referencias cortadas (sobran ${detail}).`,
                "Reparte las referencias en otra lámina o amplía la caja.",
                elementId,
            );
        case "MISSING_SOURCE":
            return error(
                "references",
                "Se cita una fuente que ya no está en tu biblioteca. No se exportará ninguna referencia sin su registro real.",
                "Quita la referencia o vuelve a importar la fuente por DOI o PMID.",
                elementId,
            );
        case "MISSING_IMAGE":
            return error(
                "figures",
                detail ?? "Hay una figura sin imagen.",
                "Importa una imagen con su licencia o elimina la figura.",
                elementId,
            );
        case "EMPTY_CHART":
            return error(
                "charts",
                "Hay un gráfico sin datos. No se dibujan gráficos con cifras que no hayas aportado.",
                "Introduce los datos y su procedencia, o elimina el gráfico.",
                elementId,
            );
        case "CUT_NAMES":
            return warning(
                "overflow",
                "Hay nombres de categorías que no caben en el gráfico y salen cortados.",
                isLying(slide, elementId)
                    ? "Acórtalos, quita categorías o amplía la caja."
                    : "Acórtalos, quita categorías o usa barras horizontales.",
                elementId,
            );
        case "NO_VALUES":
            return warning(
                "charts",
                "Los valores no caben sobre las barras del gráfico y no se muestran.",
                "Amplía la caja, reparte los datos en dos gráficos o pon los valores en una tabla.",
                elementId,
            );
        case "SMALL_CHART":
            return error(
                "overflow",
                "El gráfico no cabe en su caja, y sus textos se tapan.",
                "Amplía la caja, acorta los textos o reduce el cuerpo.",
                elementId,
            );
        case "EMPTY":
            return warning(
                "structure",
                `Hay un componente vacío (${name}) que no aparecerá en la exportación.`,
                undefined,
                elementId,
            );
        case "NO_COI_DECLARED":
            return warning(
                "coi",
                "Tu perfil no tiene declaraciones de conflicto de intereses: la lámina dirá «Sin conflictos de intereses declarados».",
                "Confirma que es correcto o añade tus declaraciones en Perfil.",
                elementId,
            );
        case "SHRUNK":
            return null;
    }
}

// Filled, so that nothing below them can be read.
const isSolid = ({ type }: ElementContent) => ["FIGURE", "CHART", "TABLE", "CALLOUT", "SHAPE"].includes(type);
const MUCH = 0.1;

type Box = { x: number; y: number; w: number; h: number };

function shareCovered(text: Box, by: Box) {
    const width = Math.min(text.x + text.w, by.x + by.w) - Math.max(text.x, by.x);
    const height = Math.min(text.y + text.h, by.y + by.h) - Math.max(text.y, by.y);
    return width > 0 && height > 0 ? (width * height) / (text.w * text.h) : 0;
}

// What comes later is painted on top. Of two texts over each other, neither can be read.
function coveredTexts(slide: Slide, { texts, boxes }: LaidOutSlide) {
    const areasOf = (id: string) => texts.flatMap((text) => (text.elementId === id ? text.area : []));
    return slide.elements.flatMap((element, place) => {
        const own = areasOf(element.id);
        const cover = slide.elements.slice(place + 1).find(({ id, content }) => {
            const above = isSolid(content) ? [boxes[id]] : areasOf(id);
            return own.some((area) => above.some((other) => shareCovered(area, other) > MUCH));
        });
        if (!cover) return [];
        return warning(
            "structure",
            `${quoted(slide, cover.id)} tapa el texto de ${quoted(slide, element.id)}.`,
            "Sepáralos, o cambia su orden en «Orden de lectura»: lo último se pinta encima.",
            cover.id,
        );
    });
}

// What was typed into the forms of the deck, of a slide or of a component, and doesn't count.
function ofUnread(owner: string, elementId?: string) {
    return allUnreadIn(owner).map(({ text, label, complaint }) => {
        const message = `No se entiende «${text.trim()}» en «${label}»: vale lo que había antes.`;
        return error("structure", message, complaint, elementId);
    });
}

const MOST_LETTERS = 12;

function unknownLetters({ texts }: LaidOutSlide, fonts: SlideFonts) {
    const missing = new Map<string | null, Set<string>>();
    for (const { text, font, elementId } of texts)
        for (const letter of fonts.missingGlyphs(text, font))
            missing.set(elementId, (missing.get(elementId) ?? new Set()).add(letter));
    return [...missing].map(([elementId, letters]) =>
        error(
            "fonts",
            `La tipografía no incluye estos caracteres y no se pueden incrustar: ${[...letters].slice(0, MOST_LETTERS).join(" ")}`,
            "Sustitúyelos (por ejemplo, emojis o símbolos poco comunes) por texto.",
            elementId ?? undefined,
        ),
    );
}

const LARGE = 0.033;
const ILLEGIBLE = 2;

// Rounded down: what is too little never reads like enough.
const ratioText = (ratio: number) =>
    (Math.floor(ratio * 10) / 10).toLocaleString("es-ES", { minimumFractionDigits: 1 });

function weakContrasts(slide: Slide, { texts, height }: LaidOutSlide) {
    const seen = new Set<string>();
    return texts.flatMap(({ size, color, backgrounds, elementId }) => {
        // On a picture, most of the letters must be readable.
        const ratios = backgrounds
            .map((background) => contrastRatio(color, background))
            .sort((a, b) => a - b);
        const ratio = ratios[Math.floor(ratios.length / 4)];
        const least = size >= LARGE * height ? 3 : 4.5;
        const key = `${elementId} ${color} ${backgrounds}`;
        if (ratio >= least || seen.has(key)) return [];
        seen.add(key);
        const message = `Contraste insuficiente (${ratioText(ratio)}:1; se recomienda ${least.toLocaleString("es-ES")}:1) en ${quoted(slide, elementId)}.`;
        const hint = "Cambia el color del texto o del fondo.";
        return (ratio < ILLEGIBLE ? error : warning)("contrast", message, hint, elementId ?? undefined);
    });
}

const TOLERANCE = 0.001;

function ofElements({ elements }: Slide, { safe, safe_note: note }: Deck["format"]) {
    const found: Finding[] = [];
    for (const { id, frame, content } of elements) {
        const right = 1 - frame.x - frame.w;
        const bottom = 1 - frame.y - frame.h;
        const name = elementKinds[content.type].label;
        const isBeyond = (top: number, end: number, foot: number, start: number) =>
            frame.y < top - TOLERANCE ||
            right < end - TOLERANCE ||
            bottom < foot - TOLERANCE ||
            frame.x < start - TOLERANCE;
        if (content.type !== "SHAPE" && content.type !== "FIGURE") {
            if (isBeyond(0, 0, 0, 0))
                found.push(
                    error("margins", `«${name}» se sale de la lámina y quedaría recortado.`, undefined, id),
                );
            else if (isBeyond(safe.top, safe.right, safe.bottom, safe.left))
                found.push(warning("margins", `«${name}» queda fuera de la zona segura.`, note, id));
        }
        if (content.type === "FIGURE" && content.image_path && !content.alt.trim())
            found.push(
                warning(
                    "figures",
                    "La figura no tiene texto alternativo.",
                    "Describe la imagen para quien no pueda verla.",
                    id,
                ),
            );
        if (content.type === "CHART" && hasData(content) && !content.data_source_note.trim())
            found.push(
                error(
                    "charts",
                    "El gráfico no indica la procedencia de sus datos.",
                    "Escribe de dónde salen (estudio, registro propio, tabla de un artículo…).",
                    id,
                ),
            );
    }
    const read = elements.filter(({ content }) => content.type !== "SHAPE" && content.type !== "FIGURE");
    const title = read.find(({ content }) => content.type === "TITLE");
    if (title && read[0] !== title)
        found.push(
            warning(
                "structure",
                "El título no es el primer elemento en el orden de lectura.",
                "Súbelo en la lista «Orden de lectura» para lectores de pantalla y para el PPTX.",
                title.id,
            ),
        );
    return found;
}

const LONGEST_TITLE = 70;

function ofSource({ title, notices, validation_status: status }: SourceRecord, elementId: string) {
    const letters = [...title];
    const name = letters.length > LONGEST_TITLE ? `${letters.slice(0, LONGEST_TITLE).join("")}…` : title;
    const has = (...wanted: SourceRecord["notices"]) => wanted.some((notice) => notices.includes(notice));
    if (has("RETRACTED", "WITHDRAWN"))
        return error(
            "references",
            `Fuente retractada o retirada: «${name}».`,
            "No la uses como respaldo; si la citas, que sea para explicar la retractación.",
            elementId,
        );
    if (status === "NOT_FOUND" || status === "MISMATCH")
        return error(
            "references",
            `La fuente «${name}» no ha superado la validación de su identificador.`,
            "Revísala en Revisión antes de citarla.",
            elementId,
        );
    const because = (message: string) => warning("references", message, undefined, elementId);
    if (status === "PENDING" || status === "UNREACHABLE")
        return because(`La fuente «${name}» aún no se ha validado contra su proveedor.`);
    if (has("EXPRESSION_OF_CONCERN", "CORRECTED"))
        return because(`La fuente «${name}» tiene una corrección o expresión de preocupación publicada.`);
    if (has("PREPRINT")) return because(`«${name}» es un preprint (sin revisión por pares).`);
    return null;
}

// Each source once, where it is cited first.
function citedSources({ elements }: Slide, known: Set<string>, { sources }: SlideResources) {
    return elements.flatMap(({ id: elementId, content }) => {
        const cited =
            content.type === "BIBLIOGRAPHY"
                ? content.source_ids
                : "source_id" in content && content.source_id
                  ? [content.source_id]
                  : [];
        return cited.flatMap((id) => {
            const source = known.has(id) ? undefined : sources.get(id);
            known.add(id);
            return (source && ofSource(source, elementId)) ?? [];
        });
    });
}

const STUDY = /(?<!\p{L})(estudios?|ensayos?( clínicos?)?|metaanálisis|investigaci(ón|ones))(?!\p{L})/iu;

// Names a study, and nobody can look it up.
function unnamedStudies({ elements }: Slide) {
    const hasSource = elements.some(
        ({ content }) =>
            ("source_id" in content && content.source_id) ||
            (content.type === "BIBLIOGRAPHY" && content.source_ids.length > 0),
    );
    const named = hasSource
        ? undefined
        : elements.find(({ content }) =>
              textsOf(content).some((text) => STUDY.test(text) && /\d/.test(text)),
          );
    if (!named) return [];
    return warning(
        "references",
        "Se da la cifra de un estudio que la lámina no cita.",
        "Añade su referencia, o quita la cifra si no puedes respaldarla.",
        named.id,
    );
}

function ofDeck(slides: Slide[], laidOut: LaidOutSlide[], { conflicts }: SlideResources) {
    const found: Finding[] = [];
    const sizes = new Set(
        slides
            .slice(1)
            .flatMap(({ elements }, index) =>
                elements.flatMap(({ id, content }) =>
                    content.type === "TITLE" && content.text.trim()
                        ? Math.round(laidOut[index + 1].sizes[id])
                        : [],
                ),
            ),
    );
    if (sizes.size > 2)
        found.push(
            warning(
                "structure",
                `Los títulos usan ${sizes.size} tamaños distintos entre láminas.`,
                "Unifica el tamaño para que el mazo sea coherente.",
            ),
        );
    const contents = slides.flatMap(({ elements }) => elements.map(({ content }) => content));
    const isCited = contents.some((content) => "source_id" in content && content.source_id);
    const isListed = contents.some(
        (content) => content.type === "BIBLIOGRAPHY" && content.source_ids.length > 0,
    );
    if (isCited && !isListed)
        found.push(
            warning(
                "references",
                "Hay citas o gráficos con fuente, pero el mazo no incluye bibliografía.",
                "Añade una lámina de bibliografía con esas fuentes.",
            ),
        );
    if (contents.every(({ type }) => type !== "COI")) {
        if (conflicts.length > 0)
            found.push(
                warning(
                    "coi",
                    "Tu perfil declara conflictos de intereses y el mazo no incluye la lámina de declaración.",
                    "Añade la lámina «Conflictos de intereses».",
                ),
            );
        if (conflicts.some((conflict) => conflict.sponsored_content))
            found.push(
                warning(
                    "coi",
                    "Hay una relación marcada como contenido patrocinado: puede haber obligaciones de transparencia.",
                    "Indica el patrocinio de forma visible.",
                ),
            );
    }
    return found;
}

const whyUnsearched: Record<UnsearchedReason, string> = {
    NO_READER: "Falta Tesseract, el programa que lee el texto de las imágenes (Ajustes › Diagnóstico).",
    RECORDING: "Mientras grabas no se lee ninguna. Vuelve a exportar cuando termines, o mírala tú.",
    MISSING: "No se encuentra su archivo.",
    FAILED: "El programa que lee las imágenes ha fallado con ella.",
    PARTLY: "Su texto está torcido o es difícil de leer, y puede faltar una parte.",
};

// Each with the slide that shows it.
function ofPictures(slides: Slide[], deck: Deck, privacy: PrivacyResult): PreflightItem[] {
    if (privacy.status !== "ok") return [];
    return privacy.unsearched.map(({ path, reason }) => {
        const slide = slides.find(({ elements }) =>
            elements.some(({ content }) => content.type === "FIGURE" && content.image_path === path),
        );
        const message =
            reason === "PARTLY"
                ? "Una imagen no se ha podido leer del todo en busca de datos personales."
                : "Una imagen no se ha leído en busca de datos personales.";
        return {
            ...warning("privacy", message, whyUnsearched[reason]),
            picture: path,
            ...(slide && { slide: { id: slide.id, position: deck.slides.indexOf(slide) } }),
        };
    });
}

function ofPrivacy(privacy: PrivacyResult) {
    if (privacy.status !== "ok") return [];
    const { critical, others } = privacy;
    return [
        critical > 0 &&
            error(
                "privacy",
                `${count(critical, "posible dato personal crítico", "posibles datos personales críticos")} sin revisar. No se puede exportar.`,
                "Corrige el texto o revisa cada hallazgo. El detector no garantiza anonimato.",
            ),
        others > 0 &&
            warning(
                "privacy",
                `${count(others, "posible dato personal", "posibles datos personales")} de menor riesgo.`,
                "Revísalos antes de exportar.",
            ),
    ].filter((finding) => finding !== false);
}

function outcomeOf(id: CheckId, items: PreflightItem[], privacy: PrivacyResult): PreflightOutcome {
    if (id === "privacy" && privacy.status !== "ok") return "NOT_AVAILABLE";
    if (items.some(({ severity }) => severity === "ERROR")) return "ERROR";
    return items.length > 0 ? "WARNING" : "OK";
}

// What the user should know of a deck before it leaves: what doesn't fit, can't be read, has lost its source or names a
// patient.
export function preflight(
    deck: Deck,
    res: SlideResources,
    fonts: SlideFonts,
    privacy: PrivacyResult,
    laidOut = layoutDeck(deck, res, fonts, "export"),
): PreflightReport {
    const slides = visibleSlides(deck);
    const known = new Set<string>();
    // A list at the end may have it.
    const isListed = slides.some(({ elements }) =>
        elements.some(({ content }) => content.type === "BIBLIOGRAPHY" && content.source_ids.length > 0),
    );
    const items: PreflightItem[] = slides.flatMap((slide, index) => {
        const drawn = laidOut[index];
        const findings = [
            ...drawn.issues.flatMap((issue) => ofIssue(slide, issue) ?? []),
            ...unknownLetters(drawn, fonts),
            ...weakContrasts(slide, drawn),
            ...coveredTexts(slide, drawn),
            ...ofElements(slide, deck.format),
            ...ofUnread(slide.id),
            ...slide.elements.flatMap(({ id }) => ofUnread(id, id)),
            ...citedSources(slide, known, res),
            ...(isListed ? [] : [unnamedStudies(slide)].flat()),
        ];
        const place = { id: slide.id, position: deck.slides.indexOf(slide) };
        return findings.map((finding) => ({ ...finding, slide: place }));
    });
    items.push(
        ...ofUnread(deck.id),
        ...ofDeck(slides, laidOut, res),
        ...ofPictures(slides, deck, privacy),
        ...ofPrivacy(privacy),
    );
    if (slides.length === 0) items.push(error("structure", "El mazo no tiene láminas visibles."));

    const count = (wanted: PreflightItem["severity"]) =>
        items.filter(({ severity }) => severity === wanted).length;
    return {
        items,
        isBlocked: privacy.status === "ok" && privacy.critical > 0,
        summary: {
            errors: count("ERROR"),
            warnings: count("WARNING"),
            acknowledged: false,
            checks: (Object.keys(checks) as CheckId[]).map((id) => {
                const own = items.filter(({ check }) => check === id);
                return { id, label: checks[id], outcome: outcomeOf(id, own, privacy), count: own.length };
            }),
        },
    };
}
