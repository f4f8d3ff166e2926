/*
 * Weighs what one cut does to the sentences of a clip and returns the gravest objection, with a
 * rule, a weight and a message in Spanish. reason_against walks the touched segments: a sentence
 * that goes whole is handed to reason_of_whole, one that loses a part to reason_of_part. The first
 * compares it with the nearest sentences that stay, found by neighbour; the second looks at the
 * removed words themselves. Both return at the first finding that fits, so the order of their
 * tests decides what is told.
 */
#include "domain/spanish/spoken/cut_reasons.h"

#include "core/text.h"
#include "domain/spanish/spoken/fillers.h"
#include "domain/spanish/spoken/neighbours.h"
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

// "Dale paracetamol [si tienes fiebre]": what stays is said of everybody. Longer ones may be asides.
bool is_mere_condition(std::string_view gone)
{
    constexpr std::string_view LIMITING[] = {"si", "solo", "salvo", "excepto", "unicamente"};
    constexpr std::size_t FEW = 6;
    const std::string said = plain_sentence(gone);
    // find gives npos, the greatest value, where there is no comma, so this passes text without
    // one or with one at its very end. "si tienes fiebre," has 17 characters and its comma at 16,
    // which passes; in "si tienes fiebre, espera" more follows the comma.
    return opening_phrase(said, LIMITING) && plain_words(said).size() <= FEW &&
           gone.find(',') >= gone.size() - 1;
}

// "Ayuda [pero no sustituye a ninguna medicina]".
bool limits_by_denial(std::string_view said)
{
    return opening_phrase(said, NUANCE_OPENINGS) && contains_phrase(said, NEGATIONS);
}

// "Muy" doesn't; "como mucho" does.
bool tells_something(const std::string& text)
{
    const auto words = plain_words(text);
    return words.size() > 1 || std::ranges::none_of(words, is_stop_word);
}

std::optional<CutReason> reason_of_part(const ShownSentence& sentence, const TouchedSegment& shown,
                                        const TimeRange& cut)
{
    const std::string gone = sentence.removed_by(cut);
    if (const auto loss = sentence.loss_by(cut)) {
        const std::string said = plain_sentence(gone);
        // Words that tell whom to call outrank the rule of the loss: they make it a CONDITION and
        // CERTAIN. Any other loss is GRAVE, unless it is a NEGATION for which frees_denied holds
        // too.
        const bool is_call = tells_whom_to_call(said);
        const bool is_certain = is_call || (loss->rule == NEGATION && sentence.frees_denied(cut));
        return CutReason{is_call ? CONDITION : loss->rule, is_certain ? Weight::CERTAIN : Weight::GRAVE,
                         fmt::format("Un corte interno elimina {} («{}») de la frase {}. Deshaz ese corte o "
                                     "elimina la frase entera.",
                                     is_call ? "a quién llamar" : loss->kind, gone,
                                     quote(shown.segment->text)),
                         is_mere_condition(gone) || concerns_some(said) || limits_by_denial(said)};
    }
    // Each of these excuses the cut by itself, but they are asked only once loss_by has found
    // nothing: a loss is told even if the words look like a filler or an aside.
    if (!tells_something(gone) || only_fills(gone) || sentence.says_again(cut) || sentence.takes_aside(cut) ||
        sentence.takes_slip(cut))
        return {};
    return CutReason{"CUT_MID_SENTENCE", Weight::LIGHT,
                     fmt::format("Un corte interno quita «{}» de la frase {}. Lee lo que queda: ¿dice lo "
                                 "mismo?",
                                 gone, quote(shown.segment->text))};
}

// The next one in that direction that stays.
const TranscriptSegment* neighbour(const TouchedSegment& sentence, std::ptrdiff_t step, const ShownClip& clip)
{
    // The index comes from the address, so sentence must be an element of clip.touched itself, not
    // a copy. It is signed, so that a step of -1 from the first one ends the loop.
    auto index = &sentence - clip.touched.data() + step;
    for (; index >= 0 && index < std::ssize(clip.touched); index += step)
        if (const TouchedSegment& other = clip.touched[static_cast<std::size_t>(index)];
            !ShownSentence(*other.segment, clip).goes_whole())
            return other.segment;
    return nullptr;
}

// "Si estás embarazada, con guantes.", "Pero si tienes fiebre, espera."
bool warns_some(std::string_view text)
{
    // The second try drops the first word: "pero si tienes fiebre" is judged as "si tienes
    // fiebre". Without a space, npos plus one is 0 and the whole text is tried again.
    return text::has_phrase(text, "si") && (warns(text) || warns(text.substr(text.find(' ') + 1)));
}

