#include "evidence/claims/findings.h"

#include "evidence/claims/rules.h"
#include "evidence/claims/sentences.h"

namespace vellamor::evidence
{

bool is_same_finding(const ReviewFinding& earlier, const ReviewFinding& finding)
{
    return std::tie(earlier.rule, earlier.source_id) == std::tie(finding.rule, finding.source_id) &&
           (earlier.message == finding.message ||
            (earlier.message == NO_EXPERIMENT && finding.message == UNKNOWN_DESIGN)) &&
           sentence_key(earlier.sentence.value_or("")) == sentence_key(finding.sentence.value_or(""));
}

bool is_obstacle(const ReviewFinding& finding)
{
    return !finding.resolved && finding.severity != ReviewSeverity::INFO &&
           finding.rule != DEPENDENCY_CHANGED;
}

}
