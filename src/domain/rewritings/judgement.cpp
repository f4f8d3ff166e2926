#include "domain/rewritings/judgement.h"

#include "core/files.h"
#include "core/text.h"
#include "core/word_lists.h"
#include "domain/claims/phrases.h"
#include "domain/figures/amounts.h"
#include "domain/rewritings/changed_figures.h"
#include "domain/rewritings/compared_text.h"
#include "domain/rewritings/findings.h"
#include "domain/rewritings/ideas.h"
#include "domain/rewritings/stretches.h"
#include "domain/spoken/phrases.h"
#include "domain/spoken/spoken_text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <set>

namespace vellamor::compared
{

std::span<const WordListFile> word_list_files();

namespace
{

using learning::Clue;
using learning::ClueKind;
using learning::ClueWord;
using Words = std::vector<std::string>;
using TakeClue = std::function<void(const Clue&)>;

constexpr std::size_t SMALL_WORD = 3;

std::string beginning_of(const std::string& word)
{
    constexpr std::size_t LENGTH = 5;
    return word.substr(0, LENGTH);
}

// A passage as a list of words, and what these have in common with those of the other one.
struct Passage {
    explicit Passage(const ReadText& read) : sentences(read.sentences), amounts(read.amounts)
    {
        const std::string folded = claims::lower_without_marks(read.text);
        for (const std::string_view word : text::words(folded)) {
            words.emplace_back(word);
            beginnings.insert(beginning_of(words.back()));
        }
    }

    // Each once.
    std::set<std::string> words_missing_in(const Passage& other) const
    {
        std::set<std::string> missing;
        for (const std::string& word : words)
            if (!other.beginnings.contains(beginning_of(word)))
                missing.insert(word);
        return missing;
    }

