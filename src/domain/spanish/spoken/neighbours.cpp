/*
 * Estimates whether a sentence misleads once its neighbour is gone, by adding up learned weights.
 * for_each_clue turns a Parting into clues, odds_of_misleading sums what they weigh, and misleads
 * compares the sum with DOUBT. lesson_of_neighbours runs the same for_each_clue over marked
 * examples, so clues that are changed here call for learning anew. One static table of weights
 * serves all calls until replace_clues puts another in its place.
 */
#include "domain/spanish/spoken/neighbours.h"

#include "core/files.h"
#include "core/text.h"
#include "core/word_lists.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>
#include <unordered_set>

namespace vellamor::spoken
{

std::span<const WordListFile> word_list_files();

namespace
{

using learning::Clue;
using learning::ClueKind;
using learning::ClueWord;
using Words = std::vector<std::string>;

bool denies(const Words& words)
{
    return std::ranges::any_of(words, [](const std::string& word) { return is_one_of(word, NEGATIONS); });
}

bool has_number(const Words& words)
{
    return std::ranges::any_of(words, is_number);
}

ClueWord both(bool kept, bool lost)
{
    return std::string(kept ? "kept" : "") + (lost ? "lost" : "");
}

// Read from the word list at the first call. replace_clues assigns to it without a lock, so nobody
// may be reading meanwhile.
learning::Weights& weights()
{
    static learning::Weights weights(learned_clues());
    return weights;
}

}

void for_each_clue(const Parting& parting, const std::function<void(const Clue&)>& take)
{
    static const ClueWord edge("EDGE");
    std::unordered_set<std::uint64_t> known;
    known.reserve(256);
    const auto take_once = [&](ClueKind kind, const ClueWord& first, const ClueWord& second = {}) {
        // A clue counts once, however often a word is said. The two factors differ, so that "a"
        // before "b" isn't the same key as "b" before "a".
        if (known.insert(kind.hash + first.hash * 31 + second.hash * 17).second)
            take({kind, first, second});
    };
    const Words kept = plain_words(parting.kept);
    const Words lost = plain_words(parting.lost);
    take_once("any", {});
    // In steps of two words: 5 give 2, and 12 or more give 6.
    take_once("length", std::to_string(std::min<std::size_t>(lost.size(), 12) / 2));

    const ClueWord behind_denial = both(denies(kept), false);
    ClueWord before = edge;
    for (const std::string& word : lost) {
        const ClueWord clue(word);
        take_once("word", clue);
        // The edge takes part on both sides: "es falso" gives edge and "es", "es" and "falso",
        // "falso" and edge.
        take_once("pair", before, clue);
        take_once({"stem", 0.5f}, word.substr(0, 5));
        take_once({"behind", 0.7f}, behind_denial, clue);
        before = clue;
    }
    take_once("pair", before, edge);
    if (!lost.empty())
        take_once("opening", lost.front());
    before = edge;
    // The names of these kinds must begin with "later": odds_of_misleading tells them from the
    // rest by that.
    for (const std::string& word : plain_words(parting.lost_too)) {
        const ClueWord clue(word);
        take_once({"later", 0.5f}, clue);
        take_once({"later_pair", 0.5f}, before, clue);
        before = clue;
    }
    for (const std::string& word : kept)
        take_once({"kept", 0.5f}, word);
    if (!kept.empty())
        take_once({"kept_opening", 0.5f}, kept.front(), kept.size() > 1 ? kept[1] : "");

    std::size_t again = 0;
    bool shares_words = false;
    for (const std::string& word : lost)
        if (std::ranges::any_of(kept, [&](const std::string& other) { return similar_words(word, other); })) {
            ++again;
            // Stop words count as said again but don't make the two share a subject.
            shares_words |= !is_stop_word(word);
        }
    take_once("denial", both(denies(kept), denies(lost)));
    take_once("number", both(has_number(kept), has_number(lost)));
    take_once("question", both(asks(parting.kept), asks(parting.lost)));
    take_once("shared", both(shares_words, false));
    if (shares_words)
        take_once("shared_denial", both(denies(kept), denies(lost)));
    // In quarters, rounded down: 3 of 5 words give 12 / 5 = 2. An empty lost would divide by zero.
    if (!lost.empty())
        take_once("again", std::to_string(4 * again / lost.size()),
                  ClueWord(lost.size() > 3 ? "long" : "short"));
}

double odds_of_misleading(const Parting& parting)
{
    double sum = 0;
    double later = 0;
    for_each_clue(parting, [&](const Clue& clue) {
        (clue.kind.name.starts_with("later") ? later : sum) +=
            weights()(static_cast<char>(parting.gone), clue);
    });
    // What goes too never makes the first loss harmless.
    return sum + std::max(later, 0.0);
}

bool misleads(const Parting& parting)
{
    // DOUBT lies below zero, so a parting may count as misleading though the odds are somewhat
    // against it.
    return odds_of_misleading(parting) > DOUBT;
}

learning::Lesson lesson_of_neighbours(const std::filesystem::path& texts)
{
    learning::Lesson lesson;
    const auto add = [&](const Parting& parting, bool misleads) {
        lesson.begin_example(static_cast<char>(parting.gone), misleads);
        for_each_clue(parting, [&](const Clue& clue) { lesson.add(clue); });
    };
    const std::string file = read_file(texts);
    const auto lines = text::split(text::trim(file), '\n');
    const auto said = [&](std::size_t line) {
        return text::trim(lines[line].substr(lines[line].starts_with("=^") ? 2 : 1));
    };
    // Of a talk, none: there the line before is what stays.
    std::optional<Parting> known;
    for (std::size_t at = 0; at < lines.size(); ++at) {
        // Each line needs at least one character here, so blank lines can't stand between the
        // others.
        const char mark = lines[at].front();
        if (mark == '%') {
            known.reset();
        } else if (mark == '>' || mark == '<' || mark == '[') {
            known = {mark == '>'   ? Neighbour::NEXT
                     : mark == '<' ? Neighbour::PREVIOUS
                                   : Neighbour::WITHIN,
                     said(at),
                     {}};
        } else if (known) {
            const auto parts = text::split(said(at), '|');
            add({known->gone, known->kept, parts.front(), parts.size() > 1 ? parts[1] : ""}, mark == '!');
        } else if (lines[at - 1].front() != '%') {
            const bool goes_on = at + 1 < lines.size() && lines[at + 1].front() != '%';
            // In a talk each line serves twice: as the one lost behind the line before it, marked
            // by "!", and as the one that stays without it, marked by "^" in second place.
            add({Neighbour::NEXT, said(at - 1), said(at), goes_on ? said(at + 1) : ""}, mark == '!');
            add({Neighbour::PREVIOUS, said(at), said(at - 1)}, lines[at][1] == '^');
        }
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
