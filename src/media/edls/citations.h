#pragma once

#include "core/context.h"
#include "domain/records/edls.h"
#include "domain/records/sources.h"

namespace vellamor::media
{

// Who, where and when, and one identifier.
std::string citation_label(const SourceRecord& source);

struct CitationArgs {
    std::string edl_id;
    std::string source_id;
    std::optional<std::string> claim_id;
    TimeRange timeline;
};
RECORD(CitationArgs, edl_id, source_id, claim_id, timeline)

EditDecisionList add_citation(AppContext& context, const CitationArgs& args);

}
