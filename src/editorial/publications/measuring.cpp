#include "editorial/publications/measuring.h"

#include "core/text.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "domain/wording.h"
#include "editorial/publications/units.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>

namespace vellamor::editorial
{

namespace
{

constexpr std::string_view REFERENCES = "Respuesta con las referencias";

std::string heading_of(const PublicationUnit& unit)
{
    const std::string heading = unit.heading.value_or("");
    return is_blank(heading) ? "" : std::string(text::trim(heading));
}

void count(MeasuredBlock& block)
{
    block.chars = count_characters(block.text);
    block.over = block.limit > 0 && block.chars > block.limit;
}

MeasuredBlock content_block(std::string label, const PublicationUnit& unit, std::uint32_t limit)
{
    const std::string heading = heading_of(unit);
    MeasuredBlock block{.label = std::move(label),
                        .kind = MeasuredBlockKind::CONTENT,
                        .unit_id = unit.id,
                        .heading = heading.empty() ? std::nullopt : std::optional(heading),
                        .text = std::string(text::trim(unit.text)),
                        .limit = limit};
    count(block);
    return block;
}

void add_closing(std::vector<MeasuredBlock>& blocks, std::string_view label, std::string text,
                 std::uint32_t limit)
{
    blocks.push_back({.label = std::string(label),
                      .kind = MeasuredBlockKind::CLOSING,
                      .unit_id = {},
                      .heading = {},
                      .text = std::move(text),
                      .limit = limit});
    count(blocks.back());
}

std::string reference_list(const Companions& companions)
{
    if (!companions.include_references || companions.references.empty())
        return "";
    std::string list = "Referencias:";
    for (std::size_t index = 0; index < companions.references.size(); ++index)
        list += fmt::format("\n{}. {}", index + 1, companions.references[index]);
    return list;
}

std::string disclosure(const Companions& companions)
{
    return companions.include_coi && !companions.coi_statements.empty()
               ? fmt::format("Conflictos de intereses: {}", fmt::join(companions.coi_statements, " "))
               : "";
}

std::vector<MeasuredBlock> measure_thread(const PublicationRules& rules, const Units& units,
                                          const Companions& companions)
{
    constexpr std::uint32_t NUMBER = 7;
    const std::uint32_t limit = rules.unit_max_chars;
    const std::uint32_t room = !companions.number_units ? limit : limit > NUMBER ? limit - NUMBER : 0;
    std::vector<MeasuredBlock> blocks;
    for (const PublicationUnit& unit : units)
        if (!is_blank(unit)) {
            blocks.push_back(content_block(unit_label(rules.kind, unit.role, blocks.size()), unit, limit));
            blocks.back().heading.reset();
        }
    for (const std::string& closing : {reference_list(companions), disclosure(companions)})
        if (!closing.empty())
            for (std::string& piece : split_lines(closing, room))
                add_closing(blocks, "Cierre", std::move(piece), limit);
    if (companions.number_units && blocks.size() > 1)
        for (std::size_t index = 0; index < blocks.size(); ++index) {
            blocks[index].text += thread_number(index, blocks.size());
            count(blocks[index]);
        }
    return blocks;
}

std::vector<MeasuredBlock> measure_document(const PublicationRules& rules, const Units& units,
                                            const Companions& companions)
{
    std::vector<MeasuredBlock> blocks;
    std::map<UnitRole, std::size_t> positions;
    for (const PublicationUnit& unit : units)
        if (!is_blank(unit))
            blocks.push_back(content_block(unit_label(rules.kind, unit.role, positions[unit.role]++), unit,
                                           unit_limit(rules, unit.role)));
    for (std::string& closing : std::array{reference_list(companions), disclosure(companions)})
        if (!closing.empty())
            add_closing(blocks, rules.kind == PieceKind::CAROUSEL ? "Lámina final" : "Cierre",
                        std::move(closing), 0);
    return blocks;
}

std::vector<MeasuredBlock> measure_post(const PublicationRules& rules, const Units& units,
                                        const Companions& companions)
{
    MeasuredBlock body{.label = "Texto", .unit_id = {}, .heading = {}, .limit = rules.max_chars};
    if (!units.empty()) {
        body.unit_id = units[0].id;
        body.text = text::trim(units[0].text);
    }
    const std::string references = reference_list(companions);
    for (const std::string& closing :
         {rules.references_inline ? references : std::string(), disclosure(companions)})
        if (!closing.empty())
            body.text += (body.text.empty() ? "" : "\n\n") + closing;
    count(body);
    std::vector<MeasuredBlock> blocks = {std::move(body)};
    if (!references.empty() && !rules.references_inline)
        for (std::string& piece : split_lines(references, rules.max_chars))
            add_closing(blocks, REFERENCES, std::move(piece), rules.max_chars);
    return blocks;
}

// The warnings, in the order in which they are found.
class Judge
{
public:
    explicit Judge(PublicationCheck& check) : check(check) {}

