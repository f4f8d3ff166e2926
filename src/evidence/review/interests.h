#pragma once

#include "core/store/database.h"
#include "domain/records/profiles.h"

namespace vellamor::evidence
{

std::vector<ConflictDisclosure> declared_interests(Queries& database);

// How reviews looked for declared interests at first: by what they are about, whatever its case and accents.
// What was signed is compared with what it finds, and claims, whose state is signed, are judged by it.
class InterestSearch
{
public:
    explicit InterestSearch(std::string_view text);

    bool concerns(const ConflictDisclosure& interest) const;

private:
    bool has(std::string_view term) const;

    std::u32string folded;
};

// In which forms of their words interests are found: in every one, or in those of the first signatures.
enum class InterestForms { ALL, EARLIER };

// Of the declared interests, those that the text touches.
std::vector<ConflictDisclosure> interests_in(std::vector<ConflictDisclosure> declared, std::string_view text,
                                             InterestForms forms);
// Those that a publication states along with the text.
std::vector<ConflictDisclosure> interests_stated_with(std::vector<ConflictDisclosure> declared,
                                                      std::string_view text, InterestForms forms);

// What has to be stated of them.
std::vector<std::string> coi_statements(const std::vector<ConflictDisclosure>& interests);

}
