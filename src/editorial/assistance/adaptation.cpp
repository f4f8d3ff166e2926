#include "editorial/assistance/adaptation.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/profiles.h"
#include "domain/script_text.h"
#include "domain/wording.h"
#include "editorial/documents/references.h"
#include "editorial/language/conflicts.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <set>

namespace vellamor::editorial
{

std::vector<std::string> script_conflicts(AppContext& context, const Script& script)
{
    return find_conflicts(context,
                          {.text = fmt::format("{}\n{}", script.title, scripts::text_with_titles(script))})
        .statements;
}

Adapter::Adapter(AppContext& context, const Script& script, const std::string& platform)
{
    const auto specs = platform_specs(context.database);
    const auto found = std::ranges::find(specs, platform, &PlatformTextSpec::id);
    if (found == specs.end())
        throw AppError::invalid_input("La plataforma no existe.");
    spec = *found;
    common = {.platform = spec.id,
              .label = spec.label,
              .limit = spec.max_chars,
              .coi_statements = script_conflicts(context, script)};

    std::set<std::string> cited;
    bool tells_limits = false;
    bool calls_to_action = false;
    const Scene* titled = nullptr;
    bool is_below_title = false;
    for (const auto& [text, scene, block] : scripts::passages(script)) {
        // A title stands right above its text, so that no network parts them. In a thread all that it speaks
        // of goes into its part as long as there is room: "Estás embarazada" alone would say something else.
        const bool goes_on = block && (is_below_title || (spec.threaded && scene == titled));
        own_text += own_text.empty() ? "" : goes_on ? "\n" : "\n\n";
        own_text += text;
        is_below_title = !block;
        if (!block)
            titled = scene;
        if (!block)
            continue;
        common.source_block_ids.push_back(block->id);
        cited.insert(block->source_ids.begin(), block->source_ids.end());
        tells_limits = tells_limits || block->kind == ScriptBlockKind::EVIDENCE_LIMITS;
        calls_to_action = calls_to_action || block->kind == ScriptBlockKind::CALL_TO_ACTION;
    }
    if (!calls_to_action)
        call_to_action = text::trim(profiles::current(context.database).voice.default_cta);

    std::size_t withdrawn = 0;
    std::size_t found_sources = 0;
    for (const SourceRecord& source : cited_sources(context.database, script)) {
        // What only notes cite isn't published.
        if (!cited.contains(source.id))
            continue;
        ++found_sources;
        if (is_withdrawn(source))
            ++withdrawn;
        else
            common.references.push_back(
                format_reference(source, spec.threaded ? reference_room(spec.max_chars) : 0));
    }

    const auto warn = [&](bool applies, std::string warning) {
        if (applies)
            common.warnings.push_back(std::move(warning));
    };
    warn(own_text.empty(), "El guion está vacío: no hay nada que adaptar.");
    warn(!own_text.empty() && !tells_limits,
         "El guion no tiene un bloque de «límites de la evidencia». Considera añadirlo antes de publicar.");
    warn(cited.size() > found_sources,
         wording::count(cited.size() - found_sources,
                        "referencia enlazada no se ha encontrado en tu biblioteca y no se incluye.",
                        "referencias enlazadas no se han encontrado en tu biblioteca y no se incluyen."));
    warn(withdrawn > 0,
         wording::count(
             withdrawn,
             "fuente enlazada está retractada o retirada y no se incluye: revisa lo que se apoyaba en ella.",
             "fuentes enlazadas están retractadas o retiradas y no se incluyen: revisa lo que se apoyaba en "
             "ellas."));
}

std::string Adapter::companions() const
{
    std::string text;
    if (!common.references.empty() && spec.include_references) {
        text += "\n\nReferencias:\n";
        for (std::size_t index = 0; index < common.references.size(); ++index)
            text += fmt::format("{}. {}\n", index + 1, common.references[index]);
    }
    if (!common.coi_statements.empty())
        text += fmt::format("\n\nConflictos de intereses: {}", fmt::join(common.coi_statements, " "));
    return text;
}

std::uint32_t Adapter::room() const
{
    if (spec.threaded || spec.max_chars == 0)
        return 0;
    // Where they leave next to nothing, the author has to choose between text and references anyway.
    const auto taken = static_cast<std::uint32_t>(text::length(companions()) + text::length(call_to_action));
    return std::max(spec.max_chars - std::min(taken, spec.max_chars), spec.max_chars / 4);
}

std::vector<std::string> Adapter::items_of(std::string_view text) const
{
    constexpr std::uint32_t NUMBER = 7;
    const std::string tail = companions();
    if (!spec.threaded || spec.max_chars == 0) {
        const std::string all = fmt::format("{}{}", text, tail);
        return {all.substr(0, all.find_last_not_of(" \n\r\t") + 1)};
    }
    std::vector<std::string> items =
        split_sentences(text, spec.max_chars > NUMBER ? spec.max_chars - NUMBER : 1, true);
    if (items.size() > 1)
        for (std::size_t index = 0; index < items.size(); ++index)
            items[index] += thread_number(index, items.size());
    if (const std::string_view closing = text::trim(tail); !closing.empty())
        for (std::string& item : split_lines(closing, spec.max_chars))
            items.push_back(std::move(item));
    return items;
}

PlatformAdaptation Adapter::adapt(std::string_view text) const
{
    PlatformAdaptation result = common;
    const std::string_view separator = text.empty() || call_to_action.empty() ? "" : "\n\n";
    result.items = items_of(fmt::format("{}{}{}", text, separator, call_to_action));
    for (const std::string& item : result.items)
        result.char_counts.push_back(static_cast<std::uint32_t>(text::length(item)));
    const std::uint32_t longest = result.char_counts.empty() ? 0 : std::ranges::max(result.char_counts);
    result.over_limit = spec.max_chars > 0 && longest > spec.max_chars;
    if (result.over_limit) {
        result.serious = {fmt::format(
            "Supera el límite configurado para {} ({} de {} caracteres). Recorta tú el texto: Vellamor "
            "no elimina frases por su cuenta.",
            spec.label, longest, spec.max_chars)};
        result.warnings.push_back(result.serious[0]);
    }
    if (!result.references.empty() && !spec.include_references)
        result.warnings.emplace_back("Esta plataforma no incluye las referencias en el texto: publícalas en "
                                     "una respuesta o en el enlace.");
    return result;
}

}
