/*
 * Reads abstracts by their wording, in English and Spanish. design_of settles what kind of study
 * it was, found_by_study keeps the sentences that report findings, and the other functions pick a
 * caveat, a subject or a condition out of a text, or tell what a sentence is about. The patterns
 * are laid out over several lines and count on white space being skipped, so a space that has to
 * match is written as [ ]. Those for the design expect lower-case text without accents, while the
 * public functions below them take text as it was written.
 */
#include "evidence/claims/studies.h"

#include "core/pattern.h"
#include "core/text.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/prose.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

using enum EvidenceType;

bool is_meta_analysis(std::string_view folded)
{
    static const Pattern pooled(
        R"(\b(?:meta-?[ ]?analy[sz]|meta-?analisis|we[ ]pooled|pooled[ ](?:data|estimate|analysis)|individual[ ](?:participant|patient)[ ]data))");
    return pooled.occurs_in(folded);
}

bool is_systematic_review(std::string_view folded)
{
    // The second branch wants a number of studies that were put together: "fourteen small trials
    // involving" matches, while "this trial involved" does not. Names of databases are enough by
    // themselves, as reviews tell where they searched.
    static const Pattern review(
        R"(\b(?:
              systematic(?:ally)?[ ](?:review|search)
            | (?:\w+[ ]){1,3}(?:trials|comparisons|studies)[ ](?:\(|with[ ]\d|involving|randomi[sz]ed|contributed|compared)
            | revision[ ]sistematica
            | we[ ]searched[ ]
            | we[ ]included[ ]\w+[ ](?:\w+[ ]){0,3}(?:trials|studies)
            | se[ ]incluyeron[ ]\w+[ ](?:ensayos|estudios)
            | (?:trials|studies)[ ](?:were[ ]included|met[ ](?:the[ ])?inclusion)
            | (?:medline|embase|cochrane[ ]library)))");
    return review.occurs_in(folded);
}

bool is_trial(std::string_view folded)
{
    // Wants signs that the study itself drew lots or used a placebo, in "were randomised" as in
    // "double-blind". The bare word "randomised" isn't enough, because reviews use it for the
    // trials of others.
    static const Pattern own_trial(
        R"(\b(?:
              we[ ](?:\w+[ ])?random(?:i[sz]ed|ly)
            | (?:were|was)[ ](?:then[ ])?random(?:i[sz]ed|ly)
            | random(?:i[sz]ed|ly)[ ](?:assigned|allocated)
            | (?:in|this|a|our|an)[ ](?:[\w-]+,?[ ]){0,5}random(?:i[sz]ed)[ ,](?:[\w-]+,?[ ]){0,5}(?:trial|study)
            | random(?:i[sz]ed)[ ](?:to|in[ ]a|between)[ ]
            | (?:participants|patients|adults|women|men|children|\d)[ ]random(?:i[sz]ed)
            | sham-?[ ]?controlled
            | (?:or|and|matching|received|than|con|o)[ ]placebo
            | double-?[ ]?blind
            | placebo-?[ ]?controlled
            | se[ ](?:aleatorizo|aleatorizaron|asigno[ ]al[ ]azar|asignaron[ ]al[ ]azar)
            | (?:fueron|asignad[oa]s)[ ](?:aleatorizad[oa]s|al[ ]azar|aleatoriamente)
            | aleatorizamos
            | ensayo[ ](?:clinico[ ])?(?:controlado[ ])?(?:y[ ])?aleatorizado))");
    // A match here outweighs whatever matched above. Mendelian randomisation, for one, has the
    // word but assigns nobody to a treatment.
    static const Pattern others(
        R"(\b(?:
              mendelian[ ]randomi[sz]ation
            | randomizacion[ ]mendeliana
            | (?:trials?|studies|ensayos)[ ](?:are|is|remain|will[ ]be|son|seran)[ ](?:needed|required|warranted|necesari\w+)
            | (?:narrative|scoping|this|literature)[ ]review
            | revision[ ]narrativa
            | previous[ ](?:randomi[sz]ed[ ])?trials
            | (?:protocol|protocolo)\b))");
    return own_trial.occurs_in(folded) && !others.occurs_in(folded);
}

