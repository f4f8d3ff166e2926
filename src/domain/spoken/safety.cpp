#include "domain/spoken/safety.h"

#include "core/text.h"
#include "domain/spoken/fillers.h"
#include "domain/spoken/neighbours.h"
#include "domain/spoken/pauses.h"
#include "domain/spoken/phrases.h"
#include "domain/spoken/sentences.h"
#include "domain/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

using Segments = std::vector<TranscriptSegment>;

// What follows after a longer pause is another thought.
constexpr std::int64_t NEAR = 4'000'000'000;

constexpr std::string_view NEGATION = "CUT_NEGATION";
constexpr std::string_view RISK = "CUT_RISK_ESTIMATE";
constexpr std::string_view CONDITION = "CUT_CONDITION";

std::string quote(std::string_view text)
{
    const std::string_view start = text::first_characters(text, 90);
    return fmt::format("«{}{}»", start, start.size() < text.size() ? "…" : "");
}

TimeRange range_of(const TranscriptSegment& segment)
{
    return {segment.start_ns, segment.end_ns};
}

std::string word_text(const TranscriptSegment& segment)
{
    std::vector<std::string_view> texts;
    for (const Word& word : segment.words)
        texts.push_back(word.text);
    return text::join(texts, " ");
}

// What a cut may take only if it is said again.
struct Loss {
    std::string_view rule;
    std::string_view kind;
};

std::optional<Loss> loss_of_part(const TranscriptSegment& segment)
{
    const std::string words = word_text(segment);
    const std::string folded = plain_sentence(words);
    if (contains_phrase(folded, NEGATIONS))
        return Loss{NEGATION, "una negación"};
    if (tells_quantity(words, folded))
        return Loss{RISK, "una cifra o estimación de riesgo"};
    if (contains_phrase(folded, CONDITIONS))
        return Loss{CONDITION, "una condición"};
    return {};
}

std::optional<Loss> loss_of_word(std::string_view word)
{
    const std::string folded = plain_letters(word);
    if (is_one_of(folded, NEGATIONS))
        return Loss{NEGATION, "una negación"};
    if (has_digit(word) || word.find('%') != std::string_view::npos)
        return Loss{RISK, "una cifra"};
    if (is_one_of(folded, CONDITION_WORDS))
        return Loss{CONDITION, "una condición"};
    if (is_one_of(folded, LIMITS))
        return Loss{CONDITION, "un límite"};
    return {};
}

// The words of a sentence that a clip shows, and those of them that cuts take out.
class ShownSentence
{
public:
    ShownSentence(const TranscriptSegment& segment, const TimeRange& clip,
                  const std::vector<TimeRange>& removed)
    {
        std::string_view previous;
        for (const Word& word : segment.words) {
            if (lies_in(word, clip)) {
                const bool is_removed = std::ranges::any_of(
                    removed, [&](const TimeRange& range) { return lies_in(word, range); });
                std::string said = is_hesitation(word.text, previous) ? "" : plain_letters(word.text);
                if (word.text.find('%') != std::string::npos)
                    said += '%';
                words.push_back({&word, std::move(said), is_removed});
            }
            previous = word.text;
        }
    }

    bool goes_whole() const
    {
        return std::ranges::all_of(words, [](const ShownWord& word) { return word.is_removed; });
    }

    // The gravest thing that the range takes out for good.
    std::optional<Loss> loss_by(const TimeRange& range) const
    {
        std::optional<Loss> gravest;
        if (takes_aside(range) || takes_slip(range))
            return gravest;
        for (std::size_t index = 0; index < words.size(); ++index) {
            if (!lies_in(*words[index].word, range))
                continue;
            const auto loss = loss_of_word(words[index].word->text);
            if (loss && (!gravest || weight(*loss) > weight(*gravest)) && !is_said_again(index))
                gravest = loss;
        }
        return gravest;
    }

    // What the rest of the sentence can do without: "no me sale la palabra", or what was said just before.
    bool takes_aside(const TimeRange& range) const
    {
        const std::string gone = removed_by(range);
        const std::string before = left_before(range);
        if (!before.empty() && only_repeats(plain_words(gone), plain_words(before)))
            return true;
        return stands_apart(range) &&
               (only_fills(gone) || (!before.empty() && !misleads({Neighbour::WITHIN, before, gone})));
    }

