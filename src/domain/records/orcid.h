#pragma once

#include "domain/records/profiles.h"
#include "domain/records/sources.h"

namespace vellamor
{

// An author's public ORCID record, with those works that could be traced to a bibliographic source.
struct OrcidImport {
    std::string orcid_id;
    std::optional<std::string> full_name;
    std::vector<Affiliation> affiliations;
    std::vector<SourceRecord> works;
    std::vector<std::string> unresolved_titles;
    // Those among them that nobody was asked about yet: the next import begins with them.
    std::int64_t unchecked_count = 0;
    std::string fetched_at;
};
RECORD(OrcidImport, orcid_id, full_name, affiliations, works, unresolved_titles, DEFAULTED(unchecked_count),
       fetched_at)

}
