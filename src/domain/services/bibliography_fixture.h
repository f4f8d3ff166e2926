#pragma once

#include "core/error.h"
#include "domain/services/bibliography.h"

namespace vellamor
{

// For tests: knows what they want, and remembers the last question.
class FixedBibliography : public Bibliography
{
public:
    std::vector<SourceRecord> search(SourceProvider, const WorkSearch& search, const JobHandle&) override
    {
        return ask_for(search.query).works;
    }

    StrategyAnswer ask(SourceProvider, const std::string& query, std::uint32_t, std::uint32_t,
                       const JobHandle&) override
    {
        return ask_for(query);
    }

    HeadingsAnswer headings(const std::string& term, std::uint32_t, const JobHandle&) override
    {
        ask_for(term);
        HeadingsAnswer answer;
        for (const auto& [ui, name] : thesaurus[term])
            answer.descriptors.push_back(
                {.ui = ui, .name = name, .scope_note = {}, .retrieved_at = "2026-01-01T00:00:00Z"});
        answer.total = static_cast<std::uint32_t>(answer.descriptors.size());
        return answer;
    }

    SourceRecord keep(Transaction&, SourceRecord found) override { return found; }

    // By the term that brings them.
    std::map<std::string, std::vector<std::pair<std::string, std::string>>> thesaurus;
    StrategyAnswer answer;
    // Asked for this, it fails.
    std::optional<std::string> failing;
    AppError failure{ErrorCode::NETWORK, "Sin red."};
    std::string question;

private:
    StrategyAnswer ask_for(const std::string& query)
    {
        question = query;
        if (failing && query.find(*failing) != query.npos)
            throw failure;
        return answer;
    }
};

}
