#pragma once

#include "domain/services/text_scanner.h"

#include <mutex>
#include <set>

namespace vellamor::privacy
{

struct RememberedDecision {
    std::string fingerprint;
    std::string scope;
    FindingResolution resolution{};
};
RECORD(RememberedDecision, fingerprint, scope, resolution)

// For what a decision holds, as it is stored: everywhere, if the data is nobody's, or for its subject, if the
// risk is accepted. What was said of a mere notice silences notices only: Nuria, who is thanked in a text,
// may be a patient in the next, or in the same one tomorrow. Empty for what isn't remembered.
std::string scope_of(const ScanSubject& subject, FindingResolution resolution, PrivacySeverity severity);
// The condition by which decisions on data are found that hold for a subject. Takes the fingerprint and
// `scope_of` an accepted risk.
extern const std::string HOLDS_FOR;

// What people decided about data found earlier: false positives hold everywhere, accepted risks for their own
// subject only. The data itself is not kept, but a salted fingerprint that recognises it.
class ResolutionMemory
{
public:
    // Each is a row of privacy_memory; those that say neither of the two things are skipped.
    ResolutionMemory(std::string salt, const std::vector<RememberedDecision>& remembered)
    {
        replace(std::move(salt), remembered);
    }

    void replace(std::string salt, const std::vector<RememberedDecision>& remembered);

    // The same for data that differ in case, accents, blanks and punctuation only.
    std::string fingerprint(PrivacyCategory category, std::string_view data) const;

    // Pending when nobody decided yet.
    FindingResolution recall(const ScanSubject& subject, const std::string& fingerprint,
                             PrivacySeverity severity) const;
    void remember(const RememberedDecision& decision);
    void forget(const ScanSubject& subject, const std::string& fingerprint);

private:
    void take(const RememberedDecision& decision);

    mutable std::mutex mutex;
    std::string salt;
    // Scope and fingerprint.
    std::set<std::pair<std::string, std::string>> decisions;
};

}