    const Text& sentences;
    const std::vector<Amount>& amounts;
    Words words;
    std::set<std::string> beginnings;
};

ClueWord at_most(std::ptrdiff_t count, std::ptrdiff_t most)
{
    return std::to_string(std::min(count, most));
}

void take_words(const Passage& original, const Passage& variant, const TakeClue& take)
{
    const auto lost = original.words_missing_in(variant);
    const auto added = variant.words_missing_in(original);
    for (const std::string& word : lost)
        take({"lost", word, {}});
    for (const std::string& word : added)
        take({"new", word, {}});
    std::ptrdiff_t opposites = 0;
    for (const std::string& word : lost)
        for (const std::string& other : added)
            if (spoken::are_opposites(word, other)) {
                ++opposites;
                take({"opposite", word, other});
            }
    take({"opposites", at_most(opposites, 2), {}});

    // Of two words, and of three of which the first two are taken as one.
    const auto rows_of = [](const Words& words, std::size_t length) {
        std::set<std::pair<std::string, std::string>> rows;
        for (std::size_t at = length - 1; at < words.size(); ++at)
            rows.emplace(length == 2 ? words[at - 1] : words[at - 2] + '_' + words[at - 1], words[at]);
        return rows;
    };
    const auto before = rows_of(original.words, 2);
    const auto now = rows_of(variant.words, 2);
    for (const auto& pair : before)
        if (!now.contains(pair))
            take({"lost_pair", pair.first, pair.second});
    for (const auto& pair : now)
        if (!before.contains(pair))
            take({"new_pair", pair.first, pair.second});
    const auto known = rows_of(original.words, 3);
    for (const auto& row : rows_of(variant.words, 3))
        if (!known.contains(row))
            take({"new_row", row.first, row.second});

    constexpr std::string_view TURNING[] = {"no",      "sin",   "ni",    "nunca",  "solo",    "antes",
                                            "despues", "mas",   "menos", "si",     "siempre", "puedes",
                                            "nada",    "hasta", "desde", "aunque", "salvo"};
    for (const std::string_view word : TURNING) {
        const auto more = std::ranges::count(variant.words, word) - std::ranges::count(original.words, word);
        take({"turning", std::string(word), std::to_string(std::clamp<std::ptrdiff_t>(more, -1, 1))});
    }
}

void take_figures(const Passage& original, const Passage& variant, const TakeClue& take)
{
    const ChangedFigures figures = compare_figures(original.amounts, variant.amounts);
    take({"changed_figures", at_most(std::ssize(figures.changed), 2), {}});
    take({"new_figures", at_most(std::ssize(figures.added), 2), {}});
    take({"missing_figures", at_most(std::ssize(figures.missing), 2), {}});
}

// How many terms the one denies that the other says in a sentence without any denial.
std::ptrdiff_t count_turned(const Text& denying, const Text& affirming)
{
    std::ptrdiff_t turned = 0;
    for (const Sentence& sentence : denying)
        for (const Term& term : sentence.terms)
            if (term.is_denied)
                for (const Sentence& other : affirming)
                    if (!other.denies)
                        turned += std::ranges::count_if(other.terms, [&](const Term& said) {
                            return !said.is_denied && are_related(term.word, said.word);
                        });
    return turned;
}

// The beginnings of the words right behind a "no", which a rewriting in other sentences keeps behind one.
std::set<std::string> denied_in(const Passage& passage)
{
    constexpr std::string_view DENYING[] = {"no", "sin", "ni", "nada", "nunca", "fuera", "cero"};
    constexpr int NEAR = 4;
    std::set<std::string> denied;
    int left = 0;
    for (const std::string& word : passage.words)
        if (spoken::is_one_of(word, DENYING))
            left = NEAR;
        else if (left > 0 && left-- && word.size() > SMALL_WORD)
            denied.insert(beginning_of(word));
    return denied;
}

void take_turned_words(const Passage& original, const Passage& variant, const TakeClue& take)
{
    const auto before = denied_in(original);
    const auto now = denied_in(variant);
    std::ptrdiff_t turned = 0;
    std::ptrdiff_t kept = 0;
    for (const std::string& word : original.beginnings)
        if (variant.beginnings.contains(word)) {
            const bool was_denied = before.contains(word);
            if (was_denied != now.contains(word)) {
                ++turned;
                take({{"turned", 0.5f}, word, std::string(was_denied ? "was" : "is")});
            } else if (was_denied) {
                ++kept;
            }
        }
    take({"turned_words", at_most(turned, 4), {}});
    take({"still_denied", at_most(kept, 3), {}});
}

void take_denials(const Passage& original, const Passage& variant, const TakeClue& take)
{
    take_turned_words(original, variant, take);
    take({"no_longer_denied", at_most(count_turned(original.sentences, variant.sentences), 3), {}});
    take({"newly_denied", at_most(count_turned(variant.sentences, original.sentences), 3), {}});
    const auto more = std::ranges::count_if(variant.sentences, &Sentence::denies) -
                      std::ranges::count_if(original.sentences, &Sentence::denies);
    take({"denials", std::to_string(std::clamp<std::ptrdiff_t>(more, -2, 2)), {}});
}

// Where each of the longer words is first said, by its beginning.
std::map<std::string, std::size_t> first_places(const Passage& passage)
{
    std::map<std::string, std::size_t> places;
    for (std::size_t at = 0; at < passage.words.size(); ++at)
        if (passage.words[at].size() > SMALL_WORD)
            places.emplace(beginning_of(passage.words[at]), at);
    return places;
}

// How many pairs of the words that both have changed places, from 0 to 5.
std::string swapped_pairs(const Passage& original, const Passage& variant)
{
    // Of a long text, some tell enough.
    constexpr std::size_t MOST = 200;
    const auto now = first_places(variant);
    std::vector<std::pair<std::size_t, std::size_t>> shared;
    for (const auto& [word, place] : first_places(original))
        if (const auto same = now.find(word); same != now.end() && shared.size() < MOST)
            shared.emplace_back(place, same->second);
    std::ranges::sort(shared);
    std::ptrdiff_t pairs = 0;
    std::ptrdiff_t swapped = 0;
    for (auto first = shared.begin(); first != shared.end(); ++first)
        for (auto second = first + 1; second != shared.end(); ++second) {
            ++pairs;
            swapped += first->second > second->second;
        }
    return pairs == 0 ? "" : std::to_string(swapped * 5 / pairs);
}

struct Ideas {
    explicit Ideas(std::string_view text) : named(ideas_in(text))
    {
        for (const NamedIdea& one : named) {
            names.insert(one.idea->name);
            kinds[one.idea->kind].insert(one.idea->name);
            denials.emplace(one.idea->name, one.is_denied);
        }
    }

    // Of those that stand near each other.
    std::set<std::pair<std::string, std::string>> pairs() const
    {
        constexpr std::size_t NEXT = 4;
        constexpr std::size_t NEAR = 6;
        std::set<std::pair<std::string, std::string>> found;
        for (std::size_t at = 0; at < named.size(); ++at)
            for (std::size_t next = at + 1; next < std::min(at + 1 + NEXT, named.size()); ++next)
                if (named[next].place - named[at].place < NEAR && named[next].idea != named[at].idea)
                    found.emplace(named[at].idea->name, named[next].idea->name);
        return found;
    }