    // Between pauses or marks: "bueno, pues nada, …" and not "agua y nada más".
    bool stands_apart(const TimeRange& range) const
    {
        constexpr std::int64_t PAUSE = 250'000'000;
        const auto is_inside = [&](const ShownWord& shown) { return lies_in(*shown.word, range); };
        const auto first = std::ranges::find_if(words, is_inside);
        const auto next = std::find_if_not(first, words.end(), is_inside);
        const auto is_parted = [&](auto word) {
            const Word& before = *std::prev(word)->word;
            return word->word->start_ns - before.end_ns > PAUSE ||
                   before.text.find_last_of(",.;:?!") + 1 == before.text.size();
        };
        return (first == words.begin() || is_parted(first)) && (next == words.end() || is_parted(next));
    }

    // "Veinte, no, perdón, veinticinco": what the speaker takes back himself, before he says it rightly.
    bool takes_slip(const TimeRange& range) const
    {
        constexpr std::string_view TAKING_BACK[] = {"perdon", "perdona",     "perdonad",     "digo",
                                                    "miento", "mejor dicho", "quiero decir", "me corrijo"};
        const auto is_inside = [&](const ShownWord& shown) { return lies_in(*shown.word, range); };
        const auto first = std::ranges::find_if(words, is_inside);
        const auto next = std::find_if_not(first, words.end(), is_inside);
        if (first == words.end() || next == words.end())
            return false;
        const std::string gone = plain_sentence(removed_by(range));
        const bool is_taken_back =
            std::ranges::any_of(TAKING_BACK, [&](std::string_view phrase) { return gone.ends_with(phrase); });
        return is_taken_back &&
               (first->said == next->said || (is_number(first->said) && is_number(next->said)));
    }

    bool says_again(const TimeRange& range) const
    {
        for (std::size_t index = 0; index < words.size(); ++index)
            if (lies_in(*words[index].word, range) && !is_said_again(index))
                return false;
        return true;
    }

    std::string left_before(const TimeRange& range) const
    {
        std::vector<std::string_view> texts;
        for (const ShownWord& shown : words)
            if (!shown.is_removed && shown.word->end_ns <= range.start_ns)
                texts.push_back(shown.word->text);
        return text::join(texts, " ");
    }

    std::string removed_by(const TimeRange& range) const
    {
        std::vector<std::string_view> texts;
        for (const ShownWord& shown : words)
            if (lies_in(*shown.word, range))
                texts.push_back(shown.word->text);
        return text::join(texts, " ");
    }

private:
    struct ShownWord {
        const Word* word;
        std::string said;
        bool is_removed;
    };

    // "No te los separa, no, no los separa": a denial or a figure that stays with what it was said of.
    static bool only_repeats(const std::vector<std::string>& gone, const std::vector<std::string>& before)
    {
        const auto is_there = [&](const std::string& word) {
            if (is_one_of(word, NEGATIONS))
                return contains_phrase(text::join({before.begin(), before.end()}, " "), NEGATIONS);
            return (is_stop_word(word) && !loss_of_word(word)) ||
                   std::ranges::any_of(before,
                                       [&](const std::string& other) { return similar_words(word, other); });
        };
        return std::ranges::all_of(gone, is_there) && std::ranges::any_of(gone, [](const std::string& word) {
                   return !is_stop_word(word) && !is_number(word) && !is_one_of(word, NEGATIONS);
               });
    }

    static int weight(const Loss& loss) { return loss.rule == NEGATION ? 3 : loss.rule == RISK ? 2 : 1; }

    // Whether all that is cut out around the word, or one or several repetitions of it, is left right before
    // or behind the gap.
    bool is_said_again(std::size_t index) const
    {
        const auto is_removed = [&](std::size_t at) { return words[at].is_removed; };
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
        std::ranges::reverse(last);
        return repeats({cut.rbegin(), cut.rend()}, last);
    }

    std::vector<std::string_view> said(std::size_t start, std::size_t end) const
    {
        std::vector<std::string_view> found;
        for (; start < end; ++start)
            if (!words[start].said.empty())
                found.push_back(words[start].said);
        return found;
    }

    static bool repeats(const std::vector<std::string_view>& cut, const std::vector<std::string_view>& kept)
    {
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

    std::vector<ShownWord> words;
};

class SafetyCheck
{
public:
    SafetyCheck(const Segments& heard, const TimeRange& clip, const std::vector<TimeRange>& removed)
        : segments(divide_at_edges(divide_at_edges(heard, {clip}), removed)), clip(clip), removed(removed),
          touched(touched_segments(segments, clip))
    {
        std::vector<std::string_view> texts;
        for (const TouchedSegment& shown : touched)
            texts.push_back(shown.segment->text);
        said = plain_sentence(text::join(texts, " "));
    }

