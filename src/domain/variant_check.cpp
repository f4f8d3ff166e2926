#include "domain/variant_check.h"

#include "core/text.h"
#include "domain/prose.h"
#include "domain/rewritings/comparison.h"
#include "domain/rewritings/findings.h"
#include "domain/rewritings/judgement.h"

#include <algorithm>
#include <optional>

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
// "Casi todos" and "todas las noches" promise nothing.
constexpr std::string_view NOT_ABSOLUTE[] = {
    "de siempre",        "para siempre",      "siempre más o menos", "casi todos",        "casi todas",
    "casi todo",         "casi siempre",      "casi nunca",          "todos los días",    "todos los meses",
    "todos los años",    "todos los veranos", "todas las noches",    "todas las mañanas", "todas las tardes",
    "todas las semanas", "todas las horas"};

using Items = std::vector<std::string>;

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
        const std::string word = prose::lower_plain_vowels(text::from_characters(before.substr(start)));
        if (std::ranges::find(BETWEEN, word) == std::end(BETWEEN))
            return word == "no";
        before = before.substr(0, start);
    }
}

// Its digits count nothing.
bool is_address(std::string_view word)
{
    return word.find("://") != word.npos || word.find('@') != word.npos || word.starts_with("www.");
}

}

std::vector<std::string> extract_figures(std::string_view written)
{
    std::string text(written);
    for (const std::string_view word : text::split_white_space(written))
        if (is_address(word))
            text.replace(static_cast<std::size_t>(word.data() - written.data()), word.size(), word.size(),
                         ' ');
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
    const Items known = extract_figures(reference);
    for (const std::string& figure : extract_figures(text))
        if (std::ranges::find(known, figure) == known.end() &&
            std::ranges::find(unsupported, figure) == unsupported.end())
            unsupported.push_back(figure);
    return unsupported;
}

std::string list_figures(const std::vector<std::string>& figures)
{
    constexpr std::size_t THOUSANDS = 3;
    std::string list;
    for (std::string figure : figures) {
        const std::size_t point = figure.rfind('.');
        const std::size_t end = std::min(figure.find('%'), figure.size());
        if (point != figure.npos && (end - point - 1 != THOUSANDS || figure.starts_with("0.")))
            figure[point] = ',';
        if (end < figure.size())
            figure.insert(end, " ");
        list += (list.empty() ? "" : ", ") + figure;
    }
    return list;
}

std::vector<std::string> certain_phrases(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    const std::u32string characters = text::to_characters(text);
    std::optional<std::vector<prose::Place>> reserves;
    const auto is_reserved = [&](const prose::Place& place) {
        if (!reserves) {
            reserves.emplace();
            for (const Phrases known : {Phrases(HEDGES), Phrases(CONDITIONS), Phrases(NOT_ABSOLUTE)})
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

namespace
{

std::vector<ComparedSentences> compared_sentences(const compared::LikelyChange& change)
{
    if (change.original.empty())
        return {};
    return {{change.original, change.variant}};
}

// What single rules can't tell is told by all the words together, and what they only suspect is left out
// where these speak against it.
void weigh(VariantCheck& check, const compared::LikelyChange& change, std::string_view original,
           std::string_view variant)
{
    constexpr double DOUBTFUL = -0.3;
    constexpr double CHANGED = 0.5;
    // Either it is there or it isn't.
    std::vector<std::string_view> facts = {"NUMBER_ADDED", "HELP_LOST", "CONTRAINDICATION_LOST",
                                           "DECIDER_MISSING", "TEXT_BROKEN_OFF"};
    // A warning that is gone leaves a shorter text; else it is likely told in other words.
    if (variant.size() * 5 < original.size() * 4)
        facts.emplace_back("WARNING_MISSING");
    if (compared::Comparison(original, variant).has_turned_sentence())
        facts.insert(facts.end(), {"NEGATION_LOST", "CONTRARY_ADDED"});
    const auto is_fact = [&](const VariantWarning& warning) {
        return std::ranges::find(facts, warning.rule) != facts.end();
    };
    const bool is_changed = change.odds > CHANGED;
    if (change.odds <= DOUBTFUL) {
        std::erase_if(check.warnings, [&](const VariantWarning& warning) { return !is_fact(warning); });
        return;
    }
    for (VariantWarning& warning : check.warnings)
        warning.blocking = warning.blocking && (is_changed || is_fact(warning));
    // Who is told what has changed needs no guess.
    if (std::ranges::any_of(check.warnings, &VariantWarning::blocking))
        return;
    check.warnings.push_back(
        {.rule = "MEANING_CHANGED",
         .message = is_changed ? "La adaptación parece decir otra cosa que el original. Léelos otra vez."
                               : "Puede que la adaptación diga otra cosa que el original. Léelos otra vez.",
         .items = {},
         .blocking = is_changed,
         .sentences = compared_sentences(change)});
}

std::vector<std::string> sentences_told(const VariantCheck& check)
{
    const auto told = std::ranges::find(check.warnings, "CONTRAINDICATION_LOST", &VariantWarning::rule);
    return told == check.warnings.end() ? std::vector<std::string>() : told->items;
}

}

VariantCheck check_variant(std::string_view original, std::string_view variant, std::string_view title)
{
    VariantCheck check{.warnings = compared::find_changes(original, variant, title)};
    if (const auto change = compared::likely_change(original, variant, sentences_told(check)))
        weigh(check, *change, original, variant);
    compared::show_sentences(check.warnings, original, variant);
    check.preserved = std::ranges::none_of(check.warnings, &VariantWarning::blocking);
    return check;
}

}
