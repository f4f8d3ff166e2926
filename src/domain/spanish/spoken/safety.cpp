#include "domain/spanish/spoken/safety.h"

#include "core/text.h"
#include "domain/spanish/spoken/fillers.h"
#include "domain/spanish/spoken/neighbours.h"
#include "domain/spanish/spoken/pauses.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/spoken_text.h"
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

// "Dos" and "tres" too, which is_number leaves out.
bool counts(std::string_view folded)
{
    return is_number(folded) || (folded != "uno" && is_one_of(folded, NUMBER_WORDS));
}

std::optional<Loss> loss_of_word(std::string_view word)
{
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

    // What the rest of the sentence can do without: "bueno, pues nada", or what was said just before.
    bool takes_aside(const TimeRange& range) const
    {
        const std::string gone = removed_by(range);
        const std::string before = left_before(range);
        return (!before.empty() && only_repeats(plain_words(gone), plain_words(before))) ||
               (stands_apart(range) && only_fills(gone));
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
        return is_taken_back && (first->said == next->said || (counts(first->said) && counts(next->said)));
    }

    // "[No es] verdad", "[no lo] mezcles": what was denied stays and is said.
    bool frees_denied(const TimeRange& range) const
    {
        constexpr std::ptrdiff_t FEW = 4;
        const auto is_inside = [&](const ShownWord& shown) { return lies_in(*shown.word, range); };
        const auto first = std::ranges::find_if(words, is_inside);
        const auto next = std::find_if_not(first, words.end(), is_inside);
        // "Catorce, no, perdón, doce" is a slip.
        if (next == words.end() || next - first > FEW ||
            removed_by(range).find_first_of(",.;:?!") != std::string::npos)
            return false;
        const auto denial =
            std::find_if(std::make_reverse_iterator(next), std::make_reverse_iterator(first),
                         [](const ShownWord& shown) { return is_one_of(shown.said, NEGATIONS); });
        return denial != std::make_reverse_iterator(first) &&
               std::all_of(std::make_reverse_iterator(next), denial, [](const ShownWord& shown) {
                   return is_stop_word(shown.said) && shown.word->text != "sé";
               });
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

// What of a sentence the clip shows is in time before, in and behind a cut, without what other cuts take.
class CutTalk
{
public:
    CutTalk(const TimeRange& cut, const std::vector<TimeRange>& removed) : cut(cut), removed(removed) {}

    void add(const TranscriptSegment& segment, const TimeRange& clip)
    {
        std::vector<std::string_view> parts[3];
        for (const Word& word : segment.words) {
            if (!lies_in(word, clip))
                continue;
            const bool goes = lies_in(word, cut);
            if (!goes &&
                std::ranges::any_of(removed, [&](const auto& range) { return lies_in(word, range); }))
                continue;
            parts[goes ? 1 : word.start_ns < cut.start_ns ? 0 : 2].push_back(word.text);
        }
        if (!parts[1].empty()) {
            omission.begins_sentence = omission.stretch.empty() ? parts[0].empty() : omission.begins_sentence;
            omission.ends_sentence = parts[2].empty();
        }
        for (const auto& [part, sentences] :
             {std::pair(&parts[0], &omission.before), std::pair(&parts[1], &omission.stretch),
              std::pair(&parts[2], &omission.after)})
            if (!part->empty())
                sentences->push_back(text::join(*part, " "));
    }

    Omission omission;

private:
    const TimeRange& cut;
    const std::vector<TimeRange>& removed;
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
            check_around();
            for (const TimeRange& cut : removed)
                check_cut(cut);
        }
        safety.passed = std::ranges::none_of(safety.issues, &SafetyIssue::blocking);
        return std::move(safety);
    }

    std::vector<Omission> omissions() const
    {
        std::vector<Omission> found;
        if (touched.empty())
            return found;
        if (Omission around = left_around(); !around.before.empty() || !around.after.empty())
            found.push_back(std::move(around));
        for (const TimeRange& cut : removed)
            if (Omission omission = taken_by(cut); !omission.stretch.empty())
                found.push_back(std::move(omission));
        return found;
    }

private:
    // Odds from which on the user is told, and from which on a rule may block: nobody reads warnings that
    // come all the time.
    static constexpr double TELLS_OF_CLIP = -0.1;
    static constexpr double TELLS_OF_CUT = -0.2;
    static constexpr double BLOCKS_CLIP = 0.3;
    static constexpr double BLOCKS_CUT = 1.6;
    // So many sentences before and behind a stretch are read.
    static constexpr std::size_t NEAREST = 2;

    void add(std::string_view rule, const TimeRange& range, bool blocking, std::string message)
    {
        safety.issues.push_back({std::string(rule), std::move(message), range, blocking});
    }

    // The sentences beside the clip, as far as they belong to it.
    Omission left_around() const
    {
        Omission omission = {.kind = Omission::Kind::CLIP};
        std::int64_t start = touched.front().segment->start_ns;
        for (std::size_t at = touched.front().index; at-- > 0 && omission.before.size() < NEAREST;)
            if (has_words(segments[at])) {
                if (start - segments[at].end_ns >= NEAR)
                    break;
                start = segments[at].start_ns;
                omission.before.insert(omission.before.begin(), segments[at].text);
            }
        for (const TouchedSegment& shown : touched)
            omission.stretch.push_back(shown.segment->text);
        keep_ends(omission.stretch);
        std::int64_t end = touched.back().segment->end_ns;
        for (std::size_t at = touched.back().index + 1;
             at < segments.size() && omission.after.size() < NEAREST; ++at)
            if (has_words(segments[at])) {
                if (segments[at].start_ns - end >= NEAR)
                    break;
                end = segments[at].end_ns;
                omission.after.push_back(segments[at].text);
            }
        return omission;
    }

    // What is far from both ends has little to do with what stands around.
    static void keep_ends(std::vector<std::string>& sentences)
    {
        constexpr std::ptrdiff_t EACH = 2;
        if (std::ssize(sentences) > 2 * EACH)
            sentences.erase(sentences.begin() + EACH, sentences.end() - EACH);
    }

    // Of a talk without full stops, a sentence is as long as the speaker's breath. What of it is far from the
    // cut has as little to do with it as another sentence.
    static void keep_nearest(Omission& omission)
    {
        constexpr std::ptrdiff_t LONG = 20;
        constexpr std::ptrdiff_t NEAR_WORDS = 12;
        const auto shorten = [](std::vector<std::string>& sentences, bool is_end) {
            if (sentences.empty())
                return;
            const std::string& text = is_end ? sentences.back() : sentences.front();
            const auto words = text::split_white_space(text);
            if (text.find_first_of(".,;:?!") == text.npos && std::ssize(words) > LONG)
                sentences = {is_end ? text::join({words.end() - NEAR_WORDS, words.end()}, " ")
                                    : text::join({words.begin(), words.begin() + NEAR_WORDS}, " ")};
        };
        shorten(omission.before, true);
        shorten(omission.after, false);
    }

    Omission taken_by(const TimeRange& cut) const
    {
        CutTalk talk(cut, removed);
        if (!ranges::overlap(cut, clip))
            return talk.omission;
        const auto is_behind = [&](const TouchedSegment& shown) {
            return shown.segment->end_ns > cut.start_ns;
        };
        const auto first = std::ranges::find_if(touched, is_behind);
        auto start = first - std::min<std::ptrdiff_t>(NEAREST, first - touched.begin());
        for (; start != touched.end() && talk.omission.after.size() < NEAREST; ++start)
            talk.add(*start->segment, clip);
        keep_ends(talk.omission.stretch);
        keep_nearest(talk.omission);
        return talk.omission;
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

    void check_around()
    {
        const Omission around = left_around();
        const double odds = around.before.empty() && around.after.empty() ? -1 : odds_of_misleading(around);
        const std::size_t known = safety.issues.size();
        check_following(odds);
        check_ending();
        check_opening(odds);
        if (odds > TELLS_OF_CLIP && safety.issues.size() == known)
            tell_what_is_missed(around);
    }

    // Where no rule knows why: the side without which the rest looks most harmless.
    void tell_what_is_missed(const Omission& around)
    {
        const auto odds_without = [&](std::vector<std::string> Omission::*side) {
            Omission rest = around;
            (rest.*side).clear();
            return odds_of_misleading(rest);
        };
        const bool misses_next =
            around.before.empty() ||
            (!around.after.empty() && odds_without(&Omission::after) < odds_without(&Omission::before));
        if (misses_next)
            add(CONDITION, range_of(*touched.back().segment), false,
                fmt::format("El clip termina en {} y deja fuera lo que parece negarlo o limitarlo: {}.",
                            quote(touched.back().segment->text), quote(most_missed(around))));
        else
            add("ORPHAN_REFERENCE", range_of(*touched.front().segment), false,
                fmt::format(
                    "La frase anterior dice de quién, de qué o por qué se habla así, y queda fuera: {}.",
                    quote(around.before.back())));
    }

    // Up to the sentence without which the rest looks most harmless, since it may speak of one in between.
    static std::string most_missed(const Omission& around)
    {
        const auto odds_without = [&](const std::string& sentence) {
            Omission rest = around;
            rest.after.erase(rest.after.begin() + (&sentence - around.after.data()));
            return odds_of_misleading(rest);
        };
        const auto missed = std::ranges::min_element(around.after, {}, odds_without);
        return joined({around.after.begin(), missed + 1});
    }

    void check_following(double odds)
    {
        const auto next =
            std::find_if(segments.begin() + static_cast<std::ptrdiff_t>(touched.back().index) + 1,
                         segments.end(), has_words);
        if (next == segments.end())
            return;
        const std::string text = plain_sentence(next->text);
        const TranscriptSegment& last = *touched.back().segment;
        // "Mentira" is said of what came before it, however long the speaker waits.
        if (refutes(text, last.text))
            return add(NEGATION, range_of(*next), true,
                       fmt::format("La frase siguiente niega lo dicho y queda fuera del clip: {}. Inclúyela "
                                   "para no cambiar el mensaje.",
                                   quote(next->text)));
        if (next->start_ns - last.end_ns >= NEAR)
            return;
        if (contains_phrase(said, RELATIVE_EFFECTS) && contains_phrase(text, ABSOLUTE_DATA))
            return add(RISK, range_of(*next), true,
                       fmt::format("El clip da un efecto relativo y deja fuera la frase con el dato absoluto "
                                   "o su incertidumbre: {}.",
                                   quote(next->text)));
        if (odds <= TELLS_OF_CLIP)
            return;
        const bool may_block = odds > BLOCKS_CLIP;
        if (const auto marker = opening_phrase(text, NUANCE_OPENINGS))
            add(CONDITION, range_of(*next), may_block,
                fmt::format(
                    "La frase siguiente matiza lo dicho («{}…») y queda fuera del clip: {}. Inclúyela para "
                    "no cambiar el mensaje.",
                    *marker, quote(next->text)));
        else if (asks(last.text) && touched.back().is_whole)
            add("UNFINISHED_ENDING", range_of(last), false,
                fmt::format("El clip termina con una pregunta y deja fuera lo que la contesta: {}.",
                            quote(next->text)));
        else if (opening_phrase(text, REFUTATIONS) || opening_phrase(text, DENIAL_OPENINGS))
            add(NEGATION, range_of(*next), may_block,
                fmt::format("La frase siguiente niega lo dicho y queda fuera del clip: {}. Inclúyela para no "
                            "cambiar el mensaje.",
                            quote(next->text)));
        else if (contains_phrase(plain_sentence(last.text), REPORTED_SPEECH))
            add("UNFINISHED_ENDING", range_of(last), false,
                fmt::format("El clip termina con lo que dicen otros. Lee lo que viene después: {}.",
                            quote(next->text)));
    }

    void check_ending()
    {
        const TranscriptSegment& last = *touched.back().segment;
        if (touched.back().is_whole && !is_closed(segments, touched.back().index))
            add("UNFINISHED_ENDING", range_of(last), false,
                fmt::format("El clip termina en una frase que no parece cerrada: {}.", quote(last.text)));
    }

    void check_opening(double odds)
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
        if (start->start_ns - previous->end_ns >= NEAR)
            return;
        // "Nunca." says nothing without its question.
        constexpr std::ptrdiff_t SHORT = 4;
        if (asks(previous->text) && (odds > TELLS_OF_CLIP || std::ranges::count(text, ' ') < SHORT))
            add("ORPHAN_REFERENCE", range_of(*start), false,
                fmt::format("El clip empieza con la respuesta a una pregunta que queda fuera: {}.",
                            quote(previous->text)));
        if (contains_phrase(said, RELATIVE_EFFECTS) &&
            contains_phrase(plain_sentence(previous->text), ABSOLUTE_DATA) &&
            !contains_phrase(said, ABSOLUTE_DATA))
            add(RISK, range_of(*previous), true,
                fmt::format(
                    "El clip da un efecto relativo y deja fuera la frase anterior con el dato absoluto: {}.",
                    quote(previous->text)));
    }

    void check_cut(const TimeRange& cut)
    {
        if (!ranges::overlap(cut, clip))
            return;
        std::optional<Reason> gravest;
        for (const TouchedSegment& shown : touched) {
            // Of a long talk with all its silences cut, each cut concerns one or two sentences.
            const auto& words = shown.segment->words;
            if (words.front().start_ns >= cut.end_ns || words.back().end_ns < cut.start_ns)
                continue;
            const ShownSentence sentence(*shown.segment, clip, removed);
            if (sentence.removed_by(cut).empty())
                continue;
            auto reason =
                sentence.goes_whole() ? reason_of_whole(shown) : reason_of_part(sentence, shown, cut);
            if (reason && sentence.goes_whole())
                reason->is_always_told = warns_some(plain_sentence(shown.segment->text)) ||
                                         sends_for_help(plain_sentence(shown.segment->text));
            if (reason && (!gravest || reason->weight > gravest->weight))
                gravest = std::move(reason);
        }
        if (!gravest)
            return;
        const Omission omission = taken_by(cut);
        const double odds = odds_of_misleading(omission);
        // Of "solo si duele" little can be told, and of a mere "no" or a lost figure nothing.
        constexpr std::size_t SHORT = 4;
        constexpr double HARMLESS = -0.7;
        const std::size_t length = plain_words(joined(omission.stretch)).size();
        if (gravest->weight == Weight::GRAVE &&
            (length == 1 || (length <= SHORT && (odds > HARMLESS || gravest->rule == RISK))))
            gravest->weight = Weight::CERTAIN;
        const bool is_certain = gravest->weight == Weight::CERTAIN;
        if (is_certain || gravest->is_always_told || odds > TELLS_OF_CUT)
            add(gravest->rule, cut, is_certain || (gravest->weight == Weight::GRAVE && odds > BLOCKS_CUT),
                std::move(gravest->message));
    }

    // Whether it only may block, or must whatever else speaks for the cut.
    enum class Weight { LIGHT, GRAVE, CERTAIN };

    // What a cut does to a sentence, if it does mislead.
    struct Reason {
        std::string_view rule;
        Weight weight = Weight::LIGHT;
        std::string message;
        // However harmless the rest looks without it.
        bool is_always_told = false;
    };

    // "Dale paracetamol [si tienes fiebre]": what stays is said of everybody. Longer ones may be asides.
    static bool is_mere_condition(std::string_view gone)
    {
        constexpr std::string_view LIMITING[] = {"si", "solo", "salvo", "excepto", "unicamente"};
        constexpr std::size_t FEW = 6;
        const std::string said = plain_sentence(gone);
        return opening_phrase(said, LIMITING) && plain_words(said).size() <= FEW &&
               gone.find(',') >= gone.size() - 1;
    }

    // "Ayuda [pero no sustituye a ninguna medicina]".
    static bool limits_by_denial(std::string_view said)
    {
        return opening_phrase(said, NUANCE_OPENINGS) && contains_phrase(said, NEGATIONS);
    }

    static std::optional<Reason> reason_of_part(const ShownSentence& sentence, const TouchedSegment& shown,
                                                const TimeRange& cut)
    {
        const std::string gone = sentence.removed_by(cut);
        if (const auto loss = sentence.loss_by(cut)) {
            const std::string said = plain_sentence(gone);
            const bool is_call = tells_whom_to_call(said);
            const bool is_certain = is_call || (loss->rule == NEGATION && sentence.frees_denied(cut));
            return Reason{is_call ? CONDITION : loss->rule, is_certain ? Weight::CERTAIN : Weight::GRAVE,
                          fmt::format("Un corte interno elimina {} («{}») de la frase {}. Deshaz ese corte o "
                                      "elimina la frase entera.",
                                      is_call ? "a quién llamar" : loss->kind, gone,
                                      quote(shown.segment->text)),
                          is_mere_condition(gone) || concerns_some(said) || limits_by_denial(said)};
        }
        if (!tells_something(gone) || only_fills(gone) || sentence.says_again(cut) ||
            sentence.takes_aside(cut) || sentence.takes_slip(cut))
            return {};
        return Reason{"CUT_MID_SENTENCE", Weight::LIGHT,
                      fmt::format("Un corte interno quita «{}» de la frase {}. Lee lo que queda: ¿dice lo "
                                  "mismo?",
                                  gone, quote(shown.segment->text))};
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
    std::optional<Reason> reason_of_whole(const TouchedSegment& gone) const
    {
        const std::string text = plain_sentence(gone.segment->text);
        const TranscriptSegment* before = neighbour(gone, -1);
        const TranscriptSegment* next = neighbour(gone, 1);
        if ((!before && !next) || only_fills(text) || (next && is_said_in(text, next->text)) ||
            (before && is_said_in(text, before->text)))
            return {};
        const auto reason = [&](std::string_view rule, Weight weight, std::string_view what) {
            return Reason{
                rule, weight,
                fmt::format("El corte elimina la frase que {}: {}.", what, quote(gone.segment->text))};
        };
        const bool follows = before && before + 1 == gone.segment;
        if (follows) {
            if (refutes(text, before->text))
                return reason(NEGATION, Weight::CERTAIN,
                              asks(before->text) ? "responde que no a la pregunta anterior, que se queda"
                                                 : "niega la anterior, que se queda");
            if (opening_phrase(text, NUANCE_OPENINGS))
                return reason(CONDITION, Weight::GRAVE, "matiza la anterior, que se queda");
            if (asks(before->text))
                return contains_phrase(text, NEGATIONS)
                           ? reason(NEGATION, Weight::GRAVE,
                                    "responde que no a la pregunta anterior, que se queda")
                           : reason(CONDITION, Weight::LIGHT,
                                    "responde a la pregunta anterior, que se queda");
        }
        if (warns(text))
            return reason(CONDITION, Weight::GRAVE, "dice con qué tener cuidado o cuándo pedir ayuda");
        if (follows && (opening_phrase(text, REFUTATIONS) || opening_phrase(text, DENIAL_OPENINGS)))
            return reason(NEGATION, Weight::GRAVE, "niega la anterior, que se queda");
        if (follows && contains_phrase(plain_sentence(before->text), REPORTED_SPEECH))
            return reason(NEGATION, Weight::LIGHT, "responde a lo que dicen otros, que se queda");
        const bool leads_on = next && next - 1 == gone.segment;
        if (leads_on && misleads({Neighbour::PREVIOUS, next->text, gone.segment->text}))
            return reason("ORPHAN_REFERENCE", Weight::LIGHT, "la siguiente contesta o da por dicha");
        if (follows && speak_of_one_thing(text, before->text))
            return reason(
                "ORPHAN_REFERENCE", Weight::LIGHT,
                fmt::format("parece negar o limitar la anterior, que se queda ({})", quote(before->text)));
        if (leads_on && speak_of_one_thing(text, next->text))
            return reason("ORPHAN_REFERENCE", Weight::LIGHT,
                          fmt::format("parece decir de quién, de qué o por qué habla la siguiente ({})",
                                      quote(next->text)));
        if (follows || leads_on)
            return reason("ORPHAN_REFERENCE", Weight::LIGHT, "parece hacer falta para entender el resto");
        return {};
    }

    // "Si estás embarazada, con guantes.", "Pero si tienes fiebre, espera."
    static bool warns_some(std::string_view text)
    {
        return text::has_phrase(text, "si") && (warns(text) || warns(text.substr(text.find(' ') + 1)));
    }

    // "Es un mito." takes back what is told before it, unless that was a denial itself. So does "Pues eso es
    // mentira."
    static bool refutes(std::string_view text, std::string_view before)
    {
        constexpr std::ptrdiff_t SHORT = 5;
        constexpr std::string_view LEADING[] = {"pues", "pero", "bueno", "y", "eso", "esto"};
        const bool is_short = std::ranges::count(text, ' ') < SHORT;
        while (!opening_phrase(text, REFUTATIONS)) {
            const auto leading = opening_phrase(text, LEADING);
            if (!is_short || !leading || leading->size() == text.size())
                return false;
            text.remove_prefix(leading->size() + 1);
        }
        return is_short && !contains_phrase(plain_sentence(before), NEGATIONS);
    }

    static bool speak_of_one_thing(std::string_view text, std::string_view other)
    {
        const auto words = plain_words(text);
        const auto others = plain_words(other);
        return std::ranges::any_of(words, [&](const std::string& word) {
            return !is_stop_word(word) && std::ranges::any_of(others, [&](const std::string& known) {
                return similar_words(word, known);
            });
        });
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

std::vector<Omission> find_omissions(const Segments& segments, const TimeRange& range,
                                     const std::vector<TimeRange>& removed)
{
    return SafetyCheck(heard_around(segments, range), range, removed).omissions();
}

EditorialSafety check_safety(const Segments& segments, const TimeRange& range,
                             const std::vector<TimeRange>& removed)
{
    return SafetyCheck(heard_around(segments, range), range, removed).check();
}

}
