#include "domain/spanish/variant_check.h"

#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/rewritings/comparison.h"
#include "domain/spanish/rewritings/findings.h"
#include "domain/spanish/rewritings/judgement.h"
#include "domain/spanish/rewritings/references.h"
#include "domain/spanish/rewritings/turned_twins.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace vellamor
{

namespace
{

using compared::DOUBTFUL;

// Odds from which on it blocks. Marked passages tell this too.
constexpr double CHANGED = 1.1;

using Changes = std::vector<compared::LikelyChange>;

bool tells_of(const VariantWarning& warning, const compared::Sentence& sentence)
{
    return std::ranges::any_of(warning.sentences, [&](const ComparedSentences& compared) {
        return compared.original.find(sentence.text) != std::string::npos;
    });
}

bool tells_of(const VariantWarning& warning, const compared::LikelyChange& change)
{
    return std::ranges::any_of(change.stretch->original,
                               [&](const auto* sentence) { return tells_of(warning, *sentence); });
}

// Where much was reworded, one of many stretches looks changed by chance. Who is only asked about it doesn't
// mind.
double needed_to_block(const Changes& changes)
{
    const auto unchanged = std::ranges::count(changes, compared::UNCHANGED, &compared::LikelyChange::odds);
    return CHANGED + std::log(std::max<double>(1, std::ssize(changes) - unchanged));
}

// Those of the original of which a rule's guess is worth telling. Of a short text it is all of them.
compared::Sentences doubted_sentences(const Changes& changes)
{
    compared::Sentences doubted;
    for (const compared::LikelyChange& change : changes)
        if (change.doubt > DOUBTFUL || changes.size() == 1)
            std::ranges::copy(change.stretch->original, std::back_inserter(doubted));
    return doubted;
}

// Either it is there or it isn't.
bool is_fact(const VariantWarning& warning, const compared::Comparison& comparison)
{
    constexpr std::string_view FACTS[] = {"NUMBER_ADDED",    "HELP_LOST",    "CONTRAINDICATION_LOST",
                                          "LIMIT_TURNED",    "WORD_CHANGED", "DECIDER_MISSING",
                                          "TEXT_BROKEN_OFF", "WORD_TURNED"};
    // A text as long as the original likely tells a warning in other words.
    return std::ranges::find(FACTS, warning.rule) != std::end(FACTS) ||
           (warning.rule == "WARNING_MISSING" && comparison.is_shortened());
}

// What single rules can't tell is told by all the words around it together, and what they only suspect is
// left out where these speak against it.
void weigh(std::vector<VariantWarning>& warnings, const Changes& changes,
           const compared::Comparison& comparison)
{
    const double needed = needed_to_block(changes);
    std::erase_if(warnings, [&](VariantWarning& warning) {
        if (is_fact(warning, comparison))
            return false;
        double odds = compared::UNCHANGED;
        double doubt = compared::UNCHANGED;
        for (const compared::LikelyChange& change : changes)
            if (warning.sentences.empty() || changes.size() == 1 || tells_of(warning, change)) {
                odds = std::max(odds, change.odds);
                doubt = std::max(doubt, change.doubt);
            }
        warning.blocking = warning.blocking && odds > needed;
        return doubt <= DOUBTFUL;
    });
}

// What only has another order is neither lost nor turned.
void drop_what_is_said(std::vector<VariantWarning>& warnings, const compared::Comparison& comparison)
{
    const auto find = [](const compared::Text& text, const std::string& sentence) {
        return std::ranges::find(text, sentence, &compared::Sentence::text);
    };
    std::erase_if(warnings, [&](const VariantWarning& warning) {
        return (warning.rule == "NEGATION_LOST" || warning.rule == "CONTRARY_ADDED") &&
               std::ranges::all_of(warning.sentences, [&](const ComparedSentences& compared) {
                   const auto original = find(comparison.original.sentences, compared.original);
                   const auto variant = find(comparison.variant.sentences, compared.variant);
                   return original != comparison.original.sentences.end() &&
                          variant != comparison.variant.sentences.end() &&
                          compared::say_the_same(*original, *variant);
               });
    });
}

// What no rule has found in a sentence that is the same but for a word.
void add_turned_twins(std::vector<VariantWarning>& warnings, const compared::Comparison& comparison)
{
    VariantWarning turned = {
        .rule = "WORD_TURNED",
        .message = "Una frase es la misma salvo en una palabra, y con ella dice otra cosa que el original.",
        .blocking = true};
    for (const auto& [words, original, variant] :
         compared::turned_twins(comparison.original.sentences, comparison.variant.sentences))
        if (std::ranges::none_of(warnings, [&](const VariantWarning& warning) {
                return warning.blocking && tells_of(warning, *original);
            })) {
            turned.items.push_back(words);
            turned.sentences.push_back({original->text, variant->text});
        }
    if (turned.items.empty())
        return;
    // Who is told surely needs no doubt about the same sentences.
    std::erase_if(warnings, [&](const VariantWarning& warning) {
        return !warning.blocking && !warning.sentences.empty() &&
               std::ranges::all_of(warning.sentences, [&](const ComparedSentences& compared) {
                   return std::ranges::find(turned.sentences, compared) != turned.sentences.end();
               });
    });
    warnings.push_back(std::move(turned));
}

// Who is told what has changed in a stretch needs no guess about it.
void add_guesses(std::vector<VariantWarning>& warnings, const Changes& changes,
                 const compared::Comparison& comparison)
{
    const auto is_told = [&](const compared::LikelyChange& change) {
        return std::ranges::any_of(warnings, [&](const VariantWarning& warning) {
            return warning.blocking && (changes.size() == 1 || tells_of(warning, change));
        });
    };
    // Nobody reads half of a long text again: of it, the sentences are shown that look most changed, and then
    // what a rule suspects.
    constexpr std::size_t MOST = 5;
    constexpr double LIKELY = -0.5;
    VariantWarning guess = {.rule = "MEANING_CHANGED"};
    bool is_doubtful = false;
    const double needed = needed_to_block(changes);
    std::vector<std::pair<double, ComparedSentences>> likeliest;
    for (const compared::LikelyChange& change : changes) {
        if ((changes.size() == 1 ? change.doubt <= DOUBTFUL : change.sentence <= LIKELY) || is_told(change))
            continue;
        is_doubtful = true;
        guess.blocking = guess.blocking || change.odds > needed;
        // What was added stands for nothing in the original.
        if (!change.original.empty())
            likeliest.emplace_back(change.sentence, ComparedSentences{change.original, change.variant});
    }
    // Who reads a long text again is told once where.
    if (changes.size() > 1)
        std::erase_if(warnings, [&](const VariantWarning& warning) {
            if (warning.blocking || is_fact(warning, comparison))
                return false;
            is_doubtful = true;
            for (const ComparedSentences& sentences : warning.sentences)
                likeliest.emplace_back(compared::UNCHANGED, sentences);
            return true;
        });
    std::ranges::stable_sort(likeliest, std::greater(), &std::pair<double, ComparedSentences>::first);
    for (const auto& [odds, sentences] : likeliest | std::views::take(MOST))
        guess.sentences.push_back(sentences);
    if (!is_doubtful)
        return;
    guess.message = guess.blocking
                        ? "La adaptación parece decir otra cosa que el original. Léelos otra vez."
                        : "Puede que la adaptación diga otra cosa que el original. Léelos otra vez.";
    std::vector<VariantWarning> shown = {std::move(guess)};
    compared::show_sentences(shown, comparison);
    warnings.push_back(std::move(shown.front()));
}

// Who reads two sentences again for a reason needs no doubt about the same ones.
void drop_repeated_doubt(std::vector<VariantWarning>& warnings)
{
    const auto doubt = std::ranges::find(warnings, "MEANING_CHANGED", &VariantWarning::rule);
    if (doubt == warnings.end() || doubt->blocking)
        return;
    const bool is_repeated = std::ranges::all_of(doubt->sentences, [&](const ComparedSentences& compared) {
        return std::ranges::any_of(warnings, [&](const VariantWarning& warning) {
            return &warning != &*doubt &&
                   std::ranges::find(warning.sentences, compared) != warning.sentences.end();
        });
    });
    if (is_repeated && warnings.size() > 1)
        warnings.erase(doubt);
}

}

std::vector<std::string> told_only_by_title(std::string_view title, std::string_view text)
{
    std::vector<std::string> told = unsupported_figures(title, text);
    const compared::Comparison comparison(text, title);
    for (VariantWarning& warning : compared::find_changes(comparison))
        if (warning.rule == "DRUG_ADDED" || warning.rule == "ABSOLUTE_ADDED")
            std::ranges::move(warning.items, std::back_inserter(told));
    return told;
}

VariantCheck check_variant(std::string_view original, std::string_view variant, std::string_view title)
{
    const compared::Comparison comparison(original, variant);
    const Changes changes = compared::likely_changes(comparison, comparison.missing_contraindications());
    const compared::Sentences doubted = doubted_sentences(changes);
    VariantCheck check{.warnings =
                           compared::find_changes(comparison, title, changes.empty() ? nullptr : &doubted)};
    compared::show_sentences(check.warnings, comparison);
    drop_what_is_said(check.warnings, comparison);
    if (!changes.empty())
        weigh(check.warnings, changes, comparison);
    add_turned_twins(check.warnings, comparison);
    add_guesses(check.warnings, changes, comparison);
    drop_repeated_doubt(check.warnings);
    if (auto references = compared::new_references(original, variant); !references.empty())
        check.warnings.push_back(
            {.rule = "REFERENCE_ADDED",
             .message =
                 "La adaptación se apoya en una referencia que no está en el original. Una adaptación no "
                 "puede introducir fuentes nuevas.",
             .items = std::move(references),
             .blocking = true});
    check.preserved = std::ranges::none_of(check.warnings, &VariantWarning::blocking);
    return check;
}

}
