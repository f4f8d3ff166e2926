import type {
    BrandKit,
    Deck,
    ElementContent,
    KitDerivation,
    NormRect,
    Slide,
    SlideElement,
    SlideFormat,
    SlidePresets,
} from "../../../api/contracts";
import { themeFromBrandProfile } from "../../../features/brand/deckTheme";
import { noResources, type SlideResources } from "../../../features/slides/context";
import type { SlideFonts } from "../../../features/slides/fonts";
import { layoutSlide } from "../../../features/slides/layout";
import { compositions, newElement, newSlide } from "../../../features/slides/parts";

// By which the sample slides name the brand's logo.
export const LOGO = "marca:logotipo";

type Text = { size: number };

const compose = (id: string, format: SlideFormat) =>
    newSlide(compositions.find((one) => one.id === id) ?? compositions[0], format);

function cover(format: SlideFormat, unit: number): Slide {
    const slide = compose("COVER", format);
    for (const { content } of slide.elements) {
        if (content.type === "TITLE") content.text = "Titular de tu carrusel";
        if (content.type === "TEXT") {
            content.text = "Texto de muestra: una idea por lámina, con tu tipografía y tus colores.";
            content.style.size = Math.round(52 * unit);
        }
    }
    return slide;
}

// Places are parts of the area above the footer.
function sampleSlide(format: SlideFormat, unit: number): Slide {
    const { safe } = format;
    const area = {
        x: safe.left,
        y: safe.top,
        w: 1 - safe.left - safe.right,
        h: 0.93 * (1 - safe.top - safe.bottom),
    };
    const place = (x: number, y: number, w: number, h: number): NormRect => ({
        x: area.x + x * area.w,
        y: area.y + y * area.h,
        w: w * area.w,
        h: h * area.h,
    });
    function element<Type extends ElementContent["type"]>(
        type: Type,
        frame: NormRect,
        { size, ...fields }: Partial<Extract<ElementContent, { type: Type }>> & Partial<Text>,
    ): SlideElement {
        const made = newElement(type, format);
        const content = { ...made.content, ...fields } as ElementContent;
        if (size && "style" in content) content.style = { ...content.style, size: Math.round(size * unit) };
        return { ...made, frame, content };
    }
    const elements = [
        element("TITLE", place(0, 0.04, 0.9, 0.2), { text: "Título de la diapositiva" }),
        element("BULLETS", place(0, 0.3, 0.54, 0.62), {
            items: ["Primera idea de la lista", "Segunda idea, algo más larga", "Tercera idea"],
            size: 50,
        }),
        element("CALLOUT", place(0.6, 0.3, 0.4, 0.28), {
            tone: "ACCENT",
            label: "Mensaje clave",
            text: "Usa tu color de marca.",
            size: 46,
        }),
        element("CALLOUT", place(0.6, 0.63, 0.4, 0.29), {
            tone: "NEUTRAL",
            label: "Nota",
            text: "Tablas y cajas usan el secundario.",
            size: 46,
        }),
    ];
    return { ...compose("BLANK", format), id: "marca-maqueta-1", name: "Maqueta", elements };
}

type Logo = { width: number; height: number } | null;

type Wanted = {
    presets: SlidePresets;
    derived: KitDerivation;
    hasConsent: boolean;
    logo: Logo;
    fonts: SlideFonts;
};

// The first slide of a carousel and one of a talk, as new decks of this brand begin. Nothing where the formats are
// missing.
export function mockSlides({ presets, derived, hasConsent, logo, fonts }: Wanted) {
    const formats = ["CAROUSEL_4X5", "SLIDES_16X9"].flatMap(
        (id) => presets.formats.find((format) => format.id === id) ?? [],
    );
    if (formats.length < 2 || !presets.themes[0]) return null;
    const { slide: options }: BrandKit = derived.kit;
    const { theme, notes } = themeFromBrandProfile(
        { visual: derived.visual, full_name: "", specialty: "", name_image_consent: hasConsent },
        presets.themes[0],
        {
            footerText: derived.footer_text,
            showPageNumber: options.show_page_number,
            isLogoHandled: true,
        },
    );
    const hasLogo = options.show_logo && logo !== null;
    const res: SlideResources = { ...noResources, images: new Map(logo ? [[LOGO, logo]] : []) };
    const slides = formats.map((format, index) => {
        const unit = Math.min(format.width, format.height) / 1080;
        const blank = () => compose("BLANK", format);
        const all =
            index === 0 ? [cover(format, unit), blank(), blank()] : [sampleSlide(format, unit), blank()];
        const deck: Deck = {
            schema_version: 1,
            id: "marca-maqueta",
            project_id: "marca-maqueta",
            title: "Maqueta de marca",
            kind: format.kind,
            format,
            theme: { ...theme, show_logo: hasLogo, logo_path: hasLogo ? LOGO : null },
            slides: all,
            revision: 1,
            created_at: "",
            updated_at: "",
        };
        return layoutSlide(deck, all[0], 0, all.length, res, fonts, "export");
    });
    return { slides, notes };
}
