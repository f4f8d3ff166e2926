#pragma once

#include "domain/services/bibliography.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence::openalex
{

std::vector<SourceRecord> search(Requests& requests, const WorkSearch& search, const Patience& patience);

// By "W123", "pmid:123" or the address of a DOI.
std::optional<SourceRecord> find(Requests& requests, const std::string& key, const Patience& patience);

// A strategy's query, with the total of what it finds.
StrategyAnswer ask(Requests& requests, const std::string& query, std::uint32_t max_results,
                   std::uint32_t page, const Patience& patience);

SourceRecord read_work(const std::string& answer);

}