    void warn(bool applies, std::string_view code, std::string message,
              std::optional<std::string> unit_id = {}, bool blocking = false)
    {
        if (applies)
            check.warnings.push_back({std::string(code), std::move(message), std::move(unit_id), blocking});
    }

    void judge_blocks()
    {
        for (const MeasuredBlock& block : check.items)
            warn(block.over, "OVER_LIMIT",
                 fmt::format("{}{} supera el límite: {} de {} caracteres. Recorta tú el texto: Vellamor no "
                             "elimina frases por su cuenta.",
                             block.label,
                             block.kind == MeasuredBlockKind::CLOSING ? " (referencias o declaración)" : "",
                             block.chars, block.limit),
                 block.unit_id);
    }

    void judge_units(const Units& units, bool is_empty)
    {
        const PublicationRules& rules = check.rules;
        const auto labels = unit_labels(rules.kind, units);
        for (const PublicationUnit& unit : units) {
            const std::string& label = labels[static_cast<std::size_t>(&unit - units.data())];
            const std::uint32_t heading = count_characters(heading_of(unit));
            warn((unit.role == UnitRole::ITEM || unit.role == UnitRole::SLIDE) &&
                     rules.heading_max_chars > 0 && heading > rules.heading_max_chars,
                 "HEADING_OVER_LIMIT",
                 fmt::format("El titular de «{}» tiene {} caracteres; la recomendación es no pasar de {}.",
                             label, heading, rules.heading_max_chars),
                 unit.id);
            if (is_empty)
                continue;
            if (rules.multi_unit && is_blank(unit) && unit.role != UnitRole::PREHEADER) {
                if (unit.role == UnitRole::SUBJECT)
                    warn(true, "SUBJECT_MISSING", "La newsletter no tiene asunto.", unit.id);
                else
                    warn(true, "EMPTY_UNIT",
                         fmt::format("«{}» está vacía: no se incluirá al copiar ni al exportar.", label),
                         unit.id);
            }
            warn(unit.role == UnitRole::SLIDE && heading == 0 && !is_blank(unit.text), "HEADING_MISSING",
                 fmt::format("«{}» no tiene titular: en un carrusel es lo primero que se lee.", label),
                 unit.id);
        }
    }

private:
    PublicationCheck& check;
};

std::optional<HookScore> score_opening(const Units& units)
{
    const auto first =
        std::ranges::find_if_not(units, [](const PublicationUnit& unit) { return is_blank(unit); });
    if (first == units.end())
        return std::nullopt;
    const std::string heading = heading_of(*first);
    const auto sentences = prose::sentences(heading.empty() ? first->text : heading);
    return sentences.empty() ? std::nullopt : std::optional(score_hook(sentences[0].text, "user"));
}

// What somebody measured or counted. A telephone number and a date have no source, and who says "diez
// minutos" in words mostly gives advice.
std::vector<std::string> figures_to_back(std::string_view text)
{
    std::vector<std::string> figures;
    for (const Amount& amount : read_amounts(text)) {
        const bool has_digits = std::ranges::any_of(amount.text, text::is_digit);
        if (!amount.is_loose && amount.kind != AmountKind::LABEL && (has_digits || amount.unit == "%"))
            figures.push_back(amount.text);
    }
    return figures;
}

// Among them are also those that speak for it.
std::vector<std::string> misleading_reasons(const HookScore& opening)
{
    std::vector<std::string> reasons = opening.reasons;
    std::erase_if(reasons, [](const std::string& reason) {
        return reason.find("cebo") == reason.npos && reason.find("absolutas") == reason.npos;
    });
    return reasons;
}

}

std::uint32_t count_characters(std::string_view text)
{
    return static_cast<std::uint32_t>(text::length(text) -
                                      static_cast<std::size_t>(std::ranges::count(text, '\r')));
}

std::uint32_t unit_limit(const PublicationRules& rules, UnitRole role)
{
    switch (role) {
    case UnitRole::ITEM:
    case UnitRole::SLIDE:
        return rules.unit_max_chars;
    case UnitRole::SUBJECT:
        return rules.subject_max_chars;
    case UnitRole::PREHEADER:
        return rules.preheader_max_chars;
    default:
        return 0;
    }
}

std::vector<std::string> extract_hashtags(std::string_view text)
{
    const auto is_part = [](char32_t character) {
        return character == U'_' || text::is_word_character(character);
    };
    std::vector<std::string> tags;
    if (text.find('#') == text.npos)
        return tags;
    const std::u32string characters = text::to_characters(text);
    for (std::size_t mark = characters.find(U'#'); mark != characters.npos;
         mark = characters.find(U'#', mark + 1)) {
        if (mark > 0 && is_part(characters[mark - 1]))
            continue;
        const auto start = characters.begin() + static_cast<std::ptrdiff_t>(mark) + 1;
        const std::u32string tag(start, std::find_if_not(start, characters.end(), is_part));
        const std::string name = text::lower(text::from_characters(tag));
        if (std::ranges::any_of(tag, text::is_letter) && std::ranges::find(tags, name) == tags.end())
            tags.push_back(name);
    }
    return tags;
}

std::vector<MeasuredBlock> measure_publication(const PublicationRules& rules, const Units& units,
                                               const Companions& companions)
{
    if (rules.kind == PieceKind::THREAD)
        return measure_thread(rules, units, companions);
    return rules.multi_unit ? measure_document(rules, units, companions)
                            : measure_post(rules, units, companions);
}

std::string measured_text(const std::vector<MeasuredBlock>& blocks)
{
    std::vector<std::string> texts;
    for (const MeasuredBlock& block : blocks) {
        const std::string between = block.heading && !block.text.empty() ? "\n" : "";
        std::string text = block.heading.value_or("") + between + block.text;
        if (!is_blank(text))
            texts.push_back(std::move(text));
    }
    return text::join({texts.begin(), texts.end()}, "\n\n");
}

PublicationCheck check_publication(const JudgedText& judged)
{
    constexpr std::size_t MOST_FIGURES = 4;
    const auto& [rules, units, companions, length_goal, unresolved_sources, sponsorship_notice,
                 has_backed_claims] = judged;
    const std::string text = joined_text(units);
    PublicationCheck check{.rules = rules,
                           .items = measure_publication(rules, units, companions),
                           .words = static_cast<std::uint32_t>(prose::words(text).size()),
                           .hashtags = extract_hashtags(text),
                           .references = companions.references,
                           .unresolved_sources = unresolved_sources,
                           .coi_statements = companions.coi_statements,
                           .sponsored = sponsorship_notice.has_value(),
                           .sponsorship_notice = sponsorship_notice,
                           .opening = score_opening(units)};
    for (const PublicationUnit& unit : units)
        check.body_chars += count_characters(text::trim(unit.text)) + count_characters(heading_of(unit));
    for (const MeasuredBlock& block : check.items)
        check.total_chars += block.chars + count_characters(block.heading.value_or(""));
    check.over_limit = std::ranges::any_of(check.items, &MeasuredBlock::over);

    const auto written = static_cast<std::size_t>(
        std::ranges::count_if(units, [](const PublicationUnit& unit) { return !is_blank(unit); }));
    const bool is_empty = written == 0;
    Judge judge(check);
    judge.warn(is_empty, "EMPTY",
               "La publicación está vacía: escribe el texto o parte de una fuente, una idea, un guion o una "
               "transcripción.");
    judge.judge_blocks();
    judge.warn(rules.kind != PieceKind::VIDEO_CAPTION && speaks_of_video(text), "SPEAKS_OF_VIDEO",
               "El texto habla de «este vídeo» o de lo que se ve en pantalla, y quien lo lea no lo tiene "
               "delante.");
    judge.judge_units(units, is_empty);
    judge.warn(rules.max_units > 0 && written > rules.max_units, "TOO_MANY_UNITS",
               fmt::format("Tiene {} unidades; la recomendación editorial es no pasar de {}.", written,
                           rules.max_units));
    judge.warn(rules.max_hashtags > 0 && check.hashtags.size() > rules.max_hashtags, "HASHTAGS",
               fmt::format("Usa {} etiquetas; para {} hay configurado un máximo de {}.",
                           check.hashtags.size(), rules.platform_label, rules.max_hashtags));
    judge.warn(length_goal == LengthGoal::SHORT && rules.short_goal_chars > 0 &&
                   check.body_chars > rules.short_goal_chars,
               "SHORT_GOAL",
               fmt::format("Has marcado esta pieza como corta (objetivo editorial de {} caracteres) y tiene "
                           "{}.",
                           rules.short_goal_chars, check.body_chars));
    if (cited_ids(units).empty() && !has_backed_claims) {
        auto figures = figures_to_back(text);
        figures.resize(std::min(figures.size(), MOST_FIGURES));
        judge.warn(!figures.empty(), "FIGURES_WITHOUT_SOURCE",
                   fmt::format("El texto incluye cifras ({}) y no hay ninguna fuente vinculada. Vincula la "
                               "fuente de la que proceden.",
                               fmt::join(figures, ", ")));
    }
    if (check.opening && check.opening->misleading)
        judge.warn(true, "OPENING_MISLEADING",
                   fmt::format("La apertura puede resultar engañosa: {}",
                               fmt::join(misleading_reasons(*check.opening), " ")));
    judge.warn(!companions.coi_statements.empty() && !companions.include_coi, "COI_DISABLED",
               "Hay una declaración de conflicto de intereses aplicable a este texto y está desactivada. "
               "Actívala o corrige el perfil si ya no procede.",
               {}, true);
    judge.warn(check.sponsored, "SPONSORED", sponsorship_notice.value_or(""));
    if (!companions.references.empty()) {
        judge.warn(!companions.include_references, "REFERENCES_DISABLED",
                   "Hay fuentes vinculadas y las referencias están desactivadas: no acompañarán al texto.");
        judge.warn(companions.include_references && !rules.references_inline && !rules.multi_unit,
                   "REFERENCES_IN_REPLY",
                   fmt::format("En {} las referencias no van dentro del texto: se preparan como respuesta "
                               "aparte.",
                               rules.platform_label));
    }
    judge.warn(unresolved_sources > 0, "UNRESOLVED_SOURCES",
               wording::count(unresolved_sources,
                              "fuente vinculada ya no está en tu biblioteca y no se incluye.",
                              "fuentes vinculadas ya no están en tu biblioteca y no se incluyen."));
    return check;
}

}
