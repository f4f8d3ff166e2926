#pragma once

#include "domain/services/bibliography.h"
#include "evidence/services/requests.h"

namespace vellamor::evidence
{

// What this component offers the others.
class OfficialServices final : public Bibliography
{
public:
    explicit OfficialServices(std::shared_ptr<Requests> requests) : requests(std::move(requests)) {}

    std::vector<SourceRecord> search(SourceProvider service, const WorkSearch& search,
                                     const JobHandle& job) override;
    StrategyAnswer ask(SourceProvider service, const std::string& query, std::uint32_t max_results,
                       std::uint32_t page, const JobHandle& job) override;
    HeadingsAnswer headings(const std::string& term, std::uint32_t max_results,
                            const JobHandle& job) override;
    SourceRecord keep(Transaction& transaction, SourceRecord found) override;

private:
    const std::shared_ptr<Requests> requests;
};

}
