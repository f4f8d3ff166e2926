#pragma once

#include "core/describe.h"

namespace vellamor
{

// What the original says, and what stands for it in the text that was made from it. Empty if nothing does.
struct ComparedSentences {
    std::string original;
    std::string variant;

    bool operator==(const ComparedSentences&) const = default;
};
RECORD(ComparedSentences, original, variant)

struct VariantWarning {
    std::string rule;
    std::string message;
    std::vector<std::string> items;
    bool blocking = false;
    // To be read side by side.
    std::vector<ComparedSentences> sentences;
};
RECORD(VariantWarning, rule, message, items, blocking, sentences)

// Whether a rewritten text still says what the original did.
struct VariantCheck {
    std::vector<VariantWarning> warnings;
    bool preserved = false;
};
RECORD(VariantCheck, warnings, preserved)

}
