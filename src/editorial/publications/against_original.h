#pragma once

#include "editorial/publications/storage.h"

namespace vellamor::editorial
{

VariantCheck check_units(const Units& original, const Units& variant, std::string_view title = {});

// A variant beside its original.
struct AgainstOriginal {
    // What the author has explained blocks no longer, but is still told.
    VariantCheck check;
    std::optional<std::string> reason;
};

// Nothing when it is no variant, or alone.
std::optional<AgainstOriginal> compare_with_original(Queries& database, const StoredPublication& publication);

struct VariantReasonArgs {
    std::string piece_id;
    std::string reason;
};
RECORD(VariantReasonArgs, piece_id, reason)

// Why both texts mean the same although the rules see a change. It holds until one of them changes, and is no
// part of what is signed. An empty one takes it back.
Publication explain_variant(AppContext& context, const VariantReasonArgs& args);

}
