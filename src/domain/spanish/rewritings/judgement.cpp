/*
 * Judges by learned weights whether a variant of a text says something else than its original.
 * Both are read into passages, whose differences in words, marks, figures, denials and ideas are
 * handed out as clues, beside the rules that found something. Learning from marked rewritings and
 * judging take their clues from the same function, so that the weights fit what is asked of them.
 * Changes are judged stretch by stretch and then sentence by sentence within each, and come out
 * sorted by doubt. All judging shares one set of weights, which can be replaced.
 */
#include "domain/spanish/rewritings/judgement.h"

#include "core/files.h"
#include "core/text.h"
#include "core/word_lists.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/rewritings/changed_figures.h"
#include "domain/spanish/rewritings/compared_text.h"
#include "domain/spanish/rewritings/findings.h"
#include "domain/spanish/rewritings/ideas.h"
#include "domain/spanish/rewritings/single_sentences.h"
#include "domain/spanish/rewritings/stretches.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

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

using learning::at_most;
using learning::Clue;
using learning::ClueKind;
using learning::ClueWord;
using Words = std::vector<std::string>;

// Lets a clue be given without a share, which then is 1. It holds only a reference to the taker,
// so it mustn't outlive it.
struct TakeClue {
    void operator()(const Clue& clue, double share = 1) const { take(clue, static_cast<float>(share)); }

    const TakeShare& take;
};

constexpr std::size_t SMALL_WORD = 3;

// Words count as the same if their first five bytes agree, which bridges many endings: "pastilla"
// and "pastillas" both give "pasti". Shorter words must agree as a whole, so "toma" and "tomar"
// differ.
std::string beginning_of(const std::string& word)
{
    constexpr std::size_t LENGTH = 5;
    return word.substr(0, LENGTH);
}

// A passage as a list of words, and what these have in common with those of the other one.
struct Passage {
    // Text, sentences and amounts are only referred to, so what was read must outlive the passage.
    // The words of all sentences are put in one row, without a break between sentences.
    explicit Passage(const ReadText& read) : text(read.text), sentences(read.sentences), amounts(read.amounts)
    {
        for (const Sentence& sentence : sentences)
            for (std::size_t at = 0; at < sentence.words.size(); ++at) {
                words.push_back(sentence.words[at]);
                beginnings.insert(beginning_of(words.back()));
                // Words of up to three bytes are never noted as denied, so take_denials can't
                // count them as turned.
                if (sentence.denied[at] && words.back().size() > SMALL_WORD)
                    denied.insert(beginning_of(words.back()));
            }
    }

    bool has(const std::string& word) const { return beginnings.contains(beginning_of(word)); }

    // Each once.
    std::set<std::string> words_missing_in(const Passage& other) const
    {
        // Compared by beginnings but gathered as whole words: if the other passage has neither,
        // "pastilla" and "pastillas" are two entries.
        std::set<std::string> missing;
        for (const std::string& word : words)
            if (!other.has(word))
                missing.insert(word);
        return missing;
    }

    std::string_view text;
    const Text& sentences;
    const std::vector<Amount>& amounts;
    Words words;
    std::set<std::string> beginnings;
    std::set<std::string> denied;
};

void take_words(const Passage& original, const Passage& variant, const TakeClue& take)
{
    for (const std::string& word : original.words_missing_in(variant))
        take({"lost", word, {}});
    for (const std::string& word : variant.words_missing_in(original))
        take({"new", word, {}});
    // Of two words, and of three of which the first two are taken as one.
    const auto rows_of = [](const Words& words, std::size_t length) {
        // Starting at length - 1 keeps the indices from falling below zero and gives no rows for a
        // passage that is too short. With length 3, "no tome leche" gives the one row "no_tome",
        // "leche".
        std::set<std::pair<std::string, std::string>> rows;
        for (std::size_t at = length - 1; at < words.size(); ++at)
            rows.emplace(length == 2 ? words[at - 1] : words[at - 2] + '_' + words[at - 1], words[at]);
        return rows;
    };
    // Rows are compared by whole words, not by beginnings, so another ending makes a new row. Rows
    // that the variant lost give no clue.
    for (const std::size_t length : {2, 3}) {
        const auto known = rows_of(original.words, length);
        for (const auto& row : rows_of(variant.words, length))
            if (!known.contains(row))
                take({"new_row", row.first, row.second});
    }
}

