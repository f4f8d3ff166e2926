/*
 * Decides whether a cut within a sentence takes out something the listener needs: a denial, a
 * figure, a condition or a limit. The constructor lists the words that lie in the clip and marks
 * those that cuts remove; the other methods only read this list. loss_by lets asides and slips
 * pass, then weighs the remaining words one by one and forgives those that are said again right
 * beside the gap. loss_of judges a whole text by itself and looks for no repetition.
 */
#include "domain/spanish/spoken/shown_sentence.h"

#include "core/text.h"
#include "domain/spanish/reserves.h"
#include "domain/spanish/spoken/fillers.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

// "Dos" and "tres" too, which is_number leaves out.
bool counts(std::string_view folded)
{
    // "Uno" is a pronoun as well, as in "uno se cansa", so alone it is no figure.
    return is_number(folded) || (folded != "uno" && is_one_of(folded, NUMBER_WORDS));
}

std::optional<Loss> loss_of_word(std::string_view word)
{
    // The first match wins, and the order is that of weight(): a word that stood in several lists
    // would get the gravest rule.
    const std::string folded = plain_letters(word);
    if (is_one_of(folded, NEGATIONS))
        return Loss{NEGATION, "una negación"};
    if (has_digit(word) || word.find('%') != std::string_view::npos || counts(folded))
        return Loss{RISK, "una cifra"};
    if (is_one_of(folded, CONDITION_WORDS))
        return Loss{CONDITION, "una condición"};
    if (is_one_of(folded, LIMITS) || is_one_of(folded, reserves::doubts(reserves::Doubt::MOSTLY)))
        return Loss{CONDITION, "un límite"};
    return {};
}

// "No te los separa, no, no los separa": a denial or a figure that stays with what it was said of.
bool only_repeats(const std::vector<std::string>& gone, const std::vector<std::string>& before)
{
    const auto is_there = [&](const std::string& word) {
        // Any denial before the cut will do, not just the same word.
        if (is_one_of(word, NEGATIONS))
            return contains_phrase(text::join({before.begin(), before.end()}, " "), NEGATIONS);
        return (is_stop_word(word) && !loss_of_word(word)) ||
               std::ranges::any_of(before,
                                   [&](const std::string& other) { return similar_words(word, other); });
    };
    // A repeated "no" or a number alone is not enough: something with content must come back too,
    // which shows what the denial or figure was said of. For the same reason nothing gone gives
    // false.
    return std::ranges::all_of(gone, is_there) && std::ranges::any_of(gone, [](const std::string& word) {
               return !is_stop_word(word) && !is_number(word) && !is_one_of(word, NEGATIONS);
           });
}

int weight(const Loss& loss)
{
    return loss.rule == NEGATION ? 3 : loss.rule == RISK ? 2 : 1;
}

bool repeats(const std::vector<std::string_view>& cut, const std::vector<std::string_view>& kept)
{
    // Tries whether cut is the first words of kept, said once or several times. For "a 30 a 30"
    // before "a 30 personas", length 1 fails at "30", length 2 fits both times. An empty cut never
    // enters the loop and repeats nothing.
    for (std::size_t length = 1; length <= std::min(cut.size(), kept.size()); ++length) {
        if (cut.size() % length != 0)
            continue;
        bool is_same = true;
        for (std::size_t index = 0; index < cut.size() && is_same; ++index)
            is_same = cut[index] == kept[index % length];
        if (is_same)
            return true;
    }
    return false;
}

}

std::optional<Loss> loss_of(std::string_view text)
{
    const std::string folded = plain_sentence(text);
    if (contains_phrase(folded, NEGATIONS))
        return Loss{NEGATION, "una negación"};
    if (tells_quantity(text, folded))
        return Loss{RISK, "una cifra o estimación de riesgo"};
    if (contains_phrase(folded, CONDITIONS))
        return Loss{CONDITION, "una condición"};
    return {};
}

ShownSentence::ShownSentence(const TranscriptSegment& segment, const ShownClip& clip)
{
    // Words outside the clip count as previous too, so that the first word shown is judged with
    // its real neighbour.
    std::string_view previous;
    for (const Word& word : segment.words) {
        if (lies_in(word, clip.range)) {
            const bool is_removed = std::ranges::any_of(
                clip.removed, [&](const TimeRange& range) { return lies_in(word, range); });
            // A hesitation stays in the list, but with nothing said, so that it can't spoil a
            // comparison: "no es, eh," equals "no es".
            std::string said = is_hesitation(word.text, previous) ? "" : plain_letters(word.text);
            // Keeps "30%" apart from "30".
            if (word.text.find('%') != std::string::npos)
                said += '%';
            words.push_back({&word, std::move(said), is_removed});
        }
        previous = word.text;
    }
}

bool ShownSentence::goes_whole() const
{
    // Also true if the clip shows no word of the sentence.
    return std::ranges::all_of(words, [](const ShownWord& word) { return word.is_removed; });
}

std::optional<Loss> ShownSentence::loss_by(const TimeRange& range) const
{
    std::optional<Loss> gravest;
    if (takes_aside(range) || takes_slip(range))
        return gravest;
    for (std::size_t index = 0; index < words.size(); ++index) {
        if (!lies_in(*words[index].word, range))
            continue;
        const auto loss = loss_of_word(words[index].word->text);
        // Of two equally grave losses the earlier one stays.
        if (loss && (!gravest || weight(*loss) > weight(*gravest)) && !is_said_again(index))
            gravest = loss;
    }
    return gravest;
}

bool ShownSentence::takes_aside(const TimeRange& range) const
{
    const std::string gone = removed_by(range);
    const std::string before = left_before(range);
    return (!before.empty() && only_repeats(plain_words(gone), plain_words(before))) ||
           (stands_apart(range) && only_fills(gone));
}

