#pragma once

#include "core/context.h"
#include "domain/records/profiles.h"

namespace vellamor::editorial
{

// What the author says of a relationship that he declares. Without an id it is a new one.
struct ConflictDisclosureInput {
    std::optional<std::string> id;
    std::string entity;
    std::string relationship;
    std::vector<std::string> products;
    std::vector<std::string> topics;
    std::optional<std::string> period_start;
    std::optional<std::string> period_end;
    std::string statement;
    bool sponsored_content = false;
};
RECORD(ConflictDisclosureInput, id, entity, relationship, DEFAULTED(products), DEFAULTED(topics),
       period_start, period_end, DEFAULTED(statement), DEFAULTED(sponsored_content))

// The author who writes no statement gets one, which follows the relationship until he writes his own.
ConflictDisclosure save_disclosure(AppContext& context, const ConflictDisclosureInput& input);

}
