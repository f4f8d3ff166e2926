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
    std::string fetched_at;
};
RECORD(OrcidImport, orcid_id, full_name, affiliations, works, unresolved_titles, fetched_at)

}
