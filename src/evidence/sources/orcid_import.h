#pragma once

#include "domain/records/orcid.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

struct OrcidArg {
    std::string orcid_id;
};
RECORD(OrcidArg, orcid_id)

// Reads somebody's public record and brings the works that it lists into the library. Changes no profile.
OrcidImport import_orcid(Requests& requests, const std::string& orcid_id);

}
