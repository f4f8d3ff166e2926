#pragma once

#include "core/context.h"
#include "domain/records/profiles.h"
#include "domain/records/projects.h"
#include "domain/records/sources.h"
#include "editorial/publications/measuring.h"

namespace vellamor::editorial
{

// The references and declared interests that go with a text, as long as the author wants them to.
struct FoundCompanions {
    Companions companions;
    // Of the references, in their order.
    std::vector<std::string> reference_ids;
    std::uint32_t unresolved_sources = 0;
    std::optional<std::string> sponsorship_notice;
};

// For many texts: each source is read once, and so is what the author declares.
class CompanionSearch
{
public:
    CompanionSearch(Queries& database, const Identity& author);

    FoundCompanions find(const PublicationRules& rules, std::string_view title, const Units& units,
                         const std::optional<std::string>& day);

private:
    Queries& database;
    std::vector<ConflictDisclosure> disclosures;
    std::map<std::string, std::optional<SourceRecord>> sources;
};

FoundCompanions find_companions(Transaction& transaction, const PublicationRules& rules,
                                std::string_view title, const Units& units,
                                const std::optional<std::string>& day = {});

// To whoever reviews the texts: what leaves with them, and what keeps them here.
void offer_publication_texts(AppContext& context);

}