// "Duele, para" has "duele ," and ", para".
std::set<std::pair<std::string, std::string>> words_beside_marks(std::string_view text)
{
    constexpr std::string_view MARKS = ".,;:?!";
    const std::string folded = claims::lower_without_marks(text);
    std::set<std::pair<std::string, std::string>> pairs;
    // Stands for the start of the text and counts as a mark, so that the first word is always
    // paired: "Duele, para" begins with "^ duele".
    std::string last = "^";
    bool is_mark = true;
    const auto add = [&](std::string next, bool is_next_mark) {
        // Two words without a mark between them are left out here, as take_words already looks at
        // such rows.
        if (is_mark || is_next_mark)
            pairs.emplace(last, next);
        last = std::move(next);
        is_mark = is_next_mark;
    };
    // How far the folded text has been read. Marks are looked for only between words, from here to
    // the start of the next one.
    std::size_t end = 0;
    const auto add_marks = [&](std::size_t until) {
        for (; end < until; ++end)
            if (MARKS.find(folded[end]) != MARKS.npos)
                add(std::string(1, folded[end]), true);
    };
    for (const std::string_view word : text::words(folded)) {
        // The difference of pointers is a position only because the words are views into the
        // folded text, which therefore has to stay unchanged during the loop.
        add_marks(static_cast<std::size_t>(word.data() - folded.data()));
        add(std::string(word), false);
        end += word.size();
    }
    // Marks behind the last word have no word after them to bring them in.
    add_marks(folded.size());
    return pairs;
}

void take_marks(const Passage& original, const Passage& variant, const TakeClue& take)
{
    const auto known = words_beside_marks(original.text);
    for (const auto& [word, next] : words_beside_marks(variant.text))
        if (!known.contains({word, next}))
            take({"new_mark", word, next});
}

// Which words of a passage the other one hasn't, and how they lie in it: one here and there is only said in
// other words, many in one place are something else.
struct Unsaid {
    Unsaid(const Passage& passage, const Passage& other)
    {
        for (const Sentence& sentence : passage.sentences) {
            const std::size_t start = words.size();
            for (const std::string& word : sentence.words)
                if (!spoken::is_stop_word(word))
                    words.push_back(other.has(word) ? 0 : 1);
            most_in_sentence = std::max(most_in_sentence, sum(start, words.size()));
            // Counts pairs of words, at most two places apart within a sentence, that the other
            // passage has both. For 0, 0, 1, 0 these are the first with the second and the second
            // with the fourth, so 2.
            for (std::size_t at = start; at < words.size(); ++at)
                for (std::size_t next = at + 1; next < std::min(at + 3, words.size()); ++next)
                    kept_neighbours += words[at] + words[next] == 0;
        }
    }

    double sum(std::size_t start, std::size_t end) const
    {
        double count = 0;
        for (std::size_t at = start; at < std::min(end, words.size()); ++at)
            count += words[at];
        return count;
    }

    double share(std::size_t start, std::size_t end) const
    {
        const std::size_t last = std::min(end, words.size());
        // An empty range has the share 0, which also avoids a division by zero.
        return last <= start ? 0 : sum(start, last) / static_cast<double>(last - start);
    }

    double densest() const
    {
        constexpr std::size_t TOGETHER = 4;
        double most = 0;
        // Windows near the end are shorter and are divided by their own length: in 0, 1, 1 the one
        // from the second place holds two words and gives 1.
        for (std::size_t at = 0; at < words.size(); ++at)
            most = std::max(most, share(at, at + TOGETHER));
        return most;
    }

    // How much their share differs from place to place.
    double spread() const
    {
        constexpr std::size_t AROUND = 4;
        double total = 0;
        double squares = 0;
        for (std::size_t at = 0; at < words.size(); ++at) {
            // The window takes up to four words on either side. The smaller of the place and
            // AROUND is subtracted because an unsigned place would wrap around below zero.
            const double here = share(at - std::min(at, AROUND), at + AROUND + 1);
            total += here;
            squares += here * here;
        }
        const double count = std::max<double>(1, length());
        // The standard deviation of these shares. Rounding can bring the difference slightly below
        // zero, of which there is no root, and the count of at least 1 covers a passage without
        // words.
        return std::sqrt(std::max(0.0, squares / count - total * total / count / count));
    }

    double length() const { return static_cast<double>(words.size()); }

    // 1 for those that the other hasn't, 0 for the others.
    std::vector<double> words;
    double most_in_sentence = 0;
    double kept_neighbours = 0;
};

