#pragma once

#include "core/store/database.h"
#include "domain/records/profiles.h"

namespace vellamor::evidence
{

std::vector<ConflictDisclosure> declared_interests(Queries& database);

// A text in which declared interests are looked for: by what they are about, whatever its case and accents.
class InterestSearch
{
public:
    explicit InterestSearch(std::string_view text);

    bool concerns(const ConflictDisclosure& interest) const;

private:
    bool has(std::string_view term) const;

    std::u32string folded;
};

std::string statement_of(const ConflictDisclosure& interest);

// What has to be stated along with the text.
std::vector<std::string> coi_statements(const std::vector<ConflictDisclosure>& interests,
                                        std::string_view text);

}
