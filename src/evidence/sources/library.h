#pragma once

#include "core/context.h"
#include "domain/records/sources.h"

namespace vellamor::evidence
{

// The source that the library has of a work.
std::optional<SourceRecord> stored_work(Queries& database, const SourceRecord& work);

// Those that are linked to the source.
std::int64_t count_claims(Queries& database, const std::string& source_id);

struct Keeping {
    // Every service that can know the work has answered: what is stored is replaced. Otherwise it is only
    // completed, so that nothing gets lost that another service has told.
    bool is_complete = false;
    // The source that was asked about, where there is one.
    std::optional<std::string> source_id = {};
};

// The one way of a found work into the library. Returns the source as it is stored now.
SourceRecord keep(AppContext& context, Transaction& transaction, SourceRecord found,
                  const Keeping& keeping = {});

}