void take_unsaid(const Passage& original, const Passage& variant, const TakeClue& take)
{
    constexpr double MANY = 20;
    constexpr std::size_t OPENING = 6;
    // Here the amount is the share of the clue, so a single weight is multiplied by it. Counts are
    // divided by MANY to be of a size with the shares: 10 words give 0.5, and 30 give 1.5, as
    // nothing caps them.
    const auto measure = [&](std::string what, double amount) {
        take({{"measure", 3}, ClueWord(std::move(what)), {}}, amount);
    };
    const Unsaid lost(original, variant);
    const Unsaid added(variant, original);
    measure("lost_together", lost.densest());
    measure("new_together", added.densest());
    measure("new_in_opening", added.share(0, OPENING));
    measure("new", added.share(0, added.words.size()));
    measure("new_in_sentence", added.most_in_sentence / MANY);
    measure("new_unevenly", added.spread());
    measure("kept_neighbours", added.kept_neighbours / MANY);
    measure("length_before", lost.length() / MANY);
    measure("length_now", added.length() / MANY);
}

void take_figures(const Passage& original, const Passage& variant, const TakeClue& take)
{
    // The count is part of the clue and not its share, so that different counts can have weights
    // of their own. All three clues are given even if no figure differs.
    const ChangedFigures figures = compare_figures(original.amounts, variant.amounts);
    take({"changed_figures", at_most(std::ssize(figures.changed), 2), {}});
    take({"new_figures", at_most(std::ssize(figures.added), 2), {}});
    take({"missing_figures", at_most(std::ssize(figures.missing), 2), {}});
}

// How many words that both have only one of them denies.
void take_denials(const Passage& original, const Passage& variant, const TakeClue& take)
{
    // A word counts as denied if it is so anywhere in its passage. A denial that was lost and one
    // that was added count alike.
    const auto turned = std::ranges::count_if(original.beginnings, [&](const std::string& word) {
        return variant.beginnings.contains(word) &&
               original.denied.contains(word) != variant.denied.contains(word);
    });
    take({"turned_words", at_most(turned, 4), {}});
}

void take_ideas(const Passage& original, const Passage& variant, const TakeClue& take)
{
    const auto named_in = [](const Passage& passage) {
        // The names are views into the list of known ideas, which stays for the whole run. The set
        // tells whether an idea was said, denied or both.
        std::map<std::string_view, std::set<bool>> named;
        for (const NamedIdea& one : ideas_in(passage.sentences))
            named[one.idea->name].insert(one.is_denied);
        return named;
    };
    const auto before = named_in(original);
    const auto now = named_in(variant);
    // A lost idea is one clue however it was put, while a new one gives a clue each for said and
    // denied. Ideas that both texts name give none here, even if only one denies them.
    for (const auto& [name, denied] : before)
        if (!now.contains(name))
            take({"idea_lost", std::string(name), {}});
    for (const auto& [name, denied] : now)
        if (!before.contains(name))
            for (const bool is_denied : denied)
                take({"idea_told", std::string(name), std::string(is_denied ? "denied" : "said")});
}

learning::Weights& weights()
{
    // Built from the learned clues at first use. It is returned by reference so that replace_clues
    // can assign to it.
    static learning::Weights weights(learned_clues());
    return weights;
}

}

void for_each_clue(std::string_view original, std::string_view variant, const TakeShare& taker)
{
    const TakeClue take(taker);
    const Comparison comparison(original, variant);
    // Passages refer to what the comparison holds, so it has to be made first and kept until the
    // last clue is taken.
    const Passage before(comparison.original);
    const Passage now(comparison.variant);
    // Given for every pair of texts, so its weight is where the odds start before anything else is
    // known.
    take({"any", {}, {}});
    take_words(before, now, take);
    take_marks(before, now, take);
    take_unsaid(before, now, take);
    take_figures(before, now, take);
    take_denials(before, now, take);
    take_ideas(before, now, take);
    for (const VariantWarning& found : find_changes(comparison))
        take({"rule", found.rule, {}});
}

double odds_of_change(std::string_view original, std::string_view variant)
{
    // Each clue adds its share times its weight: shares 1 and 0.5 with weights 0.8 and -0.4 give
    // 0.6. The 'r' has to be the one with which lesson_of begins its examples.
    double odds = 0;
    for_each_clue(original, variant,
                  [&](const Clue& clue, float share) { odds += share * weights()('r', clue); });
    return odds;
}

