/*
 * Judges a sentence by adding up learned weights. for_each_clue folds the sentence and hands out
 * its clues, from words and pairs to runs of letters; odds looks up the weight of each for the
 * question asked and sums them. The weights are one shared object, built from the learned list on
 * first use. replace_clues overwrites it for all later calls of odds, so the two must not run at
 * the same time.
 */
#include "domain/spanish/claims/sentence_clues.h"

#include "core/text.h"
#include "core/word_lists.h"
#include "domain/spanish/claims/phrases.h"

#include <fmt/format.h>

#include <unordered_set>

namespace vellamor::claims
{

std::span<const WordListFile> word_list_files();

namespace
{

using learning::Clue;
using learning::ClueKind;
using learning::ClueWord;

// Words, and the marks that stand between them.
std::vector<ClueWord> words_of(std::string_view folded)
{
    std::vector<ClueWord> words;
    const auto add_marks = [&](std::string_view between) {
        for (const char mark : between)
            if (std::string_view("%?!.,:;").find(mark) != std::string_view::npos)
                words.emplace_back(std::string(1, mark));
    };
    // The words are views into the folded text, so what lies between the end of one and the
    // beginning of the next holds the marks, which thus come out in their place.
    const char* end = folded.data();
    for (const std::string_view word : text::words(folded)) {
        add_marks({end, word.data()});
        words.emplace_back(std::string(word));
        end = word.data() + word.size();
    }
    add_marks({end, folded.data() + folded.size()});
    return words;
}

ClueWord ending_of(const ClueWord& word)
{
    constexpr std::size_t LENGTH = 3;
    // "tratamiento" gives "nto"; a word of fewer than three bytes is its own ending, as 3 - 3
    // starts at 0.
    return word.text.substr(std::max(word.text.size(), LENGTH) - LENGTH);
}

// With one mark for all that parts words.
std::string letters_of(std::string_view folded)
{
    // Beginning with the mark keeps back() valid and shows where the first word starts: "el 5 %"
    // becomes "_el_5_%_".
    std::string letters = "_";
    for (const char byte : folded)
        if (text::is_plain_letter_or_digit(byte) || byte == '%' || byte == '!')
            letters += byte;
        else if (letters.back() != '_')
            letters += '_';
    return letters.back() == '_' ? letters : letters + '_';
}

learning::Weights& weights()
{
    static learning::Weights weights(learned_clues());
    return weights;
}

}

void for_each_clue(std::string_view sentence, const std::function<void(const Clue&)>& take)
{
    static const ClueWord edge("EDGE");
    std::unordered_set<std::uint64_t> known;
    const auto take_once = [&](ClueKind kind, const ClueWord& first, const ClueWord& second = {}) {
        // A clue counts once per sentence, however often it occurs. The two factors differ so that
        // the pairs "a b" and "b a" don't fall together.
        if (known.insert(kind.hash + first.hash * 31 + second.hash * 17).second)
            take({kind, first, second});
    };

    const std::string folded = lower_without_marks(sentence);
    const std::vector<ClueWord> words = words_of(folded);
    take_once("any", {});
    // Marks are counted with the words, in steps of five: 12 give "2", 25 or more give "5".
    take_once("length", std::to_string(std::min<std::size_t>(words.size() / 5, 5)));
    ClueWord ending_before = edge;
    for (std::size_t at = 0; at < words.size(); ++at) {
        take_once("word", words[at]);
        take_once("pair", at == 0 ? edge : words[at - 1], words[at]);
        if (at > 1)
            take_once({"around", 0.5f}, words[at - 2], words[at]);
        const ClueWord ending = ending_of(words[at]);
        take_once("endings", ending_before, ending);
        ending_before = ending;
    }

    const std::string letters = letters_of(folded);
    for (std::size_t size = 3; size <= 5; ++size)
        for (std::size_t at = 0; at + size <= letters.size(); ++at)
            take_once({"letters", 0.3f}, letters.substr(at, size));
}

double odds(Question question, std::string_view sentence)
{
    double sum = 0;
    for_each_clue(sentence, [&](const Clue& clue) { sum += weights()(static_cast<char>(question), clue); });
    return sum;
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
