/*
 * Sorts what an abstract says into what the study found and what it names only to deny or leave
 * open, and sorts a Spanish claim in the same way into what it promises and what it denies. Both
 * cut their sentences into parts at the joints, because one sentence can do both. The Denials
 * constructor reads everything once. Its lookups then ask first whether the source tells of the
 * thing elsewhere, and give a denying sentence only if it doesn't.
 */
#include "evidence/claims/denials.h"

#include "core/pattern.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/prose.h"
#include "evidence/claims/studies.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// With what joins each part to the one before.
std::vector<std::string_view> parts_of(std::string_view sentence, const Pattern& joint)
{
    // The parts are views into the sentence, which has to outlive them. The cut falls before the
    // joint: "Pain fell but sleep did not change" gives "Pain fell" and " but sleep did not
    // change". Without a joint the whole sentence is the one part.
    std::vector<std::string_view> parts;
    std::size_t start = 0;
    for (const Match& match : joint.find_all(sentence)) {
        parts.push_back(sentence.substr(start, match.front().start - start));
        start = match.front().start;
    }
    parts.push_back(sentence.substr(start));
    return parts;
}

bool finds_no_effect(std::string_view part)
{
    // "Did not" after "who" tells which people are meant, and "not only" goes on to affirm, so
    // neither counts. The words before the noun may repeat, as in "no statistically significant
    // difference".
    static const Pattern no_effect(
        R"((?i)\b(?:
              (?<!could[ ])(?<!who[ ])(?:did|does|do|was|were|is|are|had|has|have)[ ](?:also[ ])?not\b(?![ ]only)
            | (?:no|without)[ ](?:(?:an?|clear|statistically|significant|clinically|relevant|important|consistent|meaningful|measurable|additional)[ ])*(?:differences?|changes?|effects?|associations?|evidence|increase|reduction|decrease|improvement|benefits?|impact|influence)\b
            | nor\b
            | neither\b
            | but[ ]not\b
            | no[ ]longer\b
            | none[ ]of[ ]the
            | similar(?:ly)?
            | unchanged
            | comparable
            | no[ ](?:hubo|redujo|mejor\w+|cambi\w+|aument\w+|se[ ](?:encontr|observ|asoci)\w+)))");
    return no_effect.occurs_in(part);
}

// Unlike finds_no_effect(), this also counts in sentences that are no result.
bool leaves_open(std::string_view part)
{
    static const Pattern open(
        R"((?i)\b(?:
              excluded
            | ineligible
            | not[ ]eligible
            | cannot[ ]be
            | not[ ](?:be[ ])?recommended
            | (?:are|is)[ ](?:still[ ])?(?:required|needed|warranted|lacking)
            | exclusion[ ]criteri\w+
            | (?:not|never)[ ](?:\w+[ ]){0,2}(?:extrapolated|generali[sz]ed?|appl(?:y|ied|icable)|extended|assess(?:ed)?|measured?|stud(?:y|ied)|analy[sz]ed?|evaluated?|recorded?|examined?|collect(?:ed)?|investigated?|included?|tested?|known|given)
            | unknown
            | unclear
            | remains?[ ]to[ ]be
            | no[ ]se[ ](?:midi|estudi|evalu|analiz|registr|incluy)\w+
            | excluy\w+
            | se[ ]desconoce))");
    return open.occurs_in(part);
}

// They say when, how much and in which way, but not of what.
bool is_subject(std::string_view word)
{
    constexpr std::string_view CIRCUMSTANCES[] = {
        "meses",  "semana",  "semanas", "anos",    "ano",         "dia",     "dias",    "casa",   "hora",
        "horas",  "minutos", "antes",   "despues", "dosis",       "efecto",  "solo",    "reduce", "placebo",
        "contra", "grupo",   "pequeno", "juntos",  "tratamiento", "pequena", "levantar"};
    // The claim is folded before its terms are taken, hence "anos" for "años".
    return !word.starts_with("asocia") && std::ranges::find(CIRCUMSTANCES, word) == std::end(CIRCUMSTANCES);
}

Passage read(std::string_view text)
{
    return Passage(claims::only_words(claims::lower_without_marks(text)));
}

}

// Unit and value must both agree; nothing is converted between units here.
bool is_told(const Amount& time, const std::vector<Amount>& amounts)
{
    return std::ranges::any_of(
        amounts, [&](const Amount& known) { return known.unit == time.unit && has_same_value(known, time); });
}