bool is_observational(std::string_view folded)
{
    // Many entries are only beginnings, with no word boundary after them: "associat" covers
    // "associated" and "association". "mendelian" stands here because is_trial turns such studies
    // away.
    static const Pattern watched(
        R"(\b(?:
              associat
            | survey
            | questionnaire
            | answered
            | hazard[ ]ratio
            | registers
            | adjusted
            | (?:lower|higher)[ ]risk
            | se[ ]asocia
            | asociacion
            | odds[ ]ratio
            | correlat
            | interviewed
            | cohort
            | case-?[ ]?control
            | cross-?[ ]?sectional
            | observational
            | registry
            | retrospective
            | prospectively[ ]followed
            | we[ ](?:surveyed|followed)
            | mendelian
            | cohortes?
            | casos[ ]y[ ]controles
            | transversal
            | observacional
            | encuesta
            | seguimos[ ]durante))");
    return watched.occurs_in(folded);
}

}

EvidenceType design_of(const SourceRecord& source, std::string_view folded_abstract)
{
    // A type that is already recorded wins over the text. Without an abstract there is nothing to
    // judge by, and UNKNOWN is returned as it came.
    if (source.evidence_type != UNKNOWN || folded_abstract.empty())
        return source.evidence_type;
    // The order decides when several patterns match. The observational one has to come last:
    // trials and reviews use words such as "hazard ratio" and "adjusted" too, and would end up as
    // OBSERVATIONAL if it were asked first.
    if (is_trial(folded_abstract))
        return RANDOMIZED_TRIAL;
    if (is_meta_analysis(folded_abstract))
        return META_ANALYSIS;
    if (is_systematic_review(folded_abstract))
        return SYSTEMATIC_REVIEW;
    return is_observational(folded_abstract) ? OBSERVATIONAL : UNKNOWN;
}

// Returns the first caveat in the words of the text, with the noun that follows if it is one of
// those listed: "A pilot study of yoga" gives "pilot study". Empty if there is none.
std::string reservation_of(std::string_view text)
{
    static const Pattern reservation(
        R"((?i)\b(?:
              pilot
            | post[ -]hoc
            | preliminary
            | exploratory
            | feasibility
            | proof[ -]of[ -]concept
            | no[ ]control[ ]group
            | insufficient[ ]evidence
            | small[ ]sample
            | larger[ ](?:trials|studies)[ ]are[ ]needed
            | very[ ]low[ ](?:quality|certainty)
            | quality[ ]of[ ]the[ ]evidence[ ]was[ ](?:very[ ])?low
            | evidencia[ ]insuficiente
            | uncontrolled[ ](?:\w+[ ])?(?:stud(?:y|ies)|trials?|design|series|data|observations?)
            | hypothesis-generating
            | case[ ](?:reports?|series)
            | anecdotal
            | interpreted[ ]with[ ]caution
            | estudio[ ]piloto
            | ensayo[ ]piloto
            | preliminar(?:es)?
            | exploratori[oa]s?
            | (?:sin|no[ ]hab[ií]a)[ ]grupo[ ](?:de[ ])?control)\b(?:
              [ ](?:study|trial|analysis|data|results|findings))?)");
    const auto found = reservation.find(text);
    return found ? std::string(found->front().of(text)) : "";
}

