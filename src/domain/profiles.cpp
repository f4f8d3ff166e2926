#include "domain/profiles.h"

#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/spanish/prose.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::profiles
{

namespace
{

VisualIdentity usual_look()
{
    return {
        .logo_asset_id = {},
        .primary_color = "#F4C542",
        .secondary_color = "#24272B",
        .text_color = "#F4F4F2",
        .background_color = "#101114",
        .heading_font = "IBM Plex Sans",
        .body_font = "IBM Plex Sans",
        .safe_margin_pct = 6,
        .subtitle_style = {.font = "IBM Plex Sans",
                           .size_rel = 0.045,
                           .color = "#FFFFFF",
                           .outline_color = "#000000",
                           .background_color = {},
                           .max_chars_per_line = 32,
                           .max_lines = 2,
                           .position = VerticalPosition::BOTTOM},
        .lower_third_style = {.font = "IBM Plex Sans",
                              .text_color = "#101114",
                              .bar_color = "#F4C542",
                              .show_logo = true},
        .asset_licenses = {{.resource = "IBM Plex Sans / IBM Plex Mono",
                            .license = "SIL Open Font License 1.1",
                            .source_url = "https://www.ibm.com/plex/"}},
    };
}

BrandProfile profile_of(Queries& database, const Identity& identity)
{
    if (auto stored = store::find<BrandProfile>(database, identity.id))
        return std::move(*stored);
    return {.identity_id = identity.id,
            .full_name = identity.display_name,
            .visual = usual_look(),
            .updated_at = now_rfc3339()};
}

bool is_color(std::string_view text)
{
    return text.size() == 7 && text.starts_with('#') &&
           text.find_first_not_of("0123456789abcdefABCDEF", 1) == text.npos;
}

void check_look(const VisualIdentity& look)
{
    const SubtitleStyle& subtitles = look.subtitle_style;
    const std::pair<std::string_view, std::string_view> colors[] = {
        {look.primary_color, "color principal"},
        {look.secondary_color, "color secundario"},
        {look.text_color, "color de texto"},
        {look.background_color, "color de fondo"},
        {subtitles.color, "color de subtítulos"},
        {subtitles.outline_color, "contorno de subtítulos"},
        {look.lower_third_style.text_color, "texto del rótulo"},
        {look.lower_third_style.bar_color, "barra del rótulo"},
        {subtitles.background_color ? std::string_view(*subtitles.background_color) : "#000000",
         "fondo de subtítulos"},
    };
    for (const auto& [color, role] : colors)
        if (!is_color(color))
            throw AppError::invalid_input(
                fmt::format("El {} debe ser un color hexadecimal del tipo #RRGGBB.", role));
    if (!(look.safe_margin_pct >= 0 && look.safe_margin_pct <= 20))
        throw AppError::invalid_input("El margen seguro debe estar entre 0 y 20 %.");
}

template <class Number>
void keep_within(Number& number, Number least, Number most)
{
    number = std::clamp(number, least, most);
}

void apply_rules(BrandVoice& voice)
{
    keep_within<std::uint8_t>(voice.formality, 1, 5);
    keep_within<std::uint8_t>(voice.technical_level, 1, 5);
    keep_within<std::uint16_t>(voice.pace_wpm, 80, 260);
    keep_within<std::uint32_t>(voice.preferred_length_words, 20, 5000);
    for (auto* list : {&voice.own_expressions, &voice.forbidden_expressions, &voice.allowed_hooks,
                       &voice.approved_examples})
        prose::clean_list(*list);
}

void apply_rules(std::vector<Affiliation>& affiliations)
{
    for (Affiliation& affiliation : affiliations)
        affiliation.organization = std::string(text::trim(affiliation.organization));
    std::erase_if(affiliations,
                  [](const Affiliation& affiliation) { return affiliation.organization.empty(); });
    for (const Affiliation& affiliation : affiliations)
        if (affiliation.start_year && affiliation.end_year && *affiliation.end_year < *affiliation.start_year)
            throw AppError::invalid_input(
                fmt::format("En «{}», el año de fin es anterior al de inicio.", affiliation.organization));
}

void apply_rules(BrandProfile& profile)
{
    check_look(profile.visual);
    SubtitleStyle& subtitles = profile.visual.subtitle_style;
    keep_within<std::uint8_t>(subtitles.max_lines, 1, 4);
    keep_within<std::uint16_t>(subtitles.max_chars_per_line, 12, 60);
    keep_within(subtitles.size_rel, 0.02, 0.12);
    apply_rules(profile.voice);
    profile.full_name = std::string(text::trim(profile.full_name));
    apply_rules(profile.affiliations);
}

}

BrandProfile current(Database& database)
{
    return profile_of(database, projects::current_identity(database));
}

BrandProfile current(Transaction& transaction)
{
    return profile_of(transaction, projects::current_identity(transaction));
}

BrandProfile update(AppContext& context, Transaction& transaction,
                    const std::function<void(BrandProfile& profile)>& change)
{
    const Identity identity = projects::current_identity(transaction);
    BrandProfile profile = profile_of(transaction, identity);
    const bool had_consent = profile.name_image_consent;
    const auto consent_at = profile.name_image_consent_at;
    change(profile);
    apply_rules(profile);
    profile.identity_id = identity.id;
    profile.updated_at = now_rfc3339();
    // The moment in which the consent was given that holds now.
    if (!profile.name_image_consent)
        profile.name_image_consent_at.reset();
    else
        profile.name_image_consent_at = had_consent && consent_at ? *consent_at : profile.updated_at;
    store::save(context, transaction, profile);
    if (profile.full_name != identity.display_name)
        store::update<Identity>(context, transaction, identity.id,
                                [&](Identity& named) { named.display_name = profile.full_name; });
    return profile;
}

}
