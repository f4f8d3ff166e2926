#include "evidence/claims/studies.h"

#include "core/pattern.h"
#include "core/text.h"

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
    static const Pattern review(
        R"(\b(?:systematic(?:ally)?[ ](?:review|search)|(?:\w+[ ]){1,3}(?:trials|comparisons|studies)[ ](?:\(|with[ ]\d|involving|randomi[sz]ed|contributed|compared)|revision[ ]sistematica|we[ ]searched[ ]|we[ ]included[ ]\w+[ ](?:\w+[ ]){0,3}(?:trials|studies)|se[ ]incluyeron[ ]\w+[ ](?:ensayos|estudios)|(?:trials|studies)[ ](?:were[ ]included|met[ ](?:the[ ])?inclusion)|(?:medline|embase|cochrane[ ]library)))");
    return review.occurs_in(folded);
}

bool is_trial(std::string_view folded)
{
    static const Pattern own_trial(
        R"(\b(?:we[ ](?:\w+[ ])?random(?:i[sz]ed|ly)|(?:were|was)[ ](?:then[ ])?random(?:i[sz]ed|ly)|random(?:i[sz]ed|ly)[ ](?:assigned|allocated)|(?:in|this|a|our|an)[ ](?:[\w-]+,?[ ]){0,5}random(?:i[sz]ed)[ ,](?:[\w-]+,?[ ]){0,5}(?:trial|study)|random(?:i[sz]ed)[ ](?:to|in[ ]a|between)[ ]|(?:participants|patients|adults|women|men|children|\d)[ ]random(?:i[sz]ed)|sham-?[ ]?controlled|(?:or|and|matching|received|than|con|o)[ ]placebo|double-?[ ]?blind|placebo-?[ ]?controlled|se[ ](?:aleatorizo|aleatorizaron|asigno[ ]al[ ]azar|asignaron[ ]al[ ]azar)|(?:fueron|asignad[oa]s)[ ](?:aleatorizad[oa]s|al[ ]azar|aleatoriamente)|aleatorizamos|ensayo[ ](?:clinico[ ])?(?:controlado[ ])?(?:y[ ])?aleatorizado))");
    static const Pattern others(
        R"(\b(?:mendelian[ ]randomi[sz]ation|randomizacion[ ]mendeliana|(?:trials?|studies|ensayos)[ ](?:are|is|remain|will[ ]be|son|seran)[ ](?:needed|required|warranted|necesari\w+)|(?:narrative|scoping|this|literature)[ ]review|revision[ ]narrativa|previous[ ](?:randomi[sz]ed[ ])?trials|(?:protocol|protocolo)\b))");
    return own_trial.occurs_in(folded) && !others.occurs_in(folded);
}

bool is_observational(std::string_view folded)
{
    static const Pattern watched(
        R"(\b(?:associat|survey|questionnaire|answered|hazard[ ]ratio|registers|adjusted|(?:lower|higher)[ ]risk|se[ ]asocia|asociacion|odds[ ]ratio|correlat|interviewed|cohort|case-?[ ]?control|cross-?[ ]?sectional|observational|registry|retrospective|prospectively[ ]followed|we[ ](?:surveyed|followed)|mendelian|cohortes?|casos[ ]y[ ]controles|transversal|observacional|encuesta|seguimos[ ]durante))");
    return watched.occurs_in(folded);
}

}

EvidenceType design_of(const SourceRecord& source, std::string_view folded_abstract)
{
    if (source.evidence_type != UNKNOWN || folded_abstract.empty())
        return source.evidence_type;
    if (is_trial(folded_abstract))
        return RANDOMIZED_TRIAL;
    if (is_meta_analysis(folded_abstract))
        return META_ANALYSIS;
    if (is_systematic_review(folded_abstract))
        return SYSTEMATIC_REVIEW;
    return is_observational(folded_abstract) ? OBSERVATIONAL : UNKNOWN;
}

std::string reservation_of(std::string_view text)
{
    static const Pattern reservation(
        R"((?i)\b(?:pilot|post[ -]hoc|preliminary|exploratory|feasibility|proof[ -]of[ -]concept|no[ ]control[ ]group|insufficient[ ]evidence|small[ ]sample|larger[ ](?:trials|studies)[ ]are[ ]needed|very[ ]low[ ](?:quality|certainty)|quality[ ]of[ ]the[ ]evidence[ ]was[ ](?:very[ ])?low|evidencia[ ]insuficiente|uncontrolled|hypothesis-generating|case[ ](?:reports?|series)|anecdotal|interpreted[ ]with[ ]caution|estudio[ ]piloto|ensayo[ ]piloto|preliminar(?:es)?|exploratori[oa]s?|(?:sin|no[ ]hab[ií]a)[ ]grupo[ ](?:de[ ])?control)\b(?:[ ](?:study|trial|analysis|data|results|findings))?)");
    const auto found = reservation.find(text);
    return found ? std::string(found->front().of(text)) : "";
}

bool tells_who_was_studied(std::string_view sentence)
{
    static const Pattern studied(
        R"((?i)\b(?:random|assigned|allocated|enrol|recruit|we[ ](?:included|studied|followed|treated|conducted)|were[ ]included|asign|aleatori|reclut|estudiamos|seguimos|se[ ]incluy|\w+[ ]trial\b|participated))");
    return studied.occurs_in(sentence);
}

std::string condition_of(std::string_view text)
{
    static const Pattern condition(
        R"((?i)\b(?:patients|people|persons|adults|women|men|children|participants|individuals|subjects|pacientes|personas|adultos|mujeres|hombres|niños)[ ](?:\w+[ ]){0,2}?(?:with|undergoing|con)[ ](?!(?:or[ ]without|valores|values|data|at[ ]least|low|high|normal|no|available|complete)\b)[\w-]+(?:[ ](?!(?:who|were|was|received|to|took|aged|at|on|from|taking|than|using|que|se|fueron|recibieron|a)\b)[\w-]+){0,7})");
    const auto found = condition.find(text);
    return found ? std::string(found->front().of(text)) : "";
}

}