namespace
{

// A single sentence that says something else weighs little among all that was only reworded, so that each is
// also judged by itself. The likeliest is shown, beside the one that it was made of or that stands in its
// place.
void judge_sentences(LikelyChange& change, const std::vector<std::string>& told)
{
    const auto& [original, variant] = *change.stretch;
    const KnownSentences known(original);
    double likely = 0;
    for (const Sentence* sentence : variant) {
        // Sentences taken over word for word are no sign of a change and would only add to the sum
        // below.
        if (std::ranges::find(original, sentence->text, &Sentence::text) != original.end())
            continue;
        const double odds = known.odds_of_change(*sentence);
        // Summed as exponentials, so that several slightly doubtful sentences weigh more together
        // than one of them alone.
        likely += std::exp(odds);
        const Sentence* same = most_like(*sentence, original);
        if (!same) {
            const auto place =
                static_cast<std::size_t>(std::ranges::find(variant, sentence) - variant.begin());
            // Scales the place in the variant to the original: the third of four sentences, place
            // 2, falls on 2 * 2 / 4 = 1, the second of two.
            same = original[place * original.size() / variant.size()];
        }
        // A sentence whose counterpart was already told of isn't shown again, but it has still
        // added to the doubt.
        if (odds > change.sentence && std::ranges::find(told, same->text) == told.end()) {
            change.sentence = odds;
            change.original = same->text;
            change.variant = sentence->text;
        }
    }
    // The mean of the odds of the whole stretch and of its sentences together. With odds 1 and two
    // sentences at 0, the sum is 2, its logarithm 0.69 and the doubt 0.85. If no sentence was
    // judged, the doubt stays at the stretch's odds, as the logarithm of 0 would be minus
    // infinity.
    if (likely > 0)
        change.doubt = (change.odds + std::log(likely)) / 2;
}

}

std::vector<LikelyChange> likely_changes(const Comparison& comparison, const std::vector<std::string>& told)
{
    std::vector<LikelyChange> changes;
    // Nothing was learned from single sentences.
    if (comparison.original.sentences.size() < 2)
        return changes;
    const auto stand_in = [](const Text& text, const Sentences& sentences) {
        return std::ranges::all_of(sentences,
                                   [&](const Sentence* sentence) { return stands_in(text, *sentence); });
    };
    for (const Stretch& stretch : comparison.stretches) {
        // Sentences are looked for in the whole other text, not just in the stretch, so that one
        // which only moved elsewhere isn't taken for a change. Such stretches are listed too,
        // without asking the weights.
        const bool is_kept = stand_in(comparison.variant.sentences, stretch.original) &&
                             stand_in(comparison.original.sentences, stretch.variant);
        const double odds =
            is_kept ? UNCHANGED : odds_of_change(joined(stretch.original), joined(stretch.variant));
        // Each change points to a stretch of the comparison, which must outlive the result. The
        // doubt starts as the odds, and judge_sentences may put another in its place.
        changes.push_back({.odds = odds, .doubt = odds, .stretch = &stretch, .sentence = UNCHANGED});
        if (!is_kept)
            judge_sentences(changes.back(), told);
    }
    std::ranges::sort(changes, std::greater(), &LikelyChange::doubt);
    return changes;
}

std::vector<MarkedRewriting> read_marked_rewritings(const std::filesystem::path& path)
{
    std::vector<MarkedRewriting> rewritings;
    const std::string file = read_file(path);
    std::string_view original;
    std::size_t writers = 0;
    // A line without a sign is an original, and those with "= " or "! " below it are its
    // rewritings, of which "!" marks the changed ones. An empty line raises the writer's number
    // but keeps the original. Trimming the file first keeps empty lines at its ends from counting.
    for (const std::string_view line : text::split(text::trim(file), '\n'))
        if (line.empty()) {
            ++writers;
        } else if (line.starts_with("= ") || line.starts_with("! ")) {
            rewritings.push_back(
                {std::string(original), std::string(line.substr(2)), line.front() == '!', writers});
        } else {
            original = line;
        }
    return rewritings;
}

learning::Lesson lesson_of(const std::vector<MarkedRewriting>& rewritings)
{
    // Measured by cross-validation.
    learning::Lesson lesson({.least = 0.02f, .trust = 0.1f});
    for (const MarkedRewriting& rewriting : rewritings) {
        // The example has to be begun before its clues are added, as they carry no sign of the
        // rewriting from which they come.
        lesson.begin_example('r', rewriting.is_changed);
        for_each_clue(rewriting.original, rewriting.variant,
                      [&](const Clue& clue, float share) { lesson.add(clue, share); });
    }
    return lesson;
}

std::string_view learned_clues()
{
    return find_word_list(word_list_files(), "clues");
}

void replace_clues(std::string_view lines)
{
    // Holds for all judging from now on, while odds already worked out stay as they are. Nothing
    // locks the weights, so no other thread may be judging meanwhile.
    weights() = learning::Weights(lines);
}

}
