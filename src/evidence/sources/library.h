#pragma once

#include "core/context.h"
#include "domain/records/sources.h"

namespace vellamor::evidence
{

// What the library has of a work: one source, unless a reference was typed and the work found besides. Those
// come first that a service has confirmed.
std::vector<SourceRecord> stored_works(Queries& database, const SourceRecord& work);
std::optional<SourceRecord> stored_work(Queries& database, const SourceRecord& work);

// Those that are linked to the source.
std::int64_t count_claims(Queries& database, const std::string& source_id);

struct Keeping {
    // What each service says of the work. Nothing when only one was asked.
    std::vector<SourceRecord> told = {};
    // Every service that can know the work has answered: a notice that none of them tells is taken back.
    bool is_complete = false;
    // Somebody who may know of a retraction was silent: the source counts as checked when it was before, or
    // not yet.
    bool is_notice_unknown = false;
    // The source that was asked about, where there is one.
    std::optional<std::string> source_id = {};
};

// The one way of a found work into the library. Returns the source as it is stored now, the one that was
// asked about first; whatever else the library has of the work knows the same then.
SourceRecord keep(AppContext& context, Transaction& transaction, const SourceRecord& found,
                  Keeping keeping = {});
// Nobody knows it any more.
SourceRecord keep_as_unknown(AppContext& context, Transaction& transaction, const std::string& id);

}
