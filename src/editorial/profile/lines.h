#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/records/lines.h"

namespace vellamor::editorial
{

// What the author says of a line. Without an id it is a new one.
struct EditorialLineInput {
    std::optional<std::string> id;
    std::string name;
    Audience audience{};
    std::vector<std::string> keywords;
    std::vector<std::string> pubmed_queries;
    std::uint16_t cadence_days = 0;
    std::vector<std::string> exclusions;
    std::vector<EvidenceType> evidence_types;
    std::string language_notes;
    bool archived = false;
    // Of the line as it was read. What others have changed since stays.
    std::optional<std::string> updated_at;
};
RECORD(EditorialLineInput, id, name, audience, DEFAULTED(keywords), DEFAULTED(pubmed_queries),
       DEFAULTED(cadence_days), DEFAULTED(exclusions), DEFAULTED(evidence_types), DEFAULTED(language_notes),
       DEFAULTED(archived), updated_at)

EditorialLine save_line(AppContext& context, const EditorialLineInput& input);

struct LineDeleteResult {
    bool deleted = false;
    bool archived = false;
    std::uint32_t in_use_by = 0;
};
RECORD(LineDeleteResult, deleted, archived, in_use_by)

// One that scripts, series or projects belong to is archived instead.
LineDeleteResult delete_line(AppContext& context, const IdArg& args);

}