    EditorialSafety check()
    {
        if (touched.empty()) {
            add("EMPTY_CLIP", clip, false,
                "El intervalo no contiene ninguna palabra transcrita: no puede comprobarse su sentido.");
        } else {
            check_parted();
            check_following();
            check_ending();
            check_opening();
            check_inner_cuts();
        }
        safety.passed = std::ranges::none_of(safety.issues, &SafetyIssue::blocking);
        return std::move(safety);
    }

private:
    void add(std::string_view rule, const TimeRange& range, bool blocking, std::string message)
    {
        safety.issues.push_back({std::string(rule), std::move(message), range, blocking});
    }

    void check_parted()
    {
        for (const TouchedSegment& shown : touched) {
            if (shown.is_whole)
                continue;
            const TranscriptSegment& segment = *shown.segment;
            if (const auto loss = loss_of_part(segment))
                add(loss->rule, range_of(segment), true,
                    fmt::format("El corte parte una frase que contiene {}: {}. Incluye la frase completa o "
                                "exclúyela entera.",
                                loss->kind, quote(segment.text)));
            else
                add("CUT_MID_SENTENCE", range_of(segment), false,
                    fmt::format("El corte parte una frase por la mitad: {}. Revisa que se entienda.",
                                quote(segment.text)));
        }
    }

    void check_following()
    {
        const auto next =
            std::find_if(segments.begin() + static_cast<std::ptrdiff_t>(touched.back().index) + 1,
                         segments.end(), has_words);
        if (next == segments.end())
            return;
        const std::string text = plain_sentence(next->text);
        // "Mentira" is said of what came before it, however long the speaker waits.
        if (next->start_ns - touched.back().segment->end_ns >= NEAR && !opening_phrase(text, REFUTATIONS))
            return;
        const TranscriptSegment& last = *touched.back().segment;
        const auto beyond = std::find_if(next + 1, segments.end(), has_words);
        const std::string_view later = beyond == segments.end() ? "" : std::string_view(beyond->text);
        const double odds = odds_of_misleading({Neighbour::NEXT, last.text, next->text, later});
        // "Mire que tenga ranura. Si pone «retard», ni se le ocurra": what limits it may come after the next.
        const bool may_mislead =
            odds > DOUBT || (!later.empty() && odds_of_misleading({Neighbour::NEXT, last.text, later}) > 0);
        const bool loses_figures =
            contains_phrase(said, RELATIVE_EFFECTS) && contains_phrase(text, ABSOLUTE_DATA);
        if (const auto marker = opening_phrase(text, NUANCE_OPENINGS))
            add(CONDITION, range_of(*next), true,
                fmt::format(
                    "La frase siguiente matiza lo dicho («{}…») y queda fuera del clip: {}. Inclúyela para "
                    "no cambiar el mensaje.",
                    *marker, quote(next->text)));
        else if (asks(last.text) && touched.back().is_whole)
            add("UNFINISHED_ENDING", range_of(last), false,
                fmt::format("El clip termina con una pregunta y deja fuera lo que la contesta: {}.",
                            quote(next->text)));
        else if (denies(text, last.text, odds))
            add(NEGATION, range_of(*next), true,
                fmt::format("La frase siguiente niega lo dicho y queda fuera del clip: {}. Inclúyela para no "
                            "cambiar el mensaje.",
                            quote(next->text)));
        else if (contains_phrase(plain_sentence(last.text), REPORTED_SPEECH))
            add("UNFINISHED_ENDING", range_of(last), false,
                fmt::format("El clip termina con lo que dicen otros. Lee lo que viene después: {}.",
                            quote(next->text)));
        else if (may_mislead && !loses_figures)
            add(CONDITION, range_of(*next), false,
                fmt::format("El clip termina en {} y deja fuera lo que parece negarlo o limitarlo: {}.",
                            quote(last.text),
                            quote(misleads({Neighbour::NEXT, last.text, next->text})
                                      ? next->text
                                      : fmt::format("{} {}", next->text, later))));
        if (loses_figures)
            add(RISK, range_of(*next), true,
                fmt::format("El clip da un efecto relativo y deja fuera la frase con el dato absoluto o su "
                            "incertidumbre: {}.",
                            quote(next->text)));
    }

    void check_ending()
    {
        const TranscriptSegment& last = *touched.back().segment;
        if (touched.back().is_whole && !is_closed(segments, touched.back().index))
            add("UNFINISHED_ENDING", range_of(last), false,
                fmt::format("El clip termina en una frase que no parece cerrada: {}.", quote(last.text)));
    }

