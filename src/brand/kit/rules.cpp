#include "brand/kit/rules.h"

#include "brand/kit/colors.h"
#include "brand/logos/initials.h"
#include "core/json.h"
#include "core/text.h"

#include <fmt/format.h>
#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>

#include <algorithm>

namespace vellamor::brand
{

namespace
{

constexpr std::size_t LONGEST_NAME = 60;
constexpr std::size_t LONGEST_TAGLINE = 90;

// An accent that is a character of its own becomes part of its letter, as fonts have it.
std::string composed(std::string_view text)
{
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* composition = icu::Normalizer2::getNFCInstance(status);
    std::string result;
    icu::StringByteSink<std::string> sink(&result);
    if (U_SUCCESS(status))
        composition->normalizeUTF8(0, {text.data(), static_cast<std::int32_t>(text.size())}, sink, nullptr,
                                   status);
    if (U_FAILURE(status))
        throw AppError::internal(u_errorName(status));
    return result;
}

std::string checked_text(std::string_view typed, std::size_t most, std::string_view called)
{
    const std::string joined = composed(text::join(text::split_white_space(typed), " "));
    const auto is_control = [](char32_t character) {
        return character < 0x20 || (character >= 0x7F && character <= 0x9F);
    };
    if (std::ranges::any_of(text::to_characters(joined), is_control))
        throw AppError::invalid_input(fmt::format("El {} contiene caracteres no admitidos.", called));
    if (text::length(joined) > most)
        throw AppError::invalid_input(fmt::format("El {} no puede pasar de {} caracteres.", called, most));
    return joined;
}

// What is no number is in no range.
template <class Number>
void require_within(Number value, Number least, Number most, const char* message)
{
    if (!(value >= least && value <= most))
        throw AppError::invalid_input(message);
}

std::string color_or(std::string_view color, std::string_view otherwise)
{
    try {
        return normalize_color(color);
    } catch (const AppError&) {
        return std::string(otherwise);
    }
}

Palette palette_of(const VisualIdentity& look)
{
    constexpr double PART_OF_TEXT = 0.1;
    Palette palette = {.primary = color_or(look.primary_color, "#1F5FA8"),
                       .text = color_or(look.text_color, "#16171A"),
                       .background = color_or(look.background_color, "#FBFBF9")};
    palette.secondary = color_or(look.secondary_color, mixed(palette.background, palette.text, PART_OF_TEXT));
    palette.accent = with_contrast(palette.primary, palette.background, 3).value_or(palette.primary);
    return palette;
}

FontChoice builtin_font(std::string_view name)
{
    const std::string folded = text::lower(name);
    const auto names = [&](std::string_view part) { return folded.find(part) != folded.npos; };
    if (names("plex") && names("serif"))
        return BuiltinFont{FontFamily::PLEX_SERIF};
    return BuiltinFont{names("plex") && names("mono") ? FontFamily::PLEX_MONO : FontFamily::PLEX_SANS};
}

LogoChoice logo_of(const VisualIdentity& look, std::string_view name)
{
    if (look.logo_asset_id)
        return ImportedLogo{*look.logo_asset_id};
    const std::string initials(text::first_characters(initials_of(name), 3));
    return GeneratedLogo{{.initials = initials.empty() ? "M" : initials,
                          .shape = LogoShape::CIRCLE,
                          .layout = LogoLayout::HORIZONTAL,
                          .color = LogoColor::PRIMARY,
                          .show_tagline = true}};
}

SubtitleStyle subtitle_style(const BrandKit& kit, const KitFonts& fonts, const DerivedColors& colors)
{
    const SubtitleOptions& options = kit.subtitles;
    SubtitleStyle style = {.font =
                               (options.font == FontRole::HEADING ? fonts.heading : fonts.body).shown.family,
                           .size_rel = options.size_rel,
                           .max_chars_per_line = options.max_chars_per_line,
                           .max_lines = options.max_lines,
                           .position = options.position,
                           .uppercase = options.uppercase};
    const double on_white = contrast(colors.darkest, "#FFFFFF");
    if (options.look == SubtitleLook::OUTLINE) {
        style.color = "#FFFFFF";
        style.outline_color = on_white >= 12 ? colors.darkest : "#000000";
        return style;
    }
    const std::string box = options.look == SubtitleLook::BRAND_BOX ? kit.palette.primary
                            : on_white >= 7                         ? colors.darkest
                                                                    : "#101114";
    style.color = options.look == SubtitleLook::BRAND_BOX ? colors.on_primary
                                                          : readable_on(box, {colors.lightest}, 4.5);
    style.outline_color = box;
    style.background_color = box;
    return style;
}

LowerThirdStyle lower_third_style(const BrandKit& kit, const KitFonts& fonts, const DerivedColors& colors)
{
    const std::string bars[] = {kit.palette.primary, kit.palette.accent, colors.darkest};
    const std::string& bar = entry_of(bars, kit.lower_third.bar);
    return {.font = fonts.heading.shown.family,
            .text_color = readable_on(bar, {kit.palette.background, kit.palette.text}, 4.5),
            .bar_color = bar,
            .show_logo = kit.lower_third.show_logo};
}

std::vector<AssetLicense> licenses_of(const KitFonts& fonts, const ChosenLogo& logo,
                                      const std::vector<AssetLicense>& before)
{
    constexpr std::string_view OWN[] = {"Logotipo", "Tipografía", "IBM Plex"};
    std::vector<AssetLicense> licenses;
    std::ranges::copy_if(before, std::back_inserter(licenses), [&](const AssetLicense& license) {
        return std::ranges::none_of(
            OWN, [&](std::string_view begin) { return license.resource.starts_with(begin); });
    });
    if (fonts.heading.shown.builtin || fonts.body.shown.builtin)
        licenses.push_back({.resource = "IBM Plex Sans / Serif / Mono",
                            .license = "SIL Open Font License 1.1",
                            .source_url = "https://github.com/IBM/plex"});
    if (fonts.heading.license)
        licenses.push_back(*fonts.heading.license);
    if (fonts.body.license && fonts.body.shown.path != fonts.heading.shown.path)
        licenses.push_back(*fonts.body.license);
    if (logo.license)
        licenses.push_back(*logo.license);
    return licenses;
}

}

BrandKit checked(BrandKit kit)
{
    kit.public_name = checked_text(kit.public_name, LONGEST_NAME, "nombre público");
    kit.tagline = checked_text(kit.tagline, LONGEST_TAGLINE, "lema");
    for (std::string* color : {&kit.palette.primary, &kit.palette.secondary, &kit.palette.accent,
                               &kit.palette.text, &kit.palette.background})
        *color = normalize_color(*color);
    if (text::trim(kit.seed_color.value_or("")).empty())
        kit.seed_color.reset();
    else
        kit.seed_color = normalize_color(*kit.seed_color);
    require_within(kit.safe_margin_pct, 6.0, 15.0,
                   "El margen seguro debe estar entre el 6 y el 15 % del lado corto.");
    require_within(kit.subtitles.size_rel, 0.03, 0.07,
                   "El tamaño de los subtítulos debe estar entre el 3 y el 7 % de la altura del vídeo.");
    require_within<int>(kit.subtitles.max_chars_per_line, 20, 42,
                        "Los subtítulos admiten entre 20 y 42 caracteres por línea.");
    require_within<int>(kit.subtitles.max_lines, 1, 3, "Los subtítulos admiten de una a tres líneas.");
    if (auto* logo = std::get_if<GeneratedLogo>(&kit.logo))
        logo->design.initials = checked_initials(composed(logo->design.initials));
    return kit;
}

BrandKit kit_of(const BrandProfile& profile)
{
    const VisualIdentity& look = profile.visual;
    const SubtitleStyle& subtitles = look.subtitle_style;
    const std::string name = composed(text::join(text::split_white_space(profile.full_name), " "));
    return {
        .public_name = std::string(text::trim(text::first_characters(name, LONGEST_NAME))),
        .palette = palette_of(look),
        .typography = {builtin_font(look.heading_font), builtin_font(look.body_font)},
        .logo = logo_of(look, name),
        .subtitles = {.look = subtitles.background_color ? SubtitleLook::DARK_BOX : SubtitleLook::OUTLINE,
                      .font = FontRole::BODY,
                      .size_rel = std::clamp(subtitles.size_rel, 0.03, 0.07),
                      .position = subtitles.position,
                      .uppercase = subtitles.uppercase,
                      .max_chars_per_line = std::clamp<std::uint16_t>(subtitles.max_chars_per_line, 20, 42),
                      .max_lines = std::clamp<std::uint8_t>(subtitles.max_lines, 1, 3)},
        .lower_third = {.bar = BarColor::PRIMARY, .show_logo = look.lower_third_style.show_logo},
        .safe_margin_pct = std::clamp(look.safe_margin_pct, 6.0, 15.0),
        .slide = {.show_logo = true, .show_page_number = true, .footer = FooterMode::NAME},
    };
}

DerivedColors derived_colors(const Palette& palette)
{
    const std::string& text = palette.text;
    const std::string& background = palette.background;
    const bool is_text_darker = luminance(color_or_black(text)) <= luminance(color_or_black(background));
    const std::string muted = mixed(text, background, 0.3);
    return {.on_primary = readable_on(palette.primary, {background, text}, 4.5),
            .on_accent = readable_on(palette.accent, {background, text}, 4.5),
            .muted = contrast(muted, background) >= 4.5 ? muted : text,
            .darkest = is_text_darker ? text : background,
            .lightest = is_text_darker ? background : text};
}

const std::string& logo_color(const LogoDesign& design, const Palette& palette)
{
    switch (design.color) {
    case LogoColor::PRIMARY:
        return palette.primary;
    case LogoColor::ACCENT:
        return palette.accent;
    default:
        return palette.text;
    }
}

std::string initials_color(const LogoDesign& design, const Palette& palette)
{
    return readable_on(logo_color(design, palette), {palette.background, palette.text}, 3);
}

std::string footer_text(const BrandKit& kit)
{
    if (kit.slide.footer == FooterMode::NONE)
        return "";
    const bool has_tagline = kit.slide.footer == FooterMode::NAME_AND_TAGLINE && !kit.tagline.empty();
    if (!has_tagline)
        return kit.public_name;
    return kit.public_name.empty() ? kit.tagline : fmt::format("{} · {}", kit.public_name, kit.tagline);
}

VisualIdentity look_of(const BrandKit& kit, const KitFonts& fonts, const ChosenLogo& logo,
                       const std::vector<AssetLicense>& licenses)
{
    const DerivedColors colors = derived_colors(kit.palette);
    return {.logo_asset_id = logo.asset_id,
            .primary_color = kit.palette.primary,
            .secondary_color = kit.palette.secondary,
            .text_color = kit.palette.text,
            .background_color = kit.palette.background,
            .heading_font = fonts.heading.shown.family,
            .body_font = fonts.body.shown.family,
            .safe_margin_pct = kit.safe_margin_pct,
            .subtitle_style = subtitle_style(kit, fonts, colors),
            .lower_third_style = lower_third_style(kit, fonts, colors),
            .asset_licenses = licenses_of(fonts, logo, licenses)};
}

bool looks_different(const VisualIdentity& one, const VisualIdentity& other)
{
    const auto compared = [](VisualIdentity look) {
        look.asset_licenses.clear();
        return to_json(look);
    };
    return compared(one) != compared(other);
}

}
