#include "domain/variant_check.h"

#include "core/text.h"
#include "domain/rewritings/comparison.h"
#include "domain/rewritings/findings.h"
#include "domain/rewritings/judgement.h"

#include <algorithm>

namespace vellamor
{

namespace
{

using Items = std::vector<std::string>;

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
void weigh(VariantCheck& check, const compared::LikelyChange& change, const compared::Comparison& comparison)
{
    constexpr double DOUBTFUL = -0.15;
    constexpr double CHANGED = 0.5;
    // Either it is there or it isn't.
    std::vector<std::string_view> facts = {"NUMBER_ADDED", "HELP_LOST", "CONTRAINDICATION_LOST",
                                           "DECIDER_MISSING", "TEXT_BROKEN_OFF"};
    // A text as long as the original likely tells a warning in other words.
    if (comparison.is_shortened())
        facts.emplace_back("WARNING_MISSING");
    if (comparison.has_turned_sentence())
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
    const compared::Comparison comparison(original, variant);
    VariantCheck check{.warnings = compared::find_changes(comparison, title)};
    if (const auto change = compared::likely_change(comparison, sentences_told(check)))
        weigh(check, *change, comparison);
    compared::show_sentences(check.warnings, comparison);
    check.preserved = std::ranges::none_of(check.warnings, &VariantWarning::blocking);
    return check;
}

}
