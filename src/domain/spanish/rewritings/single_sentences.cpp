/*
 * Judges a single sentence of a rewriting by the clues that set it apart from the sentences it may
 * come from. KnownSentences first gathers the stems, denied stems, word pairs and ideas of these.
 * Its for_each_clue then compares a told sentence with all of that together, and after that with
 * the one known sentence most like it. Learning and judging both go through for_each_clue, so a
 * clue added or renamed there needs the weights to be learned again.
 */
#include "domain/spanish/rewritings/single_sentences.h"

#include "core/word_lists.h"
#include "domain/spanish/rewritings/ideas.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::compared
{

std::span<const WordListFile> word_list_files();

namespace
{

using learning::Clue;
using learning::ClueWord;

// Compared with the size of a word in bytes. A changed denial needs a longer word than this, a
// lost word may be just as long.
constexpr std::size_t SMALL_WORD = 3;

std::string stem_of(const std::string& word)
{
    // The first five bytes bring many forms of a word together: "recomendar" and "recomienda" both
    // give "recom". Shorter words stay whole.
    constexpr std::size_t LENGTH = 5;
    return word.substr(0, LENGTH);
}

std::string row_of(const Sentence& sentence, std::size_t at)
{
    // Needs a position of at least 1, since the word before it is read too.
    return fmt::format("{}_{}", sentence.words[at - 1], sentence.words[at]);
}

// With what kind of thing each is, and whether it is denied.
std::set<std::pair<std::string, std::string>> named_in(const Sentence& sentence)
{
    std::set<std::pair<std::string, std::string>> named;
    for (const NamedIdea& one : ideas_in({&sentence, 1}))
        named.emplace(one.idea->kind, fmt::format("{}{}", one.is_denied ? "no_" : "", one.idea->name));
    return named;
}

}

KnownSentences::KnownSentences(Sentences known) : sentences(std::move(known))
{
    // Goes through the member, as the parameter has been moved from. The pointers are kept, so the
    // text they point into has to outlive this object.
    for (const Sentence* sentence : sentences) {
        for (std::size_t at = 0; at < sentence->words.size(); ++at) {
            stems.insert(stem_of(sentence->words[at]));
            // One denial is enough: a stem stays in this set even if another sentence says it
            // without denying it.
            if (sentence->denied[at])
                denied.insert(stem_of(sentence->words[at]));
            if (at > 0)
                rows.insert(row_of(*sentence, at));
        }
        for (const auto& [kind, idea] : named_in(*sentence))
            ideas.insert(idea);
    }
}

void KnownSentences::for_each_clue(const Sentence& told, const TakeShare& take) const
{
    constexpr float MANY = 10;
    std::set<std::string> taken;
    const auto take_once = [&](const Clue& clue) {
        // However often a word comes up, its clue is handed on once per sentence, with a share of
        // 1.
        if (taken.insert(fmt::format("{} {} {}", clue.kind.name, clue.first.text, clue.second.text)).second)
            take(clue, 1);
    };
    // Each sentence has this one, so its weight is added to the odds of all alike.
    take_once({"any", {}, {}});
    float news = 0;
    std::set<std::string> own;
    for (std::size_t at = 0; at < told.words.size(); ++at) {
        const std::string& word = told.words[at];
        const std::string stem = stem_of(word);
        own.insert(stem);
        if (!stems.contains(stem)) {
            // A new stop word is still a clue by itself, but doesn't add to the amount of news.
            news += !spoken::is_stop_word(word);
            take_once({"new", word, {}});
            take_once({"new_stem", stem, {}});
        } else if (word.size() > SMALL_WORD && !spoken::is_stop_word(word) &&
                   denied.contains(stem) != told.denied[at]) {
            // Taken twice, without the stem and with it, so a turned denial still counts where its
            // stem has no weight. If the original denies "recom" and the sentence doesn't, the
            // clues are "said" and "said" with "recom".
            take_once({told.denied[at] ? learning::ClueKind("denied") : learning::ClueKind("said"), {}, {}});
            take_once(
                {told.denied[at] ? learning::ClueKind("denied") : learning::ClueKind("said"), stem, {}});
        }
        if (at > 0 && !rows.contains(row_of(told, at)))
            take_once({"row", told.words[at - 1], word});
    }
    // A measure and not a yes or no, so it goes past take_once: three new words give 0.3, twelve
    // give 1.2.
    take({"many_new", {}, {}}, news / MANY);
    take({"length", {}, {}}, static_cast<float>(told.words.size()) / MANY / 2);
    if (told.asks)
        take_once({"asks", {}, {}});
    if (told.denies)
        take_once({"denies", {}, {}});
    const auto named = named_in(told);
    for (const auto& [kind, idea] : named)
        if (!ideas.contains(idea))
            take_once({"idea", idea, {}});
    const Sentence* same = most_like(told, sentences);
    // All that follows compares with that one sentence, so without it there is nothing more to
    // tell.
    if (!same)
        return take_once({"alone", {}, {}});
    float lost = 0;
    for (const std::string& word : same->words)
        if (const std::string stem = stem_of(word); word.size() >= SMALL_WORD && !own.contains(stem)) {
            take_once({{"lost", 0.5f}, stem, {}});
            ++lost;
        }
    take({"many_lost", {}, {}}, lost / MANY);
    if (same->denies != told.denies)
        take_once({"turns", std::string(told.denies ? "denied" : "said"), {}});
    // Only the loss of a limit or a doubt is a clue, not one that was added.
    if (same->is_limited && !told.is_limited)
        take_once({"limit_lost", {}, {}});
    if (same->is_unsure && !told.is_unsure)
        take_once({"doubt_lost", {}, {}});
    // "Evita" that became "puedes".
    for (const auto& [kind, before] : named_in(*same)) {
        if (!named.contains({kind, before}))
            take_once({"idea_lost", before, {}});
        for (const auto& [other, now] : named)
            if (kind == other && before != now)
                take_once({"idea_for", before, now});
    }
}

double KnownSentences::odds_of_change(const Sentence& told) const
{
    // Read on the first call and kept from then on. The 's' below has to be the one under which
    // lesson_of_sentences files its examples.
    static const learning::Weights weights(learned_sentences());
    double odds = 0;
    for_each_clue(told, [&](const Clue& clue, float share) { odds += share * weights('s', clue); });
    return odds;
}

learning::Lesson lesson_of_sentences(const std::vector<MarkedRewriting>& rewritings)
{
    learning::Lesson lesson({.least = 0.02f, .fewest = 2});
    for (const MarkedRewriting& rewriting : rewritings) {
        const Text original = read(rewriting.original);
        const Text variant = read(rewriting.variant);
        // What a false one shares with a faithful one isn't what is false.
        std::set<std::string> faithful;
        if (rewriting.is_changed)
            for (const MarkedRewriting& other : rewritings)
                if (!other.is_changed && other.original == rewriting.original)
                    for (const Sentence& sentence : read(other.variant))
                        faithful.insert(sentence.text);
        // Holds pointers into original, which therefore has to be a variable that lives as long as
        // this.
        const KnownSentences known(all_of(original));
        bool is_first = true;
        for (const Sentence& sentence : variant) {
            if (faithful.contains(sentence.text))
                continue;
            // A faithful passage vouches for each of its sentences, so each is an example. Of a
            // changed one it isn't known which sentence is false, so those that remain are parts
            // of one example. Skipped sentences leave is_first as it is, so the first that remains
            // begins the example.
            if (is_first || !rewriting.is_changed)
                lesson.begin_example('s', rewriting.is_changed);
            else
                lesson.begin_part();
            is_first = false;
            known.for_each_clue(sentence, [&](const Clue& clue, float share) { lesson.add(clue, share); });
        }
    }
    return lesson;
}

std::string_view learned_sentences()
{
    return find_word_list(word_list_files(), "sentences");
}

}
