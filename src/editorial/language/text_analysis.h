#pragma once

#include "core/context.h"
#include "domain/records/scripts.h"
#include "editorial/language/readability.h"
#include "editorial/language/style.h"

namespace vellamor::editorial
{

struct AudienceProfile {
    Audience audience{};
    std::string label;
    std::string description;
    double target_readability_min = 0;
    double target_readability_max = 0;
    std::uint32_t max_sentence_words = 0;
    double max_term_density = 0;
    std::vector<std::string> guidance;
};
RECORD(AudienceProfile, audience, label, description, target_readability_min, target_readability_max,
       max_sentence_words, max_term_density, guidance)

// In the order of the choice.
const std::vector<AudienceProfile>& audience_profiles();

struct EditorialAnalyzeArgs {
    std::string text;
    std::optional<Audience> audience;
    std::optional<std::string> line_id;
    // Between the words, when it is said.
    std::uint64_t pauses_ms = 0;
    // Its title.
    std::string topic;
};
RECORD(EditorialAnalyzeArgs, text, audience, line_id, DEFAULTED(pauses_ms), DEFAULTED(topic))

struct TextAnalysis {
    ReadabilityMetrics readability;
    StyleScore style;
    std::optional<AudienceProfile> audience_profile;
    std::vector<std::string> audience_notes;
    // Whether what the author has taught the program took part.
    bool memory_applied = false;
    // Whether the author has named any that he avoids.
    bool has_forbidden = false;
};
RECORD(TextAnalysis, readability, style, audience_profile, audience_notes, memory_applied, has_forbidden)

// What a text is like, and for whom.
TextAnalysis analyze_text(AppContext& context, const EditorialAnalyzeArgs& args);

}
