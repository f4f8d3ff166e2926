#include "privacy/resolution_memory.h"

#include "core/hash.h"
#include "core/text.h"
#include "privacy/detector/words.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// The scopes of decisions that hold for every subject. That of any other has a colon.
const std::string EVERYWHERE = "GLOBAL";
const std::string NOTICES = "NOTICES";

std::string scope_of(const ScanSubject& subject)
{
    return subject.type + ":" + subject.id;
}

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

std::string_view scope_of_dismissed(PrivacySeverity severity)
{
    return severity == PrivacySeverity::CRITICAL ? EVERYWHERE : NOTICES;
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
    if (decisions.contains({EVERYWHERE, fingerprint}) ||
        decisions.contains({std::string(scope_of_dismissed(severity)), fingerprint}))
        return FindingResolution::DISMISSED_FALSE_POSITIVE;
    if (decisions.contains({scope_of(subject), fingerprint}))
        return FindingResolution::ACCEPTED_RISK;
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
    decisions.erase({EVERYWHERE, fingerprint});
    decisions.erase({NOTICES, fingerprint});
    decisions.erase({scope_of(subject), fingerprint});
}

}
