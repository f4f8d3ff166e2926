#pragma once

#include "core/pattern.h"
#include "domain/records/privacy.h"

namespace vellamor::privacy
{

// What a find means: the same for every match of the rule.
struct Rule {
    std::string_view name;
    PrivacyCategory category{};
    PrivacySeverity severity{};
    double confidence = 0;
    std::string_view detector;
};

inline constexpr std::string_view REGEX = "regex";
inline constexpr std::string_view HEURISTIC = "heuristic";

struct DetectorMatch {
    const Rule* rule = nullptr;
    Span span;
    // The quasi-identifiers that a combination is made of, in order; empty for every other rule.
    std::vector<Span> parts;
    // Rather not a patient's: no reason to stop a text.
    bool is_doubted = false;

    PrivacySeverity severity() const { return is_doubted ? PrivacySeverity::MEDIUM : rule->severity; }
};

// Looks for personal and patient data in Spanish and English text, by fixed rules. What it finds comes in the
// order of the text; only combinations overlap others. Who works with the program may be named: no finding is
// made of their own names.
std::vector<DetectorMatch> detect(std::string_view text, const std::vector<std::string>& own_names = {});

}
