/*
 * Compares what a claim says with what its readable sources say, and reports where they part.
 * check_meaning steers: comparisons come first, then effects unless a source bears out the
 * comparison, then the passages chosen by hand, and last the kind of study, the populations and
 * the shared words. The middle part rests on ask, which weighs one claimed effect against one set
 * of study results and gathers agreement, contradiction and null results in an Answer. It needs
 * examination.readable filled by check_links and the reading of the sentence already made.
 */
#include "evidence/claims/examination.h"

#include "core/text.h"

#include <algorithm>
#include <ranges>

namespace vellamor::evidence
{

namespace
{

using enum ReviewSeverity;

// The words in these lists are compared with the folded sentence, so they are written in lower
// case and without accents, as in "celula" or "ninos". Some are mere stems, such as "efectiv" for
// "efectivo" and "efectiva". New entries have to keep to that form.
constexpr std::string_view EFFECTS[] = {"mejora",  "reduce",   "disminuye", "aumenta",
                                        "eficaz",  "efectiv",  "benefici",  "previene",
                                        "protege", "funciona", "logra",     "consigue"};
// The blank after "no" keeps words such as "nota" from passing for a negation.
constexpr std::string_view NEGATIONS[] = {"no ", "ni ", "sin ", "ningun"};
constexpr std::string_view PRECLINICAL[] = {"peces", "cobaya",      "moscas",   "gusanos",        "cerdos",
                                            "monos", "laboratorio", "roedor",   "tubo de ensayo", "raton",
                                            "rata",  "animal",      "in vitro", "celula"};
constexpr std::string_view ASSOCIATION[] = {"se asocia", "se relaciona"};
constexpr std::string_view CHILDREN[] = {"ninos",    "ninas",        "pediatric",
                                         "infantil", "adolescentes", "lactantes"};
constexpr std::string_view PREGNANCY[] = {"embarazadas", "embarazo", "gestantes"};
constexpr std::string_view OLDER_PEOPLE[] = {"ancianos", "personas mayores", "mayores de 65", "tercera edad"};

// «¿Y si bebes alcohol?» speaks of nobody's baby.
bool speaks_of_babies(std::string_view claim)
{
    // Folding would turn "bebés" into "bebes", which also means "you drink". So this reads the
    // claim's own text, lowered but with its accents, and compares whole words.
    const std::string lower = text::lower(claim);
    return std::ranges::any_of(text::words(lower),
                               [](std::string_view word) { return word == "bebé" || word == "bebés"; });
}

void check_populations(Examination& examination)
{
    const FoldedSentence& sentence = examination.sentence;
    const std::tuple<Population, std::string_view, bool> populations[] = {
        {Population::CHILDREN, "población pediátrica",
         sentence.has(CHILDREN) || speaks_of_babies(examination.claim.text)},
        {Population::PREGNANCY, "embarazo", sentence.has(PREGNANCY)},
        {Population::OLDER_PEOPLE, "personas mayores", sentence.has(OLDER_PEOPLE)},
    };
    // One readable source that covers the population is enough to keep quiet. The finding names
    // the first source, so the list must not be empty; check_meaning sees to that.
    for (const auto& [population, label, is_claimed] : populations)
        if (is_claimed && std::ranges::none_of(examination.readable, [&](const KnownSource* source) {
                return source->populations.contains(population);
            }))
            examination.report("POPULATION_EXTRAPOLATION", REVIEW,
                               fmt::format("La frase habla de {}, pero el texto disponible de la fuente no "
                                           "menciona esa población.",
                                           label),
                               "Ajusta la población a la del estudio o enlaza una fuente adecuada.",
                               examination.readable.front());
}

bool is_known(const std::vector<Term>& outcome)
{
    // One term that is a health matter makes the whole outcome known. An empty outcome is unknown.
    return std::ranges::any_of(outcome, [](const Term& term) { return term.is_health_matter; });
}

// What is said of the same outcome elsewhere.
struct Answer {
    // The pointers lead into the StudyResults that were asked, so an Answer must not be used after
    // those are gone.
    bool agrees = false;
    const StudyResults::Result* opposite = nullptr;
    const StudyResults::Result* null_result = nullptr;
};

// "Las mujeres": what was found in men, or in all, says nothing of them where both are told.
bool speaks_of_others(const Reading& reading, const StudyResults& results, const Passage& told)
{
    constexpr std::string_view GROUPS[] = {"mujeres", "hombres"};
    // If the claim speaks of "mujeres" and one result tells of men while another tells of women,
    // the one on men is passed over. If no result mentions women, the one on men still counts.
    return std::ranges::any_of(reading.terms, [&](const Term& term) {
        return std::ranges::find(GROUPS, std::string_view(term.word)) != std::end(GROUPS) &&
               !told.mentions(term) &&
               std::ranges::any_of(results.effects, [&](const StudyResults::Result& result) {
                   return result.told.mentions(term);
               });
    });
}

// "Semaglutide reduced glucose" and "aumenta la glucosa", or "improved" and "empeora".
bool tell_contrary_amounts(const StudyResults::Result& result, const SaidEffect& claimed,
                           const std::vector<Term>& outcome)
{
    // This doesn't compare directions itself: ask calls it only after bears_out has failed. Two
    // judgements ("improved", "empeora") are contrary as they stand; two amounts must also agree
    // on whether the thing is wanted and share a term of the outcome.
    return result.said.is_judged == claimed.is_judged &&
           (claimed.is_judged || (result.said.is_of_something_wanted == claimed.is_of_something_wanted &&
                                  result.outcome.count(outcome) > 0));
}

void ask(const StudyResults& results, const Reading& reading, const ClaimedEffect& effect, Answer& answer)
{
    const auto& [claimed, outcome] = effect;
    // "There was no significant difference" speaks of every outcome, unless there is one elsewhere.
    const bool has_effects = std::ranges::any_of(results.effects, [&](const StudyResults::Result& result) {
        // The same effect on any outcome counts, not just on the one claimed.
        return result.said.effect == claimed.effect && claimed.effect != Effect::NONE;
    });
    for (const StudyResults::Result& result : results.effects) {
        const bool is_null = result.said.effect == Effect::NONE;
        // Take "reduce el dolor" and a source that says only "no significant differences": the
        // sentence applies to pain. If the source also found that something else was reduced, it
        // no longer does, and a null result has to name pain to count.
        const bool is_general = is_null && result.said.is_general && !has_effects;
        if ((result.outcome.count(outcome) == 0 && !is_general) ||
            speaks_of_others(reading, results, result.told))
            continue;
        // Agreement is tried first. A result that isn't null counts as opposite only if the two
        // can be compared at all; otherwise it is skipped, not held against the claim. Null
        // results aren't put to that test. Later results overwrite earlier ones, so the last is
        // the one quoted.
        if (bears_out(result.said, claimed))
            answer.agrees = true;
        // Whether more of it is good, only a known word tells, but not whether there is more of it or less.
        // Who speaks of too little and who of enough may both be right.
        else if (!is_null && ((!is_known(outcome) && !claimed.is_of_something_wanted &&
                               !tell_contrary_amounts(result, claimed, outcome)) ||
                              result.said.is_inverted != claimed.is_inverted))
            continue;
        else
            (is_null ? answer.null_result : answer.opposite) = &result;
    }
}

// "Quienes duermen de lado", "los bebés que comparten habitación": the source may have told it of the others.
bool compares_groups(const Examination& examination)
{
    // Only the first four words are searched for "que", where it is likely to pick out a group: in
    // "los bebés que comparten habitación" it comes third. Further on it may belong to anything.
    const auto words = text::words(examination.reading->folded_text);
    constexpr std::size_t REACH = 4;
    return !words.empty() && (words[0].starts_with("quien") ||
                              std::ranges::find(words | std::views::take(REACH), std::string_view("que")) !=
                                  (words | std::views::take(REACH)).end() ||
                              examination.sentence.has(ASSOCIATION));
}

const KnownSource* source_of(const Examination& examination, const StudyResults::Result* result)
{
    const auto source = std::ranges::find_if(examination.readable, [&](const KnownSource* known) {
        // Results are told apart by address, not by content, so the pointer must come from one of
        // these studies and not from a copy. Otherwise the first source is named.
        return std::ranges::any_of(known->study->results.effects,
                                   [&](const StudyResults::Result& told) { return &told == result; });
    });
    return source == examination.readable.end() ? examination.readable.front() : *source;
}

std::string with_quote(std::string_view quote, std::string_view advice)
{
    // Without a quote the advice stands alone, with no empty quotation marks before it.
    return quote.empty() ? std::string(advice) : fmt::format("La fuente dice: «{}» {}", quote, advice);
}

// What stands on both sides tells neither from the other.
std::vector<Term> only_in(const std::vector<Term>& terms, const std::vector<Term>& others)
{
    std::vector<Term> own;
    std::ranges::copy_if(terms, std::back_inserter(own), [&](const Term& term) {
        return std::ranges::find(others, term.key, &Term::key) == others.end();
    });
    return own;
}

// Who says that one of two is better has the source against him if it prefers the other, or finds no
// difference. Tells whether it says the same.
bool check_comparison(Examination& examination, const SaidComparison& claimed)
{
    // Terms on both sides are dropped, so "one" and "other" hold what sets the two apart. In "A
    // para el insomnio es mejor que B para el insomnio", insomnia is no help in telling which side
    // of the source's comparison is A.
    const auto first = terms_of(claimed.first);
    const auto second = terms_of(claimed.second);
    const auto one = only_in(first, second);
    const auto other = only_in(second, first);
    std::vector<Term> outcome;
    for (const ClaimedEffect& effect : examination.reading->effects)
        std::ranges::copy(effect.outcome, std::back_inserter(outcome));
    const std::string* against = nullptr;
    const KnownSource* from = nullptr;
    for (const KnownSource* source : examination.readable) {
        for (const StudyResults::Comparison& known : source->study->results.comparisons) {
            // "Irritation was more frequent with it" says nothing of how many stopped smoking.
            if (!known.is_judged && is_known(outcome) && known.told.count(outcome) == 0)
                continue;
            // "CBT was better than advice for insomnia" names the insomnia on one side only.
            const auto side_of = [&](const std::vector<Term>& terms) {
                // Gives 1 if the terms fit the source's first side better, -1 for the second and 0
                // for a tie. Counting, not just looking for a hit, lets a side win that shares a
                // term with the other.
                const std::size_t first = known.first.count(terms);
                const std::size_t second = known.second.count(terms);
                return first > second ? 1 : first < second ? -1 : 0;
            };
            const int second_side = side_of(other);
            // When the claim's first side can't be placed, it is taken to lie opposite the second.
            // The second has to be placed by itself: with 0 there the product below is 0 and the
            // comparison is skipped.
            const int side = side_of(one) != 0 ? side_of(one) : -second_side;
            if (side * second_side != -1)
                continue;
            // The side turns the source's winner into the claim's order. Say the claim prefers A
            // to B (winner 1) and the source prefers B to A, also with winner 1: A lies at -1, and
            // -1 * 1 isn't 1, so it speaks against the claim. A source without a winner gives 0
            // and does so too. One that agrees ends the search, whatever was found before.
            if (side * known.winner == claimed.winner)
                return true;
            against = &known.quote;
            from = source;
        }
        // Null results are a fallback, used only while no comparison speaks against the claim.
        // Both things compared must be named in the passage.
        for (const StudyResults::Result& result : source->study->results.effects)
            if (!against && result.said.effect == Effect::NONE && result.told.count(one) > 0 &&
                result.told.count(other) > 0 &&
                (result.said.is_general || result.outcome.count(outcome) > 0 ||
                 // "Evening and morning dosing did not differ."
                 result.outcome.count(one) + result.outcome.count(other) > 0)) {
                against = &result.quote;
                from = source;
            }
    }
    if (against)
        examination.report("COMPARISON_REVERSED", REVIEW,
                           "La fuente compara lo mismo, y no da la ventaja a quien la da la frase.",
                           with_quote(*against, "Corrige la frase si no dice lo mismo."), from);
    return false;
}

void check_effect(Examination& examination)
{
    constexpr std::size_t FEWEST_TERMS = 2;
    const FoldedSentence& sentence = examination.sentence;
    const StudyResults::Result* null_result = nullptr;
    const StudyResults::Result* opposite = nullptr;
    bool agrees = false;
    // The sources are asked together for each effect, so agreement in one outweighs contradiction
    // in another. Each effect has its own Answer, because a sentence may be right about one
    // outcome and wrong about the next.
    for (const ClaimedEffect& claimed : examination.reading->effects) {
        Answer answer;
        for (const KnownSource* source : examination.readable)
            ask(source->study->results, *examination.reading, claimed, answer);
        agrees |= answer.agrees;
        if (answer.agrees)
            continue;
        // A null result goes before an opposite one for the same effect, so one effect doesn't
        // lead to both findings.
        if (answer.null_result)
            null_result = answer.null_result;
        else if (answer.opposite)
            opposite = answer.opposite;
    }
    // What of it was not found is told by name, see check_denials.
    if (agrees)
        null_result = nullptr;
    // A coarser test for when the parsed results gave neither agreement nor a null result: the
    // sentence uses a word of effect without a negation, and a null passage shares at least two of
    // its terms. One shared term would be too little to link them. There is no quote in this case.
    const bool is_null_elsewhere =
        !agrees && !null_result && sentence.has(EFFECTS) && !sentence.has(NEGATIONS) &&
        std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
            return std::ranges::any_of(source->null_results, [&](const Passage& passage) {
                return passage.count(examination.reading->terms) >= FEWEST_TERMS;
            });
        });
    if (null_result || is_null_elsewhere)
        examination.report(
            "NULL_RESULT_AS_EFFECT", REVIEW,
            "La fuente describe un resultado sin diferencias significativas relacionado con esta frase.",
            with_quote(null_result ? null_result->quote : "",
                       "Comprueba que no presentas como efecto un resultado no significativo."),
            examination.readable.front());
    // Unlike a null result, an opposite one isn't dropped when another effect of the sentence is
    // borne out.
    if (opposite && !compares_groups(examination))
        examination.report("OPPOSITE_EFFECT", REVIEW,
                           "La fuente parece describir el efecto contrario al que afirma la frase.",
                           with_quote(opposite->quote, "Comprueba en la fuente en qué sentido va el efecto y "
                                                       "corrige la frase si hace falta."),
                           source_of(examination, opposite));
}

