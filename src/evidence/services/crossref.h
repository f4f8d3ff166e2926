#pragma once

#include "domain/services/bibliography.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence::crossref
{

std::vector<SourceRecord> search(Requests& requests, const WorkSearch& search, const Patience& patience);
std::optional<SourceRecord> find(Requests& requests, const std::string& doi, const Patience& patience);

// Twenty at most.
std::vector<SourceRecord> find_all(Requests& requests, const std::vector<std::string>& dois,
                                   const Patience& patience);

SourceRecord read_work(const std::string& answer);

}
