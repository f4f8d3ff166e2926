#include "privacy/resolution_memory.h"

#include "core/hash.h"
#include "core/text.h"
#include "privacy/detector/words.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// The scopes of decisions that hold for every subject. That of any other has a colon.
const std::string EVERYWHERE = "GLOBAL";
const std::string NOTICES = "NOTICES";

// Part of every stored fingerprint.
std::string_view hashed_name(PrivacyCategory category)
{
    using enum PrivacyCategory;
    switch (category) {
    case NIF_NIE:
        return "NifNie";
    case PHONE:
        return "Phone";
    case EMAIL:
        return "Email";
    case ADDRESS:
        return "Address";
    case PERSON_NAME:
        return "PersonName";
    case AGE_OR_DATE:
        return "AgeOrDate";
    case MEDICAL_RECORD_NUMBER:
        return "MedicalRecordNumber";
    case HOSPITAL_ID:
        return "HospitalId";
    case HEALTH_CARD_NUMBER:
        return "HealthCardNumber";
    case COMBINATION:
        return "Combination";
    case OTHER:
        return "Other";
    }
}

}

const std::string HOLDS_FOR =
    fmt::format("fingerprint = ? AND (replace(scope, '{}:', '') = ? OR scope NOT LIKE '%:%')", NOTICES);

std::string scope_of(const ScanSubject& subject, FindingResolution resolution, PrivacySeverity severity)
{
    const bool is_notice = severity != PrivacySeverity::CRITICAL;
    if (resolution == FindingResolution::DISMISSED_FALSE_POSITIVE)
        return is_notice ? NOTICES : EVERYWHERE;
    if (resolution == FindingResolution::ACCEPTED_RISK)
        return fmt::format("{}{}:{}", is_notice ? NOTICES + ":" : "", subject.type, subject.id);
    return {};
}

void ResolutionMemory::replace(std::string new_salt, const std::vector<RememberedDecision>& remembered)
{
    const std::lock_guard lock(mutex);
    salt = std::move(new_salt);
    decisions.clear();
    for (const RememberedDecision& decision : remembered)
        take(decision);
}

std::string ResolutionMemory::fingerprint(PrivacyCategory category, std::string_view data) const
{
    const std::string folded = plain_latin(data);
    Sha256 hash;
    {
        const std::lock_guard lock(mutex);
        hash.add(salt);
    }
    hash.add(std::string_view("\0", 1));
    hash.add(hashed_name(category));
    hash.add(std::string_view("\0", 1));
    for (const std::string_view word : text::words(folded))
        hash.add(word);
    return hash.digest();
}

FindingResolution ResolutionMemory::recall(const ScanSubject& subject, const std::string& fingerprint,
                                           PrivacySeverity severity) const
{
    const std::lock_guard lock(mutex);
    for (const auto resolution :
         {FindingResolution::DISMISSED_FALSE_POSITIVE, FindingResolution::ACCEPTED_RISK})
        for (const auto decided_for : {PrivacySeverity::CRITICAL, severity})
            if (decisions.contains({scope_of(subject, resolution, decided_for), fingerprint}))
                return resolution;
    return FindingResolution::PENDING;
}

void ResolutionMemory::remember(const RememberedDecision& decision)
{
    const std::lock_guard lock(mutex);
    take(decision);
}

void ResolutionMemory::take(const RememberedDecision& decision)
{
    const auto expected = decision.scope == EVERYWHERE || decision.scope == NOTICES
                              ? FindingResolution::DISMISSED_FALSE_POSITIVE
                              : FindingResolution::ACCEPTED_RISK;
    if (decision.resolution == expected)
        decisions.emplace(decision.scope, decision.fingerprint);
}

void ResolutionMemory::forget(const ScanSubject& subject, const std::string& fingerprint)
{
    const std::lock_guard lock(mutex);
    for (const auto resolution :
         {FindingResolution::DISMISSED_FALSE_POSITIVE, FindingResolution::ACCEPTED_RISK})
        for (const auto severity : {PrivacySeverity::CRITICAL, PrivacySeverity::LOW})
            decisions.erase({scope_of(subject, resolution, severity), fingerprint});
}

}
