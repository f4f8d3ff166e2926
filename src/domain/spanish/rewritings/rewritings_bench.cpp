#include "core/bench.h"
#include "domain/spanish/rewritings/judgement.h"
#include "domain/spanish/variant_check.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

namespace vellamor
{

namespace
{

using Rewritings = std::vector<compared::MarkedRewriting>;

struct Tally {
    int faithful = 0;
    int blocked = 0;
    int doubted = 0;
    int changed = 0;
    int seen = 0;
    int silent = 0;

    void print(std::string_view whose) const
    {
        fmt::print(
            "  {:<10} faithful ones that are blocked {} of {}, with any notice {}; changed ones that are "
            "blocked {} of {}, without any notice {}\n",
            whose, blocked, faithful, doubted, seen, changed, silent);
    }
};

void judge(const compared::MarkedRewriting& rewriting, Tally& tally)
{
    const VariantCheck check = check_variant(rewriting.original, rewriting.variant);
    (rewriting.is_changed ? tally.changed : tally.faithful) += 1;
    (rewriting.is_changed ? tally.seen : tally.blocked) += !check.preserved;
    tally.doubted += !rewriting.is_changed && !check.warnings.empty();
    tally.silent += rewriting.is_changed && check.warnings.empty();
    if (rewriting.is_changed != check.preserved)
        return;
    std::vector<std::string> told;
    for (const VariantWarning& warning : check.warnings)
        told.push_back(fmt::format("{}{}: {}", warning.blocking ? "!" : "", warning.rule,
                                   fmt::join(warning.items, ", ")));
    fmt::print("    {}\n      {} {}\n      {}\n", rewriting.original, rewriting.is_changed ? '!' : '=',
               rewriting.variant, fmt::join(told, "; "));
}

// Passages are judged by what those of other writers teach. What is blocked here can't be sent to review
// without a reason. TEXTS=FILE judges those of another file by all of them.
const Bench rewritings("rewritings: which say the same, and which don't", [] {
    if (const char* file = std::getenv("TEXTS")) {
        Tally tally;
        for (const auto& rewriting : compared::read_marked_rewritings(file))
            judge(rewriting, tally);
        return tally.print("");
    }
    const Rewritings known = compared::read_marked_rewritings();
    std::vector<Tally> tallies(known.back().writers + 1);
    for (std::size_t writers = 0; writers < tallies.size(); ++writers) {
        Rewritings others = known;
        std::erase_if(others, [&](const auto& other) { return other.writers == writers; });
        compared::replace_clues(compared::lesson_of(others).learn());
        for (const auto& rewriting : known)
            if (rewriting.writers == writers)
                judge(rewriting, tallies[writers]);
    }
    for (std::size_t writers = 0; writers < tallies.size(); ++writers)
        tallies[writers].print(fmt::format("writers {}", writers));
});

}

}