// Between pauses or marks: "bueno, pues nada, …" and not "agua y nada más".
bool ShownSentence::stands_apart(const TimeRange& range) const
{
    constexpr std::int64_t PAUSE = 250'000'000;
    const auto is_inside = [&](const ShownWord& shown) { return lies_in(*shown.word, range); };
    const auto first = std::ranges::find_if(words, is_inside);
    const auto next = std::find_if_not(first, words.end(), is_inside);
    const auto is_parted = [&](auto word) {
        const Word& before = *std::prev(word)->word;
        // Without a mark, find_last_of gives npos, and npos + 1 wraps to 0, which is no word's
        // size unless its text is empty. Only a mark at the very end parts.
        return word->word->start_ns - before.end_ns > PAUSE ||
               before.text.find_last_of(",.;:?!") + 1 == before.text.size();
    };
    return (first == words.begin() || is_parted(first)) && (next == words.end() || is_parted(next));
}

bool ShownSentence::takes_slip(const TimeRange& range) const
{
    constexpr std::string_view TAKING_BACK[] = {"perdon", "perdona",     "perdonad",     "digo",
                                                "miento", "mejor dicho", "quiero decir", "me corrijo"};
    const auto is_inside = [&](const ShownWord& shown) { return lies_in(*shown.word, range); };
    const auto first = std::ranges::find_if(words, is_inside);
    const auto next = std::find_if_not(first, words.end(), is_inside);
    // Without a word behind the cut, nothing replaces what was taken back.
    if (first == words.end() || next == words.end())
        return false;
    const std::string gone = plain_sentence(removed_by(range));
    const bool is_taken_back =
        std::ranges::any_of(TAKING_BACK, [&](std::string_view phrase) { return gone.ends_with(phrase); });
    // The new start must match the old: "veinte, no, perdón," goes before "veinticinco" because
    // both count, "la miel, digo," before "la sal" because both begin with "la".
    return is_taken_back && (first->said == next->said || (counts(first->said) && counts(next->said)));
}

bool ShownSentence::frees_denied(const TimeRange& range) const
{
    constexpr std::ptrdiff_t FEW = 4;
    const auto is_inside = [&](const ShownWord& shown) { return lies_in(*shown.word, range); };
    const auto first = std::ranges::find_if(words, is_inside);
    const auto next = std::find_if_not(first, words.end(), is_inside);
    // "Catorce, no, perdón, doce" is a slip.
    if (next == words.end() || next - first > FEW ||
        removed_by(range).find_first_of(",.;:?!") != std::string::npos)
        return false;
    // Looks backwards from the end of the cut for its last denial. Between that and the first word
    // left there may be only stop words, as "es" in "[No es] verdad"; a word with content would
    // mean that what was denied went too.
    const auto denial = std::find_if(std::make_reverse_iterator(next), std::make_reverse_iterator(first),
                                     [](const ShownWord& shown) { return is_one_of(shown.said, NEGATIONS); });
    return denial != std::make_reverse_iterator(first) &&
           std::all_of(std::make_reverse_iterator(next), denial, [](const ShownWord& shown) {
               // Asked of the text as spoken, since without its accent "sé" would look like the
               // pronoun "se".
               return is_stop_word(shown.said) && shown.word->text != "sé";
           });
}

bool ShownSentence::says_again(const TimeRange& range) const
{
    for (std::size_t index = 0; index < words.size(); ++index)
        if (lies_in(*words[index].word, range) && !is_said_again(index))
            return false;
    // True as well if the range takes no word.
    return true;
}

std::string ShownSentence::left_before(const TimeRange& range) const
{
    // Here a word must end before the range, not just have its middle there: one that reaches over
    // the edge is in neither this text nor that of removed_by.
    std::vector<std::string_view> texts;
    for (const ShownWord& shown : words)
        if (!shown.is_removed && shown.word->end_ns <= range.start_ns)
            texts.push_back(shown.word->text);
    return text::join(texts, " ");
}

std::string ShownSentence::removed_by(const TimeRange& range) const
{
    std::vector<std::string_view> texts;
    for (const ShownWord& shown : words)
        if (lies_in(*shown.word, range))
            texts.push_back(shown.word->text);
    return text::join(texts, " ");
}

// Whether all that is cut out around the word, or one or several repetitions of it, is left right before
// or behind the gap.
bool ShownSentence::is_said_again(std::size_t index) const
{
    const auto is_removed = [&](std::size_t at) { return words[at].is_removed; };
    // Cuts that touch are one gap: in "Esto no no duele" each "no" is covered by the other, but
    // not if both go. The word at index counts as cut without being asked.
    std::size_t start = index;
    while (start > 0 && is_removed(start - 1))
        --start;
    std::size_t end = index + 1;
    while (end < words.size() && is_removed(end))
        ++end;
    std::size_t before = start;
    while (before > 0 && !is_removed(before - 1))
        --before;
    std::size_t behind = end;
    while (behind < words.size() && !is_removed(behind))
        ++behind;

    const auto cut = said(start, end);
    auto next = said(end, behind);
    auto last = said(before, start);
    if (repeats(cut, next))
        return true;
    // In front of the gap the nearest word is the last one, so both sides are turned round and
    // compared from the gap outwards.
    std::ranges::reverse(last);
    return repeats({cut.rbegin(), cut.rend()}, last);
}

std::vector<std::string_view> ShownSentence::said(std::size_t start, std::size_t end) const
{
    std::vector<std::string_view> found;
    for (; start < end; ++start)
        if (!words[start].said.empty())
            found.push_back(words[start].said);
    return found;
}

}
