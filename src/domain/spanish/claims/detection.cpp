/*
 * Decides whether a sentence needs evidence, and what kind of claim it is. classify_sentence cuts
 * off a question at the end, drops titles and short sentences, and keeps what the learned odds
 * speak for or what gives a statistic of health. The order of the later checks settles the kind:
 * an opinion comes before a recommendation, that before an interpretation, and what fits none is
 * factual.
 */
#include "domain/spanish/claims/detection.h"

#include "core/text.h"
#include "domain/spanish/claims/health_words.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/claims/sentence_clues.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/reserves.h"
#include "domain/spanish/spoken/pauses.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::claims
{

namespace
{

constexpr std::size_t FEWEST_WORDS = 4;

constexpr std::string_view OPINIONS[] = {"creo que",  "en mi opinion",        "a mi juicio",
                                         "me parece", "pienso que",           "personalmente",
                                         "opino",     "desde mi experiencia", "yo diria"};
// Parts of words stand for all their endings, as "aconsej" does for "aconsejamos". The blanks
// around " debe " keep it from being found in "debemos".
constexpr std::string_view RECOMMENDATIONS[] = {
    "se recomienda", "recomiendo", "recomendamos",  "recomendable", "deberia",       "deberian",
    " debe ",        " deben ",    "hay que",       "conviene",     "aconsej",       "es preferible",
    "esta indicado", "no se debe", "contraindicad", "no deben",     "consulta a tu", "acude a"};
// Whoever says this draws a conclusion.
constexpr std::string_view CONCLUSIONS[] = {"esto significa", "indica que", "cabe pensar"};

// "La vacuna provoca autismo, ¿verdad?" states it all the same, and only its end asks.
std::string_view without_question(std::string_view sentence)
{
    if (!sentence.ends_with('?'))
        return sentence;
    constexpr std::string_view OPENING = "¿";
    std::size_t start = sentence.rfind(OPENING);
    // Many leave out the first mark.
    if (start == sentence.npos)
        start = sentence.rfind(',');
    constexpr std::size_t MOST_WORDS = 2;
    // Nothing is left of a sentence that asks as a whole: "¿El café reduce el riesgo de diabetes?"
    // has seven words behind its mark. classify_sentence then drops the empty rest as too short.
    if (start == sentence.npos || text::words(sentence.substr(start)).size() > MOST_WORDS)
        return {};
    return text::trim(sentence.substr(0, start));
}

// Shares, changes and doses always want a source, if they are of anybody's health.
bool tells_statistic(std::string_view sentence)
{
    const auto is_statistic = [](const Amount& amount) {
        return amount.kind == AmountKind::SHARE || amount.kind == AmountKind::CHANGE ||
               amount.kind == AmountKind::PERCENTAGE || amount.unit == "mg" || amount.unit == "µg";
    };
    // is_about_health takes folded words, while the amounts are read from the sentence as it was
    // written.
    const std::string folded = lower_without_marks(sentence);
    return std::ranges::any_of(read_amounts(sentence), is_statistic) &&
           std::ranges::any_of(text::words(folded), is_about_health);
}

// "Cuándo ir a urgencias", "Lo que todavía no sabemos", "No la tomes si:" are titles of what follows.
bool only_announces(std::string_view sentence)
{
    constexpr std::string_view MARKS = ".!?:;";
    const auto words = text::words(sentence);
    // The check for words has to come first, because size() - 1 would wrap around for an empty
    // sentence. A mark before the last character shows that this is more than a title.
    if (words.empty() || sentence.find_first_of(MARKS) < sentence.size() - 1)
        return false;
    if (sentence.ends_with(':'))
        return spoken::leads_on(words.back());
    // From here on there is no mark at the end, so a question word in front makes it a title and
    // not a question.
    if (MARKS.find(sentence.back()) != MARKS.npos)
        return false;
    // "Por qué", "a quién"
    if (spoken::is_question_word(words[0]) || (words.size() > 1 && spoken::is_question_word(words[1])))
        return true;
    // "Lo que más ayuda es andar" says it.
    constexpr std::string_view SAYING[] = {"es", "son", "era", "fue", "está"};
    return text::lower(words[0]) == "lo" && words.size() > 1 && words[1] == "que" &&
           std::ranges::find_first_of(words, SAYING) == words.end();
}

}

std::optional<ClaimKind> classify_sentence(std::string_view sentence)
{
    sentence = without_question(text::trim(sentence));
    if (only_announces(sentence))
        return std::nullopt;
    // Words are counted without the question that was cut off. A statistic saves a sentence that
    // the odds speak against, but not one that is too short.
    if (text::split_white_space(sentence).size() < FEWEST_WORDS ||
        (odds(Question::CLAIM, sentence) <= 0 && !tells_statistic(sentence)))
        return std::nullopt;
    const FoldedSentence folded(sentence);
    if (folded.contains(OPINIONS))
        return ClaimKind::OPINION;
    // "Se debe a" tells a cause.
    constexpr std::string_view CAUSES[] = {" se debe a ", " se deben a "};
    // "El dolor se debe a la artrosis" contains " debe " and advises nothing. The exception holds
    // for the listed phrases alone; the learned odds can still make such a sentence a
    // recommendation.
    if ((folded.contains(RECOMMENDATIONS) && !folded.contains(CAUSES)) ||
        odds(Question::ADVICE, sentence) > 0)
        return ClaimKind::RECOMMENDATION;
    const bool is_interpreted =
        folded.contains(CONCLUSIONS) ||
        !reserves::find_doubts(spoken::plain_words(sentence), reserves::Doubt::GUESS).empty();
    // A figure wants its source even behind a "podría", so a statistic stays factual.
    return is_interpreted && !tells_statistic(sentence) ? ClaimKind::INTERPRETATION : ClaimKind::FACTUAL;
}

}
