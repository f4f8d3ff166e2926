/*
 * Carries the result of analyze_style: a score with its level and, behind it, the findings, each
 * gathering under one rule the passages that matched it. RECORD lists the fields of each struct by
 * name, so a field added to a struct belongs in its list too.
 */
#pragma once

#include "core/describe.h"
#include "editorial/language/topic.h"

namespace vellamor::editorial
{

struct StyleMatch {
    std::uint32_t char_start = 0;
    std::uint32_t char_end = 0;
    std::string excerpt;
};
RECORD(StyleMatch, char_start, char_end, excerpt)

struct StyleFinding {
    std::string rule;
    std::string label;
    std::string explanation;
    std::string suggestion;
    std::vector<StyleMatch> matches;
    double weight = 0;
};
RECORD(StyleFinding, rule, label, explanation, suggestion, matches, weight)

struct StyleScore {
    double score = 0;
    std::string level;
    std::vector<StyleFinding> findings;
    std::string disclaimer;
};
RECORD(StyleScore, score, level, findings, disclaimer)

// What makes a text sound as if it came from anywhere. Says nothing about who wrote it.
StyleScore analyze_style(std::string_view text, const std::vector<std::string>& forbidden_expressions,
                         const Topic& topic = Topic());

}