    void check_opening()
    {
        const auto start = segments.begin() + static_cast<std::ptrdiff_t>(touched.front().index);
        const auto previous = std::find_if(std::make_reverse_iterator(start), segments.rend(), has_words);
        if (previous == segments.rend())
            return;
        const std::string text = plain_sentence(start->text);
        if (const auto conclusion = opening_phrase(text, CONCLUSION_OPENINGS))
            add("ORPHAN_CONCLUSION", range_of(*start), true,
                fmt::format(
                    "El clip empieza con una conclusión («{}…») sin la explicación que la sostiene: {}.",
                    *conclusion, quote(start->text)));
        else if (const auto nuance = opening_phrase(text, NUANCE_OPENINGS))
            add(CONDITION, range_of(*start), true,
                fmt::format("El clip empieza con un matiz («{}…») de algo que queda fuera: {}.", *nuance,
                            quote(start->text)));
        else if (const auto reference = opening_phrase(text, REFERENCE_OPENINGS);
                 reference && !asks(start->text))
            add("ORPHAN_REFERENCE", range_of(*start), false,
                fmt::format(
                    "El clip empieza remitiendo a algo anterior («{}…»): {}. Comprueba que se entienda solo.",
                    *reference, quote(start->text)));
        else if (start->start_ns - previous->end_ns < NEAR && touched.front().is_whole &&
                 (asks(previous->text) || misleads({Neighbour::PREVIOUS, start->text, previous->text}))) {
            if (asks(previous->text))
                add("ORPHAN_REFERENCE", range_of(*start), false,
                    fmt::format("El clip empieza con la respuesta a una pregunta que queda fuera: {}.",
                                quote(previous->text)));
            else
                add("ORPHAN_REFERENCE", range_of(*start), false,
                    fmt::format(
                        "La frase anterior dice de quién, de qué o por qué se habla así, y queda fuera: {}.",
                        quote(previous->text)));
        }

        if (start->start_ns - previous->end_ns < NEAR && contains_phrase(said, RELATIVE_EFFECTS) &&
            contains_phrase(plain_sentence(previous->text), ABSOLUTE_DATA) &&
            !contains_phrase(said, ABSOLUTE_DATA))
            add(RISK, range_of(*previous), true,
                fmt::format(
                    "El clip da un efecto relativo y deja fuera la frase anterior con el dato absoluto: {}.",
                    quote(previous->text)));
    }

    void check_inner_cuts()
    {
        for (const TimeRange& cut : removed) {
            if (!ranges::overlap(cut, clip))
                continue;
            for (const TouchedSegment& shown : touched) {
                // Of a long talk with all its silences cut, each cut concerns one or two sentences.
                const auto& words = shown.segment->words;
                if (words.front().start_ns >= cut.end_ns || words.back().end_ns < cut.start_ns)
                    continue;
                const ShownSentence sentence(*shown.segment, clip, removed);
                const std::string gone = sentence.removed_by(cut);
                if (gone.empty())
                    continue;
                if (sentence.goes_whole())
                    check_whole_cut(shown, cut);
                else if (const auto loss = sentence.loss_by(cut))
                    add(loss->rule, cut, true,
                        fmt::format("Un corte interno elimina {} («{}») de la frase {}. Deshaz ese corte o "
                                    "elimina la "
                                    "frase entera.",
                                    loss->kind, gone, quote(shown.segment->text)));
                else if (tells_something(gone) && !only_fills(gone) && !sentence.says_again(cut) &&
                         !sentence.takes_aside(cut) && !sentence.takes_slip(cut))
                    add("CUT_MID_SENTENCE", cut, false,
                        fmt::format("Un corte interno quita «{}» de la frase {}. Lee lo que queda: ¿dice lo "
                                    "mismo?",
                                    gone, quote(shown.segment->text)));
            }
        }
    }

    // "Muy" doesn't; "como mucho" does.
    static bool tells_something(const std::string& text)
    {
        const auto words = plain_words(text);
        return words.size() > 1 || std::ranges::none_of(words, is_stop_word);
    }

    // The next one in that direction that stays.
    const TranscriptSegment* neighbour(const TouchedSegment& sentence, std::ptrdiff_t step) const
    {
        auto index = &sentence - touched.data() + step;
        for (; index >= 0 && index < std::ssize(touched); index += step)
            if (const TouchedSegment& other = touched[static_cast<std::size_t>(index)];
                !ShownSentence(*other.segment, clip, removed).goes_whole())
                return other.segment;
        return nullptr;
    }

