#include "editorial/publications/platforms.h"

#include "core/context.h"
#include "core/day.h"
#include "core/json.h"
#include "core/settings.h"
#include "core/text.h"
#include "domain/merge.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

struct KindEntry {
    PieceKind kind{};
    std::string_view label;
    std::string_view description;
    std::vector<std::string_view> platforms;
};

// In the order in which they are offered.
const std::vector<KindEntry>& kind_entries()
{
    using enum PieceKind;
    static const std::vector<KindEntry> entries = {
        {POST_LINKEDIN,
         "Post de LinkedIn",
         "Texto profesional, corto o largo, con referencias al pie.",
         {"linkedin"}},
        {POST_INSTAGRAM,
         "Post de Instagram",
         "Pie de publicación: lo esencial en las primeras líneas.",
         {"instagram"}},
        {POST_X, "Post de X", "Una idea en pocas palabras; las referencias van en una respuesta.", {"x"}},
        {POST_FACEBOOK, "Post de Facebook", "Texto divulgativo para público general.", {"facebook"}},
        {THREAD, "Hilo", "Secuencia de elementos, una idea en cada uno.", {"x_thread"}},
        {NEWSLETTER, "Newsletter", "Asunto, preencabezado y secciones con subtítulo.", {"newsletter"}},
        {CAROUSEL,
         "Texto de carrusel",
         "Lámina a lámina: titular y texto. Se convierte en mazo en Láminas.",
         {"instagram", "linkedin", "facebook"}},
        {RESEARCH_SUMMARY,
         "Resumen de investigación",
         "Qué se preguntó, qué se encontró y qué no se puede concluir.",
         {"document"}},
        {VIDEO_CAPTION,
         "Texto acompañante del vídeo",
         "Descripción que acompaña a un vídeo exportado.",
         {"video_caption"}},
    };
    return entries;
}

const KindEntry* find_kind(PieceKind kind)
{
    const auto entry = std::ranges::find(kind_entries(), kind, &KindEntry::kind);
    return entry == kind_entries().end() ? nullptr : &*entry;
}

const PlatformTextSpec* find_spec(const std::vector<PlatformTextSpec>& specs, std::string_view id)
{
    const auto spec = std::ranges::find(specs, id, &PlatformTextSpec::id);
    return spec == specs.end() ? nullptr : &*spec;
}

// What can't be read is replaced, or nobody could ever mend it.
std::vector<PlatformTextSpec> readable_specs(Transaction& transaction)
{
    try {
        return platform_specs(transaction);
    } catch (const JsonError&) {
        return default_platform_specs();
    }
}

// What limits a text in the platform's own words.
std::string platform_note(std::string_view measured, const PublicationRules& rules)
{
    const bool is_x = rules.platform == "x" || rules.platform == "x_thread";
    return fmt::format("{} según el límite configurado para {} (revisado el {}). Se cuentan letras, "
                       "espacios y signos; las redes cambian sus límites sin aviso y puedes ajustarlos.{}",
                       measured, rules.platform_label, rules.reviewed_on,
                       is_x ? " X pondera enlaces y algunos caracteres de otra forma: comprueba el recuento "
                              "final en la red."
                            : "");
}

void set_limits(PublicationRules& rules, std::uint32_t limit)
{
    constexpr std::uint32_t SHORT_GOAL = 600;
    switch (rules.kind) {
    case PieceKind::THREAD:
        rules.unit_max_chars = limit;
        rules.max_units = 25;
        rules.limit_origin = PublicationLimitOrigin::PLATFORM_SPEC;
        rules.limit_note = platform_note("Cada elemento del hilo se mide", rules);
        break;
    case PieceKind::NEWSLETTER:
        rules.subject_max_chars = 60;
        rules.preheader_max_chars = 100;
        rules.limit_origin = PublicationLimitOrigin::EDITORIAL_GUIDE;
        rules.limit_note = fmt::format(
            "Recomendación editorial: asunto de hasta {} caracteres y preencabezado de hasta {} para que no "
            "se corten en la bandeja de entrada. Cada cliente de correo corta en un punto distinto; el "
            "cuerpo no tiene límite.",
            rules.subject_max_chars, rules.preheader_max_chars);
        break;
    case PieceKind::CAROUSEL:
        rules.unit_max_chars = 280;
        rules.heading_max_chars = 70;
        rules.max_units = 10;
        rules.limit_origin = PublicationLimitOrigin::EDITORIAL_GUIDE;
        rules.limit_note = fmt::format(
            "Recomendación editorial de Vellamor para que una lámina se lea de un vistazo: titular de hasta "
            "{} caracteres, texto de hasta {} y no más de {} láminas. No es un límite de la red.",
            rules.heading_max_chars, rules.unit_max_chars, rules.max_units);
        break;
    case PieceKind::RESEARCH_SUMMARY:
        rules.limit_note = "Sin límite de extensión. Prioriza qué se preguntó, qué se encontró y qué no se "
                           "puede concluir.";
        break;
    default:
        rules.max_chars = limit;
        if (limit == 0)
            break;
        rules.limit_origin = PublicationLimitOrigin::PLATFORM_SPEC;
        rules.limit_note =
            platform_note("El texto completo, con referencias y declaración de conflictos, se mide", rules);
        if (is_post(rules.kind) && limit > SHORT_GOAL)
            rules.short_goal_chars = SHORT_GOAL;
    }
}

}

