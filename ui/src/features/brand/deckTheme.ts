import type {
    BrandProfile,
    Deck,
    DeckImage,
    DeckTheme,
    FontFamily,
    KitDerivation,
} from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { sendFile } from "../files/sendFile";
import { contrastRatio, isHexColor, mixColor, readableTextOn } from "../slides/colours";
import { cropped, fetchLogo, logoPng } from "./logoPicture";

type Author = Pick<BrandProfile, "visual" | "full_name" | "specialty" | "name_image_consent">;

type Options = { footerText?: string; showPageNumber?: boolean; isLogoHandled?: boolean };

// What could not be taken over stands in the notes.
type Themed = { theme: DeckTheme; notes: string[] };

function familyOf(name: string): FontFamily | undefined {
    if (/plex\s*serif/i.test(name)) return "PLEX_SERIF";
    if (/plex\s+mono/i.test(name)) return "PLEX_MONO";
    return /plex\s+sans/i.test(name) ? "PLEX_SANS" : undefined;
}

export function themeFromBrandProfile(
    { visual, full_name, specialty, name_image_consent: hasConsent }: Author,
    base: DeckTheme,
    { footerText, showPageNumber = base.show_page_number, isLogoHandled }: Options = {},
): Themed {
    const notes: string[] = [];
    const colour = (value: string, otherwise: string, label: string) => {
        if (isHexColor(value)) return value.toUpperCase();
        notes.push(`El color de ${label} del perfil no es válido y se mantiene el del tema.`);
        return otherwise;
    };
    const family = (name: string, otherwise: FontFamily, label: string) => {
        const known = familyOf(name);
        if (!known) notes.push(`La tipografía de ${label} «${name}» no se puede incrustar; se usa IBM Plex.`);
        return known ?? otherwise;
    };
    const background = colour(visual.background_color, base.background, "fondo");
    const text = colour(visual.text_color, base.text, "texto");
    const accent = colour(visual.primary_color, base.accent, "marca");
    const between = mixColor(background, text, 0.12);
    const muted = mixColor(text, background, 0.35);
    const secondary = isHexColor(visual.secondary_color) ? visual.secondary_color.toUpperCase() : between;
    const theme = {
        ...base,
        id: "marca",
        name: "Marca del perfil",
        background,
        text,
        accent,
        accent_text: readableTextOn(accent),
        surface: contrastRatio(secondary, text) >= 3 ? secondary : between,
        // A text that is pale already would vanish.
        muted: contrastRatio(muted, background) >= 4.5 ? muted : text,
        heading_font: family(visual.heading_font, base.heading_font, "títulos"),
        body_font: family(visual.body_font, base.body_font, "texto"),
        show_page_number: showPageNumber,
    };
    const wanted =
        footerText?.trim() ??
        [full_name, specialty]
            .map((part) => part.trim())
            .filter(Boolean)
            .join(" · ");
    if (visual.logo_asset_id && !isLogoHandled)
        notes.push(
            "El logotipo del perfil no se enlaza automáticamente: impórtalo en «Tema» para usarlo en las láminas.",
        );
    if (wanted && !hasConsent)
        notes.push(
            "No se añade tu nombre al pie porque el perfil no tiene el consentimiento de uso de nombre e imagen.",
        );
    return { theme: { ...theme, footer_text: hasConsent ? wanted : "" }, notes };
}

export type SlideBrand = {
    profile: BrandProfile;
    // What follows from the saved kit. Without one there is the profile only.
    derived: KitDerivation | null;
};

// Null for an author who has neither.
export async function loadSlideBrand(): Promise<SlideBrand | null> {
    const profile = await rpc("store.brand_profile", {}).catch(() => null);
    if (!profile) return null;
    const derived = await rpc("brand.get", {})
        .then(({ saved, kit }) => (saved ? rpc("brand.derive", { kit }) : null))
        .catch(() => null);
    return { profile, derived };
}

function logoOf({ derived, profile }: SlideBrand) {
    const license =
        derived?.imported_logo?.license ??
        profile.visual.asset_licenses.find(({ resource }) => resource.startsWith("Logotipo"))?.license ??
        "Logotipo de mi marca";
    const mark = derived?.logos?.mark;
    if (mark) return { license, picture: async () => cropped(mark) };
    const file = derived?.imported_logo;
    return file && { license, picture: () => fetchLogo(file.path, file.format === "SVG") };
}

const LOGO_HEIGHT = 512;

// What its file is called in a deck's project.
export const BRAND_LOGO = "logotipo-de-marca.png";

// The theme of a deck that looks like the author's brand. Its logo becomes a picture of the deck's project.
export async function applyBrandToTheme(
    deck: Pick<Deck, "id">,
    base: DeckTheme,
    brand: SlideBrand,
): Promise<Themed> {
    const { profile, derived } = brand;
    if (!derived) {
        const { theme, notes } = themeFromBrandProfile(profile, base);
        return { theme: { ...theme, logo_path: base.logo_path, show_logo: base.show_logo }, notes };
    }
    const { slide } = derived.kit;
    const { theme, notes } = themeFromBrandProfile(profile, base, {
        footerText: derived.footer_text,
        showPageNumber: slide.show_page_number,
        isLogoHandled: true,
    });
    const named = { ...theme, name: "Mi marca", show_logo: false, logo_path: null };
    const logo = slide.show_logo ? logoOf(brand) : null;
    if (!logo) return { theme: named, notes };
    try {
        const picture = await logoPng(await logo.picture(), LOGO_HEIGHT);
        const image = await sendFile<DeckImage>(picture, {
            area: "slides",
            begin: () =>
                rpc("slides.image_begin", {
                    deck_id: deck.id,
                    original_name: BRAND_LOGO,
                    license: logo.license,
                }),
            commit: (args) => rpc("slides.image_commit", args),
        });
        return { theme: { ...named, show_logo: true, logo_path: image.path }, notes };
    } catch {
        const note = "No se ha podido enlazar el logotipo de la marca; puedes importarlo a mano en «Tema».";
        return { theme: named, notes: [...notes, note] };
    }
}
