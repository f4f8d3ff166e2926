#pragma once

#include "domain/records/ideas.h"
#include "domain/records/lines.h"

#include <chrono>
#include <map>

namespace vellamor::library
{

// What the order of ideas rests on in a source.
struct RankedSource {
    std::string id;
    EvidenceType evidence_type = EvidenceType::UNKNOWN;
    std::vector<SourceNotice> notices;
};
RECORD(RankedSource, id, DEFAULTED(evidence_type), DEFAULTED(notices))

// How often ideas with a feature were taken and how often not, each decision weighed by its age.
struct Tendency {
    double positive = 0;
    double negative = 0;

    // From -2 to 2.
    double weight() const;
};

using Tendencies = std::map<std::string, Tendency>;

// One of the reasons for the place of an idea, in words that the author can check.
struct RankingContribution {
    std::string feature;
    std::string label;
    float points = 0;
};
RECORD(RankingContribution, feature, label, points)

struct RankingExplanation {
    // From 0 to 100.
    float score = 0;
    std::vector<RankingContribution> contributions;
    bool learned = false;
};
RECORD(RankingExplanation, score, contributions, learned)

// A line whose keywords are ready to be looked for in many ideas.
struct RankedLine {
    explicit RankedLine(const EditorialLine& line);

    std::string name;
    // As they were typed and normalized.
    std::vector<std::pair<std::string, std::string>> keywords;
};

// What an idea is like, as learning knows it: "origin=GUIDELINE".
std::vector<std::string> idea_features(const Idea& idea, const std::vector<RankedSource>& sources,
                                       const RankedLine* line);
std::string feature_label(std::string_view feature);

RankingExplanation rank_idea(const Idea& idea, const std::vector<RankedSource>& sources,
                             const RankedLine* line, const Tendencies& learned,
                             std::chrono::system_clock::time_point now);

}