Denials::Denials(std::string_view title, std::string_view abstract_text, TextLanguage language)
{
    static const Pattern joint(
        R"((?i)(?:;|,?[ ](?:but|whereas|while|although|though|however|pero|aunque|mientras)\b|,[ ](?=(?:was|were|is|are)[ ])|[ ]and[ ](?=(?:was|were|did|does|do|had|is|are)[ ](?:not|no|unchanged|similar)\b)|[ ]and[ ](?=neither|nor|no[ ])))");
    const auto results = found_by_study(abstract_text);
    std::string told;
    for (const std::string_view sentence : prose::statements(abstract_text)) {
        // Compares addresses, not words: a sentence is a result if it starts where one of the
        // views in results starts. Both calls must therefore read the same abstract_text buffer.
        const bool is_result =
            std::ranges::find(results, sentence.data(), &std::string_view::data) != results.end();
        // A result that may be chance turns all its parts into denials, even one that reads like
        // an effect.
        const bool is_chance = is_result && is_insignificant(sentence);
        for (const std::string_view part : parts_of(sentence, joint)) {
            auto amounts = read_amounts(part, language);
            const bool is_open = leaves_open(part);
            if (is_open || is_chance || (is_result && finds_no_effect(part))) {
                // Words, times and openness are kept for the part, but the quote is the whole
                // sentence.
                denials.push_back({read(part), std::move(amounts), std::string(sentence), is_open});
                continue;
            }
            // Times count as told wherever they stand outside a denial, words only in a result:
            // "We studied sleep" doesn't show that anything was found about it.
            std::ranges::move(amounts, std::back_inserter(other_amounts));
            if (is_result)
                told.append("\n").append(part);
        }
    }
    found = read(told);
    titled = read(title);
}

// The pointer leads into denials, so it must not outlive this object. One mention among the
// findings outweighs all denials; one in the title does so only while is_promised is false.
const std::string* Denials::of(const Term& term, bool is_promised) const
{
    if (found.mentions(term) || (!is_promised && titled.mentions(term)))
        return nullptr;
    const auto denial =
        std::ranges::find_if(denials, [&](const Denial& known) { return known.named.mentions(term); });
    return denial == denials.end() ? nullptr : &denial->quote;
}

const std::string* Denials::left_open(const Term& term) const
{
    const bool is_found = std::ranges::any_of(
        denials, [&](const Denial& known) { return !known.is_open && known.named.mentions(term); });
    // Only open denials can name the term at this point, so what of() gives is an open one.
    return is_found ? nullptr : of(term);
}

const std::string* Denials::of(const Amount& time) const
{
    if (is_told(time, other_amounts))
        return nullptr;
    // Open denials are passed over: a time at which something was not studied is no time without a
    // difference.
    const auto denial = std::ranges::find_if(
        denials, [&](const Denial& known) { return !known.is_open && is_told(time, known.amounts); });
    return denial == denials.end() ? nullptr : &denial->quote;
}

Assertions::Assertions(std::string_view claim)
{
    static const Pattern joint(R"((?i)(?:[,;]|[ ](?:y|e|pero|aunque)[ ]))");
    static const Pattern denial(
        R"(\b(?:no|ni|sin|tampoco|nunca|ning\w+|tanto|igual\w*|mism\w+|nada|parecid\w+|similar\w*|apenas|excepto|salvo)\b)");
    // "En los mayores, no reduce los calambres" says it of them.
    static const Pattern opening(R"(^((?:si|en|entre|al?|tras|con|durante|para|cuando|de)[ ][^,]*),)");
    std::string folded = claims::lower_without_marks(claim);
    // The match ends at the comma, which becomes a blank so that joint doesn't cut there. The
    // opening then shares a part with what follows, and one "no" sends the terms of both to
    // denied.
    if (const auto found = opening.find(folded))
        folded[found->front().end - 1] = ' ';
    // "Los que no tienen déficit" are others than those with one.
    static const Pattern without(
        R"(\b(?:sin|sanos?|sanas?|no[ ](?:tienen?|tenian?|toman?|estan?|son|se[ ]descarta))\b)");
    for (const std::string_view part : parts_of(folded, joint)) {
        const bool is_denied = denial.occurs_in(part);
        // A part that names people by what they lack gives no terms, neither promised nor denied.
        if (!without.occurs_in(part))
            std::ranges::copy_if(terms_of(part), std::back_inserter(is_denied ? denied : terms),
                                 [](const Term& term) { return is_subject(term.word); });
        if (is_denied)
            continue;
        // A denied part never gets this far, so its times are not kept.
        std::ranges::copy_if(read_amounts(part), std::back_inserter(times), [](const Amount& amount) {
            return (amount.kind == AmountKind::MEASURE || amount.kind == AmountKind::AGE) &&
                   amount.unit == "día" && !amount.is_loose;
        });
    }
}

}