bool speak_of_one_thing(std::string_view text, std::string_view other)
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
bool is_said_in(std::string_view text, std::string_view other)
{
    const auto words = plain_words(text);
    const auto others = plain_words(other);
    const auto is_there = [&](const std::string& word) {
        return std::ranges::any_of(others,
                                   [&](const std::string& known) { return similar_words(word, known); });
    };
    // Six in ten, in whole numbers: 3 of 5 words give 30 >= 30 and pass, 2 of 4 give 20 >= 24 and
    // don't.
    return std::ranges::count_if(words, is_there) * 10 >= std::ssize(words) * 6 &&
           std::ranges::all_of(words, [&](const std::string& word) {
               return is_there(word) || !(is_number(word) || is_one_of(word, NEGATIONS));
           });
}

// What takes back, limits or answers the sentence before it can't leave that one behind.
std::optional<CutReason> reason_of_whole(const TouchedSegment& gone, const ShownClip& clip)
{
    const std::string text = plain_sentence(gone.segment->text);
    const TranscriptSegment* before = neighbour(gone, -1, clip);
    const TranscriptSegment* next = neighbour(gone, 1, clip);
    if ((!before && !next) || only_fills(text) || (next && is_said_in(text, next->text)) ||
        (before && is_said_in(text, before->text)))
        return {};
    const auto reason = [&](std::string_view rule, Weight weight, std::string_view what) {
        return CutReason{
            rule, weight,
            fmt::format("El corte elimina la frase que {}: {}.", what, quote(gone.segment->text))};
    };
    // Holds if the sentence right before it in the transcript stays. neighbour skips those that go
    // whole, so behind one of them before points further back and the tests on follows don't
    // apply.
    const bool follows = before && before + 1 == gone.segment;
    if (follows) {
        // Must come before the openings and questions, which would return a lighter weight for the
        // same sentence.
        if (refutes(text, plain_sentence(before->text)))
            return reason(NEGATION, Weight::CERTAIN,
                          asks(before->text) ? "responde que no a la pregunta anterior, que se queda"
                                             : "niega la anterior, que se queda");
        if (opening_phrase(text, NUANCE_OPENINGS))
            return reason(CONDITION, Weight::GRAVE, "matiza la anterior, que se queda");
        if (asks(before->text))
            return contains_phrase(text, NEGATIONS)
                       ? reason(NEGATION, Weight::GRAVE,
                                "responde que no a la pregunta anterior, que se queda")
                       : reason(CONDITION, Weight::LIGHT, "responde a la pregunta anterior, que se queda");
    }
    if (warns(text))
        return reason(CONDITION, Weight::GRAVE, "dice con qué tener cuidado o cuándo pedir ayuda");
    if (follows && (opening_phrase(text, REFUTATIONS) || opening_phrase(text, DENIAL_OPENINGS)))
        return reason(NEGATION, Weight::GRAVE, "niega la anterior, que se queda");
    if (follows && contains_phrase(plain_sentence(before->text), REPORTED_SPEECH))
        return reason(NEGATION, Weight::LIGHT, "responde a lo que dicen otros, que se queda");
    const bool leads_on = next && next - 1 == gone.segment;
    // Here next is what stays and this sentence is what is lost, so the weights learned for a gone
    // PREVIOUS answer.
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
    // The last resort: standing right beside a sentence that stays is enough for a LIGHT reason. A
    // sentence amid a longer run that goes gets none, unless it warns.
    if (follows || leads_on)
        return reason("ORPHAN_REFERENCE", Weight::LIGHT, "parece hacer falta para entender el resto");
    return {};
}

}

std::optional<CutReason> reason_against(const TimeRange& cut, const ShownClip& clip)
{
    std::optional<CutReason> gravest;
    for (const TouchedSegment& shown : clip.touched) {
        // Of a long talk with all its silences cut, each cut concerns one or two sentences.
        const auto& words = shown.segment->words;
        // front and back need a segment with words. A sentence that starts just where the cut ends
        // is passed over.
        if (words.front().start_ns >= cut.end_ns || words.back().end_ns < cut.start_ns)
            continue;
        const ShownSentence sentence(*shown.segment, clip);
        if (sentence.removed_by(cut).empty())
            continue;
        auto reason =
            sentence.goes_whole() ? reason_of_whole(shown, clip) : reason_of_part(sentence, shown, cut);
        if (reason && sentence.goes_whole())
            reason->is_always_told = warns_some(plain_sentence(shown.segment->text)) ||
                                     sends_for_help(plain_sentence(shown.segment->text));
        // Strictly greater, so among equals the first one spoken stays. This relies on Weight
        // listing its values from LIGHT to CERTAIN.
        if (reason && (!gravest || reason->weight > gravest->weight))
            gravest = std::move(reason);
    }
    return gravest;
}

}
