/*
 * Judges whether a clip still says what the speaker meant, and lists what the user is told and
 * what blocks the clip. Sentences parted at the edges come first, then what lies around the clip,
 * then each cut inside it. Phrase tables find the kind of loss, and the odds of misleading decide
 * whether the softer rules speak up or block. All checks add to one list, and the clip passes if
 * nothing in that list blocks.
 */
#include "domain/spanish/spoken/safety.h"

#include "core/text.h"
#include "domain/spanish/spoken/cut_reasons.h"
#include "domain/spanish/spoken/left_out.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/shown_sentence.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

// Odds from which on the user is told, and from which on a rule may block: nobody reads warnings that come
// all the time.
constexpr double TELLS_OF_CLIP = -0.1;
constexpr double TELLS_OF_CUT = -0.2;
// Holds for a nuance or a denial in the next sentence; the other rules for what lies around the
// clip block at any odds or not at all.
constexpr double BLOCKS_CLIP = 0.3;
// Holds for grave reasons only: at odds of 1 such a cut is told but passes, at 2 it blocks.
constexpr double BLOCKS_CUT = 1.6;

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

bool has_words(const TranscriptSegment& segment)
{
    return !segment.words.empty();
}

// For one check only, since check moves the result out.
class SafetyCheck
{
public:
    explicit SafetyCheck(const ShownClip& clip) : clip(clip)
    {
        std::vector<std::string_view> texts;
        for (const TouchedSegment& shown : clip.touched)
            texts.push_back(shown.segment->text);
        // Made of whole segments, even where the clip shows only a part of one.
        said = plain_sentence(text::join(texts, " "));
    }

    EditorialSafety check()
    {
        // The other checks take the first and the last touched segment, so there must be one. An
        // empty clip is told of but passes, as the issue doesn't block.
        if (clip.touched.empty()) {
            add("EMPTY_CLIP", clip.range, false,
                "El intervalo no contiene ninguna palabra transcrita: no puede comprobarse su sentido.");
        } else {
            check_parted();
            check_around();
            for (const TimeRange& cut : clip.removed)
                check_cut(cut);
        }
        safety.passed = std::ranges::none_of(safety.issues, &SafetyIssue::blocking);
        return std::move(safety);
    }

private:
    void add(std::string_view rule, const TimeRange& range, bool blocking, std::string message)
    {
        safety.issues.push_back({std::string(rule), std::move(message), range, blocking});
    }