    std::vector<NamedIdea> named;
    std::set<std::string> names;
    std::map<std::string, std::set<std::string>> kinds;
    std::set<std::pair<std::string, bool>> denials;
};

bool has_others(const std::set<std::string>& names, const std::set<std::string>& known)
{
    return std::ranges::any_of(names, [&](const std::string& name) { return !known.contains(name); });
}

void take_ideas(const Ideas& original, const Ideas& variant, const TakeClue& take)
{
    for (const std::string& name : original.names)
        if (!variant.names.contains(name))
            take({"idea_lost", name, {}});
    for (const std::string& name : variant.names)
        if (!original.names.contains(name))
            take({"idea_new", name, {}});
    for (const auto& [kind, names] : original.kinds)
        if (const auto now = variant.kinds.find(kind);
            now != variant.kinds.end() && has_others(names, now->second) && has_others(now->second, names))
            take({"kind_changed", kind, {}});
    const auto known = original.pairs();
    for (const auto& pair : variant.pairs())
        if (!known.contains(pair))
            take({{"ideas_joined", 0.5f}, pair.first, pair.second});
    std::ptrdiff_t turned = 0;
    for (const auto& [name, was_denied] : original.denials)
        if (variant.names.contains(name) && !variant.denials.contains({name, was_denied})) {
            ++turned;
            take({{"idea_turned", 0.5f}, name, std::string(was_denied ? "was" : "is")});
        }
    take({"ideas_turned", at_most(turned, 6), {}});
    for (const auto& [name, is_denied] : variant.denials)
        if (!original.names.contains(name))
            take({{"idea_told", 0.5f}, name, std::string(is_denied ? "denied" : "said")});
}

// That without which the rest looks most faithful.
LikelyChange most_changed(const Stretch& stretch, const std::vector<std::string>& told)
{
    const auto without = [](Sentences sentences, const Sentence* gone) {
        std::erase(sentences, gone);
        return joined(sentences);
    };
    LikelyChange change;
    double least = std::numeric_limits<double>::max();
    for (const Sentence* sentence : stretch.original) {
        const Sentence* same = most_like(*sentence, stretch.variant);
        if ((same && same->text == sentence->text) || std::ranges::find(told, sentence->text) != told.end())
            continue;
        const double left =
            odds_of_change(without(stretch.original, sentence), without(stretch.variant, same));
        if (left < least) {
            least = left;
            change.original = sentence->text;
            change.variant = same ? same->text : "";
        }
    }
    return change;
}

learning::Weights& weights()
{
    static learning::Weights weights(learned_clues());
    return weights;
}

}

void for_each_clue(std::string_view original, std::string_view variant, const TakeClue& take)
{
    const Comparison comparison(original, variant);
    const Passage before(comparison.original);
    const Passage now(comparison.variant);
    take({"any", {}, {}});
    take_words(before, now, take);
    take_figures(before, now, take);
    take_denials(before, now, take);
    // Whoever swaps two things says something else with the same words.
    take({"swapped_pairs", swapped_pairs(before, now), {}});
    take_ideas(Ideas(original), Ideas(variant), take);
    for (const VariantWarning& found : find_changes(comparison))
        take({"rule", found.rule, {}});
}

double odds_of_change(std::string_view original, std::string_view variant)
{
    double odds = 0;
    for_each_clue(original, variant, [&](const Clue& clue) { odds += weights()('r', clue); });
    return odds;
}

std::optional<LikelyChange> likely_change(const Comparison& comparison, const std::vector<std::string>& told)
{
    std::optional<LikelyChange> likeliest;
    // Nothing was learned from single sentences.
    if (comparison.original.sentences.size() < 2)
        return likeliest;
    const auto stretches = divide(comparison.original.sentences, comparison.variant.sentences);
    for (const Stretch& stretch : stretches) {
        // Of a long text, one of many passages looks changed by chance.
        const double odds = odds_of_change(joined(stretch.original), joined(stretch.variant)) -
                            std::log(static_cast<double>(stretches.size()));
        if (!likeliest || odds > likeliest->odds) {
            likeliest = most_changed(stretch, told);
            likeliest->odds = odds;
        }
    }
    return likeliest;
}

std::vector<MarkedRewriting> read_marked_rewritings(const std::filesystem::path& path)
{
    std::vector<MarkedRewriting> rewritings;
    const std::string file = read_file(path);
    std::string_view original;
    std::size_t passage = 0;
    for (const std::string_view line : text::split(text::trim(file), '\n'))
        if (line.starts_with("= ") || line.starts_with("! ")) {
            rewritings.push_back(
                {std::string(original), std::string(line.substr(2)), line.front() == '!', passage});
        } else {
            original = line;
            ++passage;
        }
    return rewritings;
}

learning::Lesson lesson_of(const std::vector<MarkedRewriting>& rewritings)
{
    // Measured by cross-validation.
    learning::Lesson lesson({.least = 0.05f,
                             .rounds = 7,
                             .step = 0.1f,
                             .shrink = 0.005f,
                             .hidden_of_ten = 2,
                             .takes_rare = true});
    const auto add = [&](std::string_view original, std::string_view variant, bool is_changed) {
        lesson.begin_example('r', is_changed);
        for_each_clue(original, variant, [&](const Clue& clue) { lesson.add(clue); });
    };
    constexpr std::size_t UNTOUCHED = 10;
    std::size_t passage = 0;
    for (const MarkedRewriting& rewriting : rewritings) {
        // What nobody touched is faithful. Told too often, it would make every new word suspicious.
        if (std::exchange(passage, rewriting.passage) != rewriting.passage &&
            rewriting.passage % UNTOUCHED == 0)
            add(rewriting.original, rewriting.original, false);
        add(rewriting.original, rewriting.variant, rewriting.is_changed);
    }
    return lesson;
}

std::string_view learned_clues()
{
    return find_word_list(word_list_files(), "clues");
}

void replace_clues(std::string_view lines)
{
    weights() = learning::Weights(lines);
}

}
