#include "domain/variant_check.h"

#include "core/text.h"
#include "domain/prose.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace vellamor
{

namespace
{

using Phrases = std::span<const std::string_view>;

constexpr std::string_view HEDGES[] = {"puede",
                                       "pueden",
                                       "podría",
                                       "podrían",
                                       "sugiere",
                                       "sugieren",
                                       "parece",
                                       "parecen",
                                       "probablemente",
                                       "posiblemente",
                                       "en algunos casos",
                                       "en algunos pacientes",
                                       "no está demostrado",
                                       "no está claro",
                                       "se asocia",
                                       "se asocian",
                                       "asociación",
                                       "todavía no",
                                       "aún no",
                                       "evidencia limitada",
                                       "estudios observacionales",
                                       "de media",
                                       "aproximadamente",
                                       "en torno a",
                                       "tiende",
                                       "tienden",
                                       "quizá",
                                       "quizás",
                                       "hasta donde sabemos"};
// Those with a blank at their end count only between blanks, not beside a comma or a question mark.
constexpr std::string_view CONDITIONS[] = {"si ",
                                           "siempre que",
                                           "salvo",
                                           "excepto",
                                           "a menos que",
                                           "en pacientes con",
                                           "en personas con",
                                           "en mayores de",
                                           "en menores de",
                                           "solo en",
                                           "únicamente en",
                                           "cuando ",
                                           "bajo supervisión",
                                           "con indicación",
                                           "en adultos",
                                           "en niños",
                                           "en embarazadas",
                                           "tras ",
                                           "durante "};
constexpr std::string_view ABSOLUTES[] = {"siempre",       "nunca",          "todos",   "todas",
                                          "garantiza",     "cura",           "elimina", "sin riesgo",
                                          "demuestra que", "está demostrado"};
constexpr std::string_view NEGATIONS[] = {"no",     "ni",      "sin",     "nunca",
                                          "ningun", "ninguna", "ninguno", "tampoco"};

using Items = std::vector<std::string>;

Items phrases_present(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    const std::string between_blanks = " " + prose::normalize(text) + " ";
    Items present;
    for (const std::string_view phrase : phrases) {
        const bool is_present = phrase.ends_with(' ')
                                    ? between_blanks.find(" " + prose::normalize(phrase)) != std::string::npos
                                    : !search.find(phrase).empty();
        if (is_present)
            present.emplace_back(text::trim(phrase));
    }
    return present;
}

std::size_t count_negations(std::string_view text)
{
    return static_cast<std::size_t>(std::ranges::count_if(prose::words(text), [](std::string_view word) {
        return std::ranges::find(NEGATIONS, prose::normalize(word)) != std::end(NEGATIONS);
    }));
}

Items missing_from(const Items& items, const Items& others)
{
    Items missing;
    for (const std::string& item : items)
        if (std::ranges::find(others, item) == others.end())
            missing.push_back(item);
    return missing;
}

// What may stand between a "no" and what it denies: "no lo cura", "no siempre garantiza".
constexpr std::string_view BETWEEN[] = {"lo", "la", "los", "las", "le",     "les",
                                        "se", "me", "te",  "nos", "siempre"};

bool is_denied(std::u32string_view before)
{
    while (true) {
        while (!before.empty() && text::is_white_space(before.back()))
            before.remove_suffix(1);
        std::size_t start = before.size();
        while (start > 0 && text::is_word_character(before[start - 1]))
            --start;
        const std::string word = prose::normalize(text::from_characters(before.substr(start)));
        if (std::ranges::find(BETWEEN, word) == std::end(BETWEEN))
            return word == "no";
        before = before.substr(0, start);
    }
}

Items sorted_once(const Items& items)
{
    const std::set<std::string> sorted(items.begin(), items.end());
    return {sorted.begin(), sorted.end()};
}

}

std::vector<std::string> extract_figures(std::string_view text)
{
    const std::u32string characters = text::to_characters(text);
    Items figures;
    for (std::size_t at = 0; at < characters.size(); ++at) {
        if (!text::is_digit(characters[at]))
            continue;
        std::string figure;
        for (; at < characters.size(); ++at) {
            const bool is_point = (characters[at] == U'.' || characters[at] == U',') &&
                                  at + 1 < characters.size() && text::is_digit(characters[at + 1]);
            if (!text::is_digit(characters[at]) && !is_point)
                break;
            figure += is_point ? '.' : static_cast<char>(characters[at]);
        }
        std::size_t next = at;
        while (next < characters.size() && text::is_white_space(characters[next]))
            ++next;
        if (next < characters.size() && characters[next] == U'%')
            figure += '%';
        figures.push_back(std::move(figure));
    }
    return figures;
}

std::vector<std::string> unsupported_figures(std::string_view text, std::string_view reference)
{
    Items unsupported;
    for (const std::string& figure : missing_from(extract_figures(text), extract_figures(reference)))
        if (std::ranges::find(unsupported, figure) == unsupported.end())
            unsupported.push_back(figure);
    return unsupported;
}

std::vector<std::string> certain_phrases(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    const std::u32string characters = text::to_characters(text);
    std::optional<std::vector<prose::Place>> reserves;
    const auto is_reserved = [&](const prose::Place& place) {
        if (!reserves) {
            reserves.emplace();
            for (const Phrases known : {Phrases(HEDGES), Phrases(CONDITIONS)})
                for (const std::string_view phrase : known)
                    std::ranges::copy(search.find(phrase), std::back_inserter(*reserves));
        }
        return std::ranges::any_of(*reserves, [&](const prose::Place& reserve) {
            return reserve.start < place.end && place.start < reserve.end;
        });
    };
    Items certain;
    for (const std::string_view phrase : phrases)
        if (std::ranges::any_of(search.find(phrase), [&](const prose::Place& place) {
                return !is_denied(std::u32string_view(characters).substr(0, place.start)) &&
                       !is_reserved(place);
            }))
            certain.emplace_back(phrase);
    return certain;
}

VariantCheck check_variant(std::string_view original, std::string_view variant)
{
    VariantCheck check;
    const auto warn = [&](std::string_view rule, bool blocking, Items items, std::string_view message) {
        if (!items.empty())
            check.warnings.push_back({std::string(rule), std::string(message), std::move(items), blocking});
    };
    // One phrase that is left, whichever, keeps the meaning.
    const auto lost = [&](Phrases phrases) {
        return phrases_present(variant, phrases).empty() ? phrases_present(original, phrases) : Items();
    };
    const Items figures = sorted_once(extract_figures(original));
    const Items new_figures = sorted_once(extract_figures(variant));
    warn(
        "NUMBER_ADDED", true, missing_from(new_figures, figures),
        "La adaptación contiene cifras que no están en el original. Una adaptación no puede introducir datos "
        "nuevos.");
    warn("NUMBER_MISSING", false, missing_from(figures, new_figures),
         "Faltan cifras del original. Comprueba que el mensaje no cambia al omitirlas.");
    warn("HEDGE_LOST", true, lost(HEDGES),
         "El original expresa incertidumbre y la adaptación no. Simplificar no es afirmar con más certeza.");
    const std::size_t negations = count_negations(original);
    if (negations > 0 && count_negations(variant) == 0)
        warn("NEGATION_LOST", true, {fmt::format("{} en el original", negations)},
             "El original contiene negaciones y la adaptación ninguna: revisa que no se haya invertido el "
             "sentido.");
    warn("CONDITION_LOST", true, lost(CONDITIONS),
         "El original acota a quién o cuándo aplica y la adaptación no conserva ninguna condición.");
    warn("ABSOLUTE_ADDED", true,
         missing_from(certain_phrases(variant, ABSOLUTES), phrases_present(original, ABSOLUTES)),
         "La adaptación añade términos absolutos que el original no usa.");
    check.preserved = std::ranges::none_of(check.warnings, &VariantWarning::blocking);
    return check;
}

}