std::vector<std::string_view> found_by_study(std::string_view abstract_text)
{
    // A label is a word at the beginning of the sentence, with up to four more before the colon,
    // as in "Conclusions and relevance:". Only the first word is looked up below, by its
    // beginning, so that "conclusi" serves for both languages.
    static const Pattern heading(R"(^([A-Za-zÁÉÍÓÚáéíóú]+)(?:[ ]+(?:&[ ])?[\w/]+){0,4}:)");
    constexpr std::string_view FOUND[] = {"result", "findings",  "conclusi", "interpretation",
                                          "discus", "resultado", "main",     "key"};
    // "Whether it prevents falls is uncertain."
    static const Pattern asked(
        R"((?i)\b(?:
              whether
            | uncertain
            | unclear
            | unknown
            | controversial
            | we[ ]aimed
            | aimed?[ ]to
            | hypothes
            | has[ ]been[ ]proposed
            | (?:is|are)[ ](?:widely[ ])?believed
            | (?:primary|secondary|main)[ ](?:outcomes?|end[ ]?points?)[ ](?:was|were)[ ](?:the|a|an|time|change|death)\b
            | se[ ]desconoce
            | nos[ ]propusimos
            | no[ ]est[aá][ ]claro))");
    // The results are views into the abstract, which has to outlive them.
    std::vector<std::string_view> found;
    // Starts as true so that an abstract without labels is kept. A label holds until the next one:
    // after "Methods:" the sentences are dropped, unlabelled ones included, until "Results:" turns
    // them on again.
    bool is_found = true;
    for (const std::string_view sentence : prose::statements(abstract_text)) {
        if (const auto label = heading.find(sentence)) {
            const std::string name = claims::lower_without_marks((*label)[1].of(sentence));
            is_found = std::ranges::any_of(
                FOUND, [&](std::string_view beginning) { return name.starts_with(beginning); });
        }
        // Questions and aims are left out even under a fitting label, since they would read like
        // findings.
        if (is_found && !asked.occurs_in(sentence))
            found.push_back(sentence);
    }
    return found;
}

Abbreviations::Abbreviations(std::string_view text)
{
    // Catches two to seven words before a short name in brackets. That is often more than the name
    // stands for, so the loop below looks for where it begins.
    static const Pattern explained(R"(((?:[\w-]+[ ]){2,7})\(([A-Z][A-Za-z]{1,6})\))");
    for (const Match& match : explained.find_all(text)) {
        const std::string_view name = match[2].of(text);
        const auto before = text::split_white_space(match[1].of(text));
        // Its first letter is that of the first word it stands for.
        const std::size_t most = std::min(before.size(), name.size() + 2);
        for (std::size_t count = std::min(before.size(), name.size()); count <= most; ++count) {
            const std::string_view first = before[before.size() - count];
            if (text::lower(first.substr(0, 1)) == text::lower(name.substr(0, 1))) {
                // Runs to the end of the match, including the space before the bracket, which
                // written_out trims.
                known.emplace_back(name, std::string(first.data(), match[1].of(text).end()));
                break;
            }
        }
    }
}

std::string Abbreviations::written_out(std::string_view sentence) const
{
    std::string full;
    const char* end = sentence.data();
    for (const std::string_view word : text::words(sentence)) {
        // The first explanation wins if a name was explained twice.
        const auto entry =
            std::ranges::find(known, word, [](const auto& one) -> std::string_view { return one.first; });
        if (entry == known.end())
            continue;
        // Copies what lies between the last replacement and this word, then the full name. "Mean
        // BMI fell" becomes "Mean body mass index fell"; unknown words and punctuation go along
        // with the stretches in between.
        full.append(end, word.data()).append(text::trim(entry->second));
        end = word.data() + word.size();
    }
    return full.append(end, sentence.data() + sentence.size());
}

// Only verbs of examining count. "Mortality was not assessed" matches, while "mortality was not
// reduced" is a finding and must not.
bool tells_what_was_not_studied(std::string_view sentence)
{
    static const Pattern not_studied(
        R"((?i)\b(?:
              (?:was|were)[ ]not[ ](?:\w+ed[ ]or[ ])?(?:assessed|measured|studied|analy[sz]ed|evaluated|recorded|examined|collected|investigated)
            | (?:was|were)[ ]not[ ](?:an?|the)[ ](?:\w+[ ])?(?:outcome|end[ ]?point)
            | no[ ]se[ ](?:midi|estudi|evalu|analiz|registr)\w+))");
    return not_studied.occurs_in(sentence);
}

