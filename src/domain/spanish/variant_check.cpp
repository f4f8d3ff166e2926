#include "domain/spanish/variant_check.h"

#include "domain/spanish/rewritings/comparison.h"
#include "domain/spanish/rewritings/findings.h"
#include "domain/spanish/rewritings/judgement.h"

#include <algorithm>
#include <cmath>

namespace vellamor
{

namespace
{

// Odds from which on the user is asked, and from which on it blocks. Marked passages tell, each writer's
// judged by what the others teach.
constexpr double DOUBTFUL = -0.15;
constexpr double CHANGED = 0.45;

using Changes = std::vector<compared::LikelyChange>;

// Of a long text, one of many stretches looks changed by chance.
double odds_in(const Changes& changes, const compared::LikelyChange& change)
{
    return change.odds - std::log(static_cast<double>(changes.size()));
}

// Those of the original of which a rule's guess is worth telling. Of a short text it is all of them.
compared::Sentences doubted_sentences(const Changes& changes, const compared::Comparison& comparison)
{
    compared::Sentences doubted = comparison.turned_sentences();
    for (const compared::LikelyChange& change : changes)
        if (change.odds > DOUBTFUL || changes.size() == 1)
            std::ranges::copy(change.stretch->original, std::back_inserter(doubted));
    return doubted;
}

// What single rules can't tell is told by all the words together, and what they only suspect is left out
// where these speak against it.
void weigh(std::vector<VariantWarning>& warnings, double odds, const compared::Comparison& comparison)
{
    // Either it is there or it isn't.
    std::vector<std::string_view> facts = {"NUMBER_ADDED",   "HELP_LOST",    "CONTRAINDICATION_LOST",
                                           "LIMIT_TURNED",   "WORD_CHANGED", "DECIDER_MISSING",
                                           "TEXT_BROKEN_OFF"};
    // A text as long as the original likely tells a warning in other words.
    if (comparison.is_shortened())
        facts.emplace_back("WARNING_MISSING");
    if (!comparison.turned_sentences().empty())
        facts.insert(facts.end(), {"NEGATION_LOST", "CONTRARY_ADDED"});
    const auto is_fact = [&](const VariantWarning& warning) {
        return std::ranges::find(facts, warning.rule) != facts.end();
    };
    if (odds <= DOUBTFUL)
        std::erase_if(warnings, [&](const VariantWarning& warning) { return !is_fact(warning); });
    for (VariantWarning& warning : warnings)
        warning.blocking = warning.blocking && (odds > CHANGED || is_fact(warning));
}

// Who is told what has changed in a stretch needs no guess about it.
void add_guesses(std::vector<VariantWarning>& warnings, const Changes& changes,
                 const compared::Comparison& comparison)
{
    const auto is_told = [&](const compared::LikelyChange& change) {
        return std::ranges::any_of(warnings, [&](const VariantWarning& warning) {
            return warning.blocking &&
                   (changes.size() == 1 ||
                    std::ranges::any_of(warning.sentences, [&](const ComparedSentences& compared) {
                        return std::ranges::any_of(change.stretch->original, [&](const auto* sentence) {
                            return compared.original.find(sentence->text) != std::string::npos;
                        });
                    }));
        });
    };
    VariantWarning guess = {.rule = "MEANING_CHANGED"};
    bool is_doubtful = false;
    // Who has to read one stretch again sees the others that are doubtful too.
    if (changes.empty() || odds_in(changes, changes.front()) <= DOUBTFUL)
        return;
    for (const compared::LikelyChange& change : changes) {
        if (change.odds <= DOUBTFUL || is_told(change))
            continue;
        is_doubtful = true;
        guess.blocking = guess.blocking || odds_in(changes, change) > CHANGED;
        // What was added stands for nothing in the original.
        if (!change.original.empty())
            guess.sentences.push_back({change.original, change.variant});
    }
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

VariantCheck check_variant(std::string_view original, std::string_view variant, std::string_view title)
{
    const compared::Comparison comparison(original, variant);
    const Changes changes = compared::likely_changes(comparison, comparison.missing_contraindications());
    const compared::Sentences doubted = doubted_sentences(changes, comparison);
    VariantCheck check{.warnings =
                           compared::find_changes(comparison, title, changes.empty() ? nullptr : &doubted)};
    if (!changes.empty())
        weigh(check.warnings, odds_in(changes, changes.front()), comparison);
    compared::show_sentences(check.warnings, comparison);
    add_guesses(check.warnings, changes, comparison);
    drop_repeated_doubt(check.warnings);
    check.preserved = std::ranges::none_of(check.warnings, &VariantWarning::blocking);
    return check;
}

}
