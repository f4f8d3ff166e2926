#include "privacy/resolution_memory.h"

#include "core/hash.h"
#include "core/text.h"
#include "privacy/detector/words.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// The scope of decisions that hold for every subject. That of any other has a colon.
const std::string EVERYWHERE = "GLOBAL";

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

void ResolutionMemory::replace(std::string new_salt, const std::vector<RememberedDecision>& remembered)
{
    const std::lock_guard lock(mutex);
    salt = std::move(new_salt);
    decisions.clear();
    for (const auto& [fingerprint, scope, resolution] : remembered) {
        const auto expected = scope == EVERYWHERE ? FindingResolution::DISMISSED_FALSE_POSITIVE
                                                  : FindingResolution::ACCEPTED_RISK;
        if (resolution == expected)
            decisions.emplace(scope, fingerprint);
    }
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

FindingResolution ResolutionMemory::recall(const ScanSubject& subject, const std::string& fingerprint) const
{
    const std::lock_guard lock(mutex);
    if (decisions.contains({EVERYWHERE, fingerprint}))
        return FindingResolution::DISMISSED_FALSE_POSITIVE;
    if (decisions.contains({scope_of(subject), fingerprint}))
        return FindingResolution::ACCEPTED_RISK;
    return FindingResolution::PENDING;
}

void ResolutionMemory::remember_dismissed(const std::string& fingerprint)
{
    remember({EVERYWHERE, fingerprint});
}

void ResolutionMemory::remember_accepted(const ScanSubject& subject, const std::string& fingerprint)
{
    remember({scope_of(subject), fingerprint});
}

void ResolutionMemory::remember(Decision decision)
{
    const std::lock_guard lock(mutex);
    decisions.insert(std::move(decision));
}

void ResolutionMemory::forget(const ScanSubject& subject, const std::string& fingerprint)
{
    const std::lock_guard lock(mutex);
    decisions.erase({EVERYWHERE, fingerprint});
    decisions.erase({scope_of(subject), fingerprint});
}

}