bool is_post(PieceKind kind)
{
    return to_text(kind).starts_with("POST_");
}

std::optional<PieceKind> post_for(std::string_view platform)
{
    const auto entry = std::ranges::find_if(kind_entries(), [&](const KindEntry& known) {
        return is_post(known.kind) && known.platforms.front() == platform;
    });
    return entry == kind_entries().end() ? std::nullopt : std::optional(entry->kind);
}

std::span<const PieceKind> publication_kinds()
{
    static const std::vector<PieceKind> kinds = [] {
        std::vector<PieceKind> found;
        std::ranges::transform(kind_entries(), std::back_inserter(found), &KindEntry::kind);
        return found;
    }();
    return kinds;
}

std::string_view kind_label(PieceKind kind)
{
    const KindEntry* entry = find_kind(kind);
    return entry ? entry->label : "Pieza";
}

std::string_view short_kind_label(PieceKind kind)
{
    std::string_view label = kind_label(kind);
    if (constexpr std::string_view POST = "Post de "; label.starts_with(POST))
        label.remove_prefix(POST.size());
    return label;
}

std::string_view kind_description(PieceKind kind)
{
    const KindEntry* entry = find_kind(kind);
    return entry ? entry->description : "";
}

std::vector<std::string_view> kind_platforms(PieceKind kind)
{
    const KindEntry* entry = find_kind(kind);
    return entry ? entry->platforms : std::vector<std::string_view>{"document"};
}

PublicationRules publication_rules(PieceKind kind, std::string_view platform,
                                   const std::vector<PlatformTextSpec>& specs)
{
    using enum PieceKind;
    const auto allowed = kind_platforms(kind);
    const bool is_allowed = std::ranges::find(allowed, platform) != allowed.end();
    PublicationRules rules{
        .kind = kind,
        .kind_label = std::string(kind_label(kind)),
        .platform = std::string(is_allowed ? platform : allowed.front()),
        .platform_label = "Documento",
        .multi_unit = kind == THREAD || kind == NEWSLETTER || kind == CAROUSEL || kind == RESEARCH_SUMMARY,
        .supports_headings = kind == NEWSLETTER || kind == CAROUSEL || kind == RESEARCH_SUMMARY};
    static const auto built_in = default_platform_specs();
    const PlatformTextSpec* spec = find_spec(specs, rules.platform);
    if (!spec)
        spec = find_spec(built_in, rules.platform);
    if (spec) {
        rules.platform_label = spec->label;
        rules.max_hashtags = spec->max_hashtags;
        rules.references_inline = spec->include_references;
        rules.reviewed_on = spec->reviewed_on;
    }
    set_limits(rules, spec ? spec->max_chars : 0);
    return rules;
}

std::vector<PlatformTextSpec> save_platform_specs(AppContext& context, const PlatformTextSpecsSaveArgs& args)
{
    constexpr std::uint32_t HIGHEST_LIMIT = 1'000'000;
    for (const PlatformTextSpec& spec : args.specs)
        if (text::trim(spec.id).empty() || text::trim(spec.label).empty() || spec.max_chars > HIGHEST_LIMIT)
            throw AppError::invalid_input(
                "Cada plataforma necesita identificador, nombre y un límite razonable.");
    return context.database.write([&](Transaction& transaction) {
        const auto known = readable_specs(transaction);
        auto specs = args.before ? join_changes(*args.before, args.specs, known) : args.specs;
        for (PlatformTextSpec& spec : specs) {
            const PlatformTextSpec* last = find_spec(known, spec.id);
            if (!last || last->max_chars != spec.max_chars || last->max_hashtags != spec.max_hashtags)
                spec.reviewed_on = today();
        }
        settings::set(transaction, PLATFORM_SPECS_SETTING, specs);
        return specs;
    });
}

std::vector<PlatformTextSpec> reset_platform_specs(AppContext& context)
{
    settings::remove(context, PLATFORM_SPECS_SETTING);
    return default_platform_specs();
}

}