    // What takes back, limits or answers the sentence before it can't leave that one behind.
    void check_whole_cut(const TouchedSegment& gone, const TimeRange& cut)
    {
        const std::string text = plain_sentence(gone.segment->text);
        const TranscriptSegment* before = neighbour(gone, -1);
        const TranscriptSegment* next = neighbour(gone, 1);
        if (only_fills(text) || (next && is_said_in(text, next->text)) ||
            (before && is_said_in(text, before->text)))
            return;
        const auto tell = [&](std::string_view rule, bool blocking, std::string_view what) {
            add(rule, cut, blocking,
                fmt::format("El corte elimina la frase que {}: {}.", what, quote(gone.segment->text)));
        };
        if (before && before + 1 == gone.segment) {
            if (opening_phrase(text, NUANCE_OPENINGS))
                return tell(CONDITION, true, "matiza la anterior, que se queda");
            if (asks(before->text))
                return contains_phrase(text, NEGATIONS)
                           ? tell(NEGATION, true, "responde que no a la pregunta anterior, que se queda")
                           : tell(CONDITION, false, "responde a la pregunta anterior, que se queda");
            const double odds =
                odds_of_misleading({Neighbour::NEXT, before->text, gone.segment->text, text_behind(gone)});
            if (denies(text, before->text, odds))
                return tell(NEGATION, true, "niega la anterior, que se queda");
            if (contains_phrase(plain_sentence(before->text), REPORTED_SPEECH))
                return tell(NEGATION, false, "responde a lo que dicen otros, que se queda");
            if (odds > DOUBT)
                return tell("ORPHAN_REFERENCE", false,
                            fmt::format("parece negar o limitar la anterior, que se queda ({})",
                                        quote(before->text)));
        }
        if (next && next - 1 == gone.segment &&
            misleads({Neighbour::PREVIOUS, next->text, gone.segment->text}))
            tell("ORPHAN_REFERENCE", false, "la siguiente contesta o da por dicha");
    }

    // "Es un mito." takes back what is told before it, unless that was a denial itself.
    static bool denies(std::string_view text, std::string_view before, double odds)
    {
        // "No, siéntese aquí" begins like a denial too.
        constexpr double CLEARLY = 0.5;
        constexpr std::ptrdiff_t SHORT = 5;
        const bool says_only_that = std::ranges::count(text, ' ') < SHORT;
        return (opening_phrase(text, REFUTATIONS) &&
                (odds > CLEARLY ||
                 (says_only_that && !contains_phrase(plain_sentence(before), NEGATIONS)))) ||
               (opening_phrase(text, DENIAL_OPENINGS) && odds > CLEARLY);
    }

    // Of the sentence behind it, if that one goes too.
    std::string_view text_behind(const TouchedSegment& gone) const
    {
        const TouchedSegment* const behind = &gone + 1;
        const bool goes_too = behind != touched.data() + touched.size() &&
                              ShownSentence(*behind->segment, clip, removed).goes_whole();
        return goes_too ? std::string_view(behind->segment->text) : "";
    }

    // Most of its words, and neither another figure nor a denial.
    static bool is_said_in(std::string_view text, std::string_view other)
    {
        const auto words = plain_words(text);
        const auto others = plain_words(other);
        const auto is_there = [&](const std::string& word) {
            return std::ranges::any_of(others,
                                       [&](const std::string& known) { return similar_words(word, known); });
        };
        return std::ranges::count_if(words, is_there) * 10 >= std::ssize(words) * 6 &&
               std::ranges::all_of(words, [&](const std::string& word) {
                   return is_there(word) || !(is_number(word) || is_one_of(word, NEGATIONS));
               });
    }

    static bool has_words(const TranscriptSegment& segment) { return !segment.words.empty(); }

    const Segments segments;
    const TimeRange& clip;
    const std::vector<TimeRange>& removed;
    const std::vector<TouchedSegment> touched;
    std::string said;
    EditorialSafety safety;
};

}

bool lies_in(const Word& word, const TimeRange& range)
{
    return ranges::contains(range, ranges::midpoint({word.start_ns, word.end_ns}));
}

std::vector<TouchedSegment> touched_segments(const Segments& segments, const TimeRange& range)
{
    std::vector<TouchedSegment> touched;
    for (std::size_t index = 0; index < segments.size(); ++index) {
        const auto& words = segments[index].words;
        // They stand in the order of time, and most sentences of a talk are far away.
        if (words.empty() || words.front().start_ns >= range.end_ns || words.back().end_ns < range.start_ns)
            continue;
        const auto inside = static_cast<std::size_t>(
            std::ranges::count_if(words, [&](const Word& word) { return lies_in(word, range); }));
        if (inside > 0)
            touched.push_back({&segments[index], index, inside == words.size()});
    }
    return touched;
}

EditorialSafety check_safety(const Segments& segments, const TimeRange& range,
                             const std::vector<TimeRange>& removed)
{
    return SafetyCheck(heard_around(segments, range), range, removed).check();
}

}