// True only if a figure says so and none says otherwise. A sentence without such figures gives
// false, which therefore doesn't mean that its result is significant.
bool is_insignificant(std::string_view sentence)
{
    static const Pattern chance(R"(\b[Pp][ ]?(=|>)[ ]?0?[.·](\d+))");
    static const Pattern ratio_interval(
        R"((?i)(?:ratio|\b(?:a?(?:hr|or|rr)|irr))\b[^()]*?(?:CI|IC)[,:]?[ ]?(\d+[.·]\d+)[ ]?(?:to|-|–|a|,)[ ]?(\d+[.·]\d+))");
    const auto number = [&](std::string_view text) {
        std::string plain(text);
        std::ranges::replace(plain, ',', '.');
        return text::to_number<double>(plain).value_or(0);
    };
    bool is_told = false;
    for (const Match& match : chance.find_all(sentence)) {
        is_told = true;
        // Only the digits after the point are caught, so "P = 0.12" and "p=.12" both become 0.12.
        // "P = 0.03" ends the search with false. "P < 0.05" isn't matched at all and leaves
        // is_told as it was.
        if (number("0." + std::string(match[2].of(sentence))) < 0.05)
            return false;
    }
    for (const Match& match : ratio_interval.find_all(sentence)) {
        is_told = true;
        // For a ratio, 1 means no difference. An interval from 0.80 to 1.12 contains it and counts
        // as insignificant; one from 0.70 to 0.92 lies below it and gives false. A bound of
        // exactly 1 still counts as containing it.
        if (number(match[1].of(sentence)) > 1 || number(match[2].of(sentence)) < 1)
            return false;
    }
    return is_told;
}

std::string_view subject_of(std::string_view sentence)
{
    static const Pattern verb(R"((?i)[ ](?:was|were|occurred|did|had|developed|fue|fueron|hubo)\b)");
    const auto found = verb.find(sentence);
    const std::string_view before = found ? sentence.substr(0, found->front().start) : sentence;
    // Drops what leads up to the subject: "In older women, falls were rarer" is cut at the verb to
    // "In older women, falls" and here to "falls". Without a known verb the whole sentence is cut
    // in the same way.
    const std::size_t opening = before.rfind(", ");
    return opening == before.npos ? before : before.substr(opening + 2);
}

// Goes by beginnings of words, so "random" also covers "randomised" and "randomly", and "recruit"
// covers "recruitment".
bool tells_who_was_studied(std::string_view sentence)
{
    static const Pattern studied(
        R"((?i)\b(?:random|assigned|allocated|enrol|recruit|we[ ](?:included|studied|followed|treated|conducted)|were[ ]included|asign|aleatori|reclut|estudiamos|seguimos|se[ ]incluy|\w+[ ]trial\b|participated))");
    return studied.occurs_in(sentence);
}

std::string condition_of(std::string_view text)
{
    // Begins at the word for the people and ends before a word that tells something else about
    // them: "120 adults with type 2 diabetes who took metformin" gives "adults with type 2
    // diabetes". The first exclusion list refuses what names no condition, as in "women with or
    // without asthma". At most eight words follow "with".
    static const Pattern condition(
        R"((?i)\b(?:
              patients
            | people
            | persons
            | adults
            | women
            | men
            | children
            | participants
            | individuals
            | subjects
            | pacientes
            | personas
            | adultos
            | mujeres
            | hombres
            | niños)[ ](?:
              \w+[ ]){0,2}?(?:
              with
            | undergoing
            | con)[ ](?!(?:or[ ]without|valores|values|data|at[ ]least|low|high|normal|no|available|complete)\b)[\w-]+(?:
              [ ](?!(?:who|were|was|received|to|took|aged|at|on|from|taking|than|using|que|se|fueron|recibieron|a)\b)[\w-]+){0,7})");
    const auto found = condition.find(text);
    return found ? std::string(found->front().of(text)) : "";
}

}
