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
    FindingResolution recall(const ScanSubject& subject, const std::string& fingerprint) const;
    void remember_dismissed(const std::string& fingerprint);
    void remember_accepted(const ScanSubject& subject, const std::string& fingerprint);
    void forget(const ScanSubject& subject, const std::string& fingerprint);

private:
    using Decision = std::pair<std::string, std::string>;

    void remember(Decision decision);

    mutable std::mutex mutex;
    std::string salt;
    // Scope and fingerprint.
    std::set<Decision> decisions;
};

}
