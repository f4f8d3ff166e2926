#include "core/bench.h"
#include "core/text.h"
#include "domain/variant_check.h"

#include <fmt/format.h>

#include <fstream>

namespace vellamor
{

namespace
{

// Passages, each with a faithful rewriting ("=") and one that says something else ("!"). What is blocked here
// can't be sent to review without a reason.
const Bench rewritings("rewritings: which say the same, and which don't", [] {
    std::ifstream file("src/domain/rewritings/passages.txt");
    std::string original;
    int faithful = 0;
    int blocked = 0;
    int changed = 0;
    int seen = 0;
    int doubted = 0;
    int silent = 0;
    for (std::string line; std::getline(file, line);) {
        const bool is_faithful = line.starts_with("= ");
        if (!is_faithful && !line.starts_with("! ")) {
            original = line;
            continue;
        }
        const VariantCheck check = check_variant(original, std::string_view(line).substr(2));
        (is_faithful ? faithful : changed) += 1;
        (is_faithful ? blocked : seen) += !check.preserved;
        doubted += is_faithful && !check.warnings.empty();
        silent += !is_faithful && check.warnings.empty();
        if (is_faithful != check.preserved) {
            std::vector<std::string> told;
            for (const VariantWarning& warning : check.warnings)
                if (warning.blocking)
                    told.push_back(fmt::format("{}: {}", warning.rule, fmt::join(warning.items, ", ")));
            fmt::print("    {}\n      {}\n      {}\n", original, line, fmt::join(told, "; "));
        }
    }
    fmt::print("  faithful ones that are blocked {} of {}, with any notice {}\n"
               "  changed ones that are blocked {} of {}, without any notice {}\n",
               blocked, faithful, doubted, seen, changed, silent);
});

}

}
