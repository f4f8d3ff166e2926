#pragma once

#include "core/describe.h"

namespace vellamor
{

struct VariantWarning {
    std::string rule;
    std::string message;
    std::vector<std::string> items;
    bool blocking = false;
};
RECORD(VariantWarning, rule, message, items, blocking)

// Whether a rewritten text still says what the original did.
struct VariantCheck {
    std::vector<VariantWarning> warnings;
    bool preserved = false;
};
RECORD(VariantCheck, warnings, preserved)

}
