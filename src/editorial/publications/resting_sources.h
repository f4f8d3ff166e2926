#pragma once

#include "core/context.h"
#include "editorial/publications/records.h"

// A source stays with its text when the paragraph goes that it backed, since the paragraph may come back.
// Until then it is no reference.
namespace vellamor::editorial
{

// To be called with the text as it was and as it is about to be stored.
void settle_resting_sources(Transaction& transaction, const std::string& script_id, const Units& before,
                            const Units& now);

std::vector<std::string> resting_sources(Queries& database, const std::string& script_id, const Units& units);
// With the sources that are references, and no others.
Units with_references_only(Queries& database, const std::string& script_id, Units units);

struct PublicationSourceArgs {
    std::string piece_id;
    std::string source_id;
};
RECORD(PublicationSourceArgs, piece_id, source_id)

// The author cites it for something else.
void wake_source(Transaction& transaction, const std::string& script_id, const std::string& source_id);
bool cite_again(AppContext& context, const PublicationSourceArgs& args);

}