    // Blocks if loss_of finds something in the parted sentence, and else only points it out. The
    // words of the whole segment are looked at, on whichever side of the edge they lie.
    void check_parted()
    {
        for (const TouchedSegment& shown : clip.touched) {
            if (shown.is_whole)
                continue;
            const TranscriptSegment& segment = *shown.segment;
            if (const auto loss = loss_of(word_text(segment)))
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
        const Omission around = left_around(clip);
        // With nothing left out on either side the odds are set to -1, below TELLS_OF_CLIP, so
        // that the rules which depend on them stay silent.
        const double odds = around.before.empty() && around.after.empty() ? -1 : odds_of_misleading(around);
        // Counted after the parted sentences, so those don't hold back the general warning; an
        // issue from the three checks that follow does.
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
        // Clears one side in a copy and asks again: the lower the odds then, the more that side is
        // missed.
        const auto odds_without = [&](std::vector<std::string> Omission::*side) {
            Omission rest = around;
            (rest.*side).clear();
            return odds_of_misleading(rest);
        };
        // With odds of -0.4 without what follows and 0.1 without what came before, what follows is
        // named. A tie goes to the sentence before. One side at least has text, or the odds would
        // have been -1.
        const bool misses_next =
            around.before.empty() ||
            (!around.after.empty() && odds_without(&Omission::after) < odds_without(&Omission::before));
        if (misses_next)
            add(CONDITION, range_of(*clip.touched.back().segment), false,
                fmt::format("El clip termina en {} y deja fuera lo que parece negarlo o limitarlo: {}.",
                            quote(clip.touched.back().segment->text), quote(most_missed(around))));
        else
            add("ORPHAN_REFERENCE", range_of(*clip.touched.front().segment), false,
                fmt::format(
                    "La frase anterior dice de quién, de qué o por qué se habla así, y queda fuera: {}.",
                    quote(around.before.back())));
    }

    // Up to the sentence without which the rest looks most harmless, since it may speak of one in between.
    static std::string most_missed(const Omission& around)
    {
        // Finds the index from the address, so it must be given an element of around.after itself
        // and not a copy.
        const auto odds_without = [&](const std::string& sentence) {
            Omission rest = around;
            rest.after.erase(rest.after.begin() + (&sentence - around.after.data()));
            return odds_of_misleading(rest);
        };
        // Needs at least one sentence. If the odds are lowest without the second of three, the
        // first two are quoted; among equals the earliest counts.
        const auto missed = std::ranges::min_element(around.after, {}, odds_without);
        return joined({around.after.begin(), missed + 1});
    }

    // A refutation blocks after any pause, a missing absolute figure only if the next sentence
    // comes soon, and both at any odds. The rest needs odds above TELLS_OF_CLIP, and there only
    // the first rule that fits is told, so their order matters.
    void check_following(double odds)
    {
        const auto next =
            std::find_if(clip.sentences.begin() + static_cast<std::ptrdiff_t>(clip.touched.back().index) + 1,
                         clip.sentences.end(), has_words);
        if (next == clip.sentences.end())
            return;
        const std::string text = plain_sentence(next->text);
        const TranscriptSegment& last = *clip.touched.back().segment;
        // "Mentira" is said of what came before it, however long the speaker waits.
        if (refutes(text, plain_sentence(last.text)))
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
        // Above -0.1 and up to 0.3 a nuance or a denial is only told, beyond that it blocks. An
        // open question and reported speech never block.
        const bool may_block = odds > BLOCKS_CLIP;
        if (const auto marker = opening_phrase(text, NUANCE_OPENINGS))
            add(CONDITION, range_of(*next), may_block,
                fmt::format(
                    "La frase siguiente matiza lo dicho («{}…») y queda fuera del clip: {}. Inclúyela para "
                    "no cambiar el mensaje.",
                    *marker, quote(next->text)));
        else if (asks(last.text) && clip.touched.back().is_whole)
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
        const TranscriptSegment& last = *clip.touched.back().segment;
        // A parted last sentence is left out here, as check_parted has told of it already.
        if (clip.touched.back().is_whole && !is_closed(clip.sentences, clip.touched.back().index))
            add("UNFINISHED_ENDING", range_of(last), false,
                fmt::format("El clip termina en una frase que no parece cerrada: {}.", quote(last.text)));
    }

    // The words with which the clip opens count after any pause and at any odds, and only the
    // first kind that fits is told. What the sentence before contributes counts only if it is
    // near.
    void check_opening(double odds)
    {
        const auto start = clip.sentences.begin() + static_cast<std::ptrdiff_t>(clip.touched.front().index);
        // The reversed iterator begins at the sentence before start. If nothing was spoken there,
        // the clip has lost nothing and may open as it likes.
        const auto previous =
            std::find_if(std::make_reverse_iterator(start), clip.sentences.rend(), has_words);
        if (previous == clip.sentences.rend())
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
        // Fewer than four spaces means four words at most: so short an answer is told at any odds,
        // a longer one only above TELLS_OF_CLIP.
        if (asks(previous->text) && (odds > TELLS_OF_CLIP || std::ranges::count(text, ' ') < SHORT))
            add("ORPHAN_REFERENCE", range_of(*start), false,
                fmt::format("El clip empieza con la respuesta a una pregunta que queda fuera: {}.",
                            quote(previous->text)));
        // An absolute figure anywhere in the touched sentences is enough to keep this rule silent.
        if (contains_phrase(said, RELATIVE_EFFECTS) &&
            contains_phrase(plain_sentence(previous->text), ABSOLUTE_DATA) &&
            !contains_phrase(said, ABSOLUTE_DATA))
            add(RISK, range_of(*previous), true,
                fmt::format(
                    "El clip da un efecto relativo y deja fuera la frase anterior con el dato absoluto: {}.",
                    quote(previous->text)));
    }

    // Without a reason nothing is told, however high the odds. A certain reason blocks by itself,
    // a grave one needs odds above BLOCKS_CUT, and any other is at most told.
    void check_cut(const TimeRange& cut)
    {
        auto reason = reason_against(cut, clip);
        if (!reason)
            return;
        const Omission omission = taken_by(cut, clip);
        const double odds = odds_of_misleading(omission);
        // Of "solo si duele" little can be told, and of a mere "no" or a lost figure nothing.
        constexpr std::size_t SHORT = 4;
        constexpr double HARMLESS = -0.7;
        const std::size_t length = plain_words(joined(omission.stretch)).size();
        // A single lost word is enough. Three words at odds of -0.5 become certain and block; at
        // -0.9 they stay grave, unless the rule is RISK, which raises them at any odds.
        if (reason->weight == Weight::GRAVE &&
            (length == 1 || (length <= SHORT && (odds > HARMLESS || reason->rule == RISK))))
            reason->weight = Weight::CERTAIN;
        const bool is_certain = reason->weight == Weight::CERTAIN;
        if (is_certain || reason->is_always_told || odds > TELLS_OF_CUT)
            add(reason->rule, cut, is_certain || (reason->weight == Weight::GRAVE && odds > BLOCKS_CUT),
                std::move(reason->message));
    }

    const ShownClip& clip;
    std::string said;
    EditorialSafety safety;
};

}

EditorialSafety check_safety(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
                             const std::vector<TimeRange>& removed)
{
    // The clip is made for this statement and lasts until check has returned, which is as long as
    // the reference to it is used.
    return SafetyCheck(ShownClip(segments, range, removed)).check();
}

}