// Somebody has chosen it to speak for the sentence, so it is read by itself too.
void check_chosen_passages(Examination& examination)
{
    for (const ClaimLink& link : examination.claim.links) {
        const auto span = examination.evidence.spans.find(link.evidence_span_id.value_or(""));
        const auto source = examination.evidence.sources.find(link.source_id);
        if (!backs(link) || span == examination.evidence.spans.end() ||
            source == examination.evidence.sources.end())
            continue;
        // The quote is parsed afresh, so agreement elsewhere in the source can't make up for a
        // passage that says something else. These results live as long as one turn of the loop,
        // and so do the pointers in the Answer.
        const StudyResults results(span->second.quote);
        Answer answer;
        for (const ClaimedEffect& claimed : examination.reading->effects)
            ask(results, *examination.reading, claimed, answer);
        // All effects of the sentence share this Answer, so one that the passage bears out is
        // enough to keep quiet.
        if (const auto* const against = answer.opposite ? answer.opposite : answer.null_result;
            against && !answer.agrees)
            examination.report(
                "PASSAGE_SAYS_OTHERWISE", REVIEW, "El extracto enlazado no dice lo que afirma la frase.",
                with_quote(against->quote, "Corrige la frase o elige otro pasaje."), &source->second);
    }
}

}

void check_meaning(Examination& examination)
{
    // The checks below name readable.front() in their findings, which needs at least one source.
    // They also use reading and each source's study without testing them, so both must be set by
    // now.
    if (examination.readable.empty())
        return;
    const std::vector<Term>& terms = examination.reading->terms;
    // The call stands on the right of |=, so every comparison with a winner is checked and
    // reported, even after one has agreed.
    bool is_same_comparison = false;
    for (const SaidComparison& claimed : examination.reading->comparisons)
        if (claimed.winner != 0)
            is_same_comparison |= check_comparison(examination, claimed);
    // A sentence that a source confirms as a comparison isn't judged again as a plain effect,
    // which could bring up a null or contrary result about something else.
    if (!is_same_comparison)
        check_effect(examination);
    check_chosen_passages(examination);

    const FoldedSentence& sentence = examination.sentence;
    // A single source that isn't preclinical is enough to silence this.
    if (std::ranges::all_of(examination.readable, &KnownSource::is_preclinical) && !sentence.has(PRECLINICAL))
        examination.report(
            "EXTRAPOLATION", REVIEW, "La fuente es un estudio en animales o in vitro y la frase no lo dice.",
            "Indica que son datos preclínicos y no los traslades a personas.", examination.readable.front());
    check_populations(examination);
    check_study(examination);

    // Kept in the examination and not in a local, so other rules can read it too.
    examination.shares_terms = std::ranges::any_of(examination.readable, [&](const KnownSource* source) {
        return std::ranges::any_of(terms, [&](const Term& term) { return source->passage.mentions(term); });
    });
    // That a word is missing tells nothing if nobody knows what English calls it.
    constexpr std::size_t MANY_TERMS = 3;
    const auto is_translated = [](const Term& term) { return !term.meanings.empty(); };
    const auto is_matter = [](const Term& term) { return term.is_health_matter; };
    // With three terms or more, one with a known translation makes the absence telling. With
    // fewer, one must be a health matter. A sentence without terms never gets this finding.
    const bool says_something = terms.size() >= MANY_TERMS ? std::ranges::any_of(terms, is_translated)
                                                           : std::ranges::any_of(terms, is_matter);
    // Confirmed figures or amounts show that the source fits even if no word is shared. Both flags
    // are only read here, so whatever sets them has to run earlier.
    if (!examination.shares_terms && says_something && !examination.figures_confirmed &&
        !examination.amounts_confirmed)
        examination.report("LOW_CONCORDANCE", REVIEW,
                           "Ningún término clave de la frase aparece en el título o el resumen de la fuente "
                           "(comprobación léxica orientativa).",
                           "Comprueba que has enlazado la fuente correcta.", examination.readable.front());
    if (!examination.has_fulltext())
        examination.report("ABSTRACT_ONLY", INFO,
                           "Comprobado solo contra título y resumen: la lectura completa no se ha realizado.",
                           {}, examination.readable.front());
}

}
