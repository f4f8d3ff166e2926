#pragma once

#include "evidence/claims/statements.h"

#include <map>
#include <set>

namespace vellamor::evidence
{

// What the sentences of a text rest on, for another that says the same.
class OriginalEvidence
{
public:
    struct Entry {
        std::optional<ClaimKind> kind;
        std::vector<ClaimLink> links;
        // Somebody has taken these off.
        std::set<std::string> removed;
    };

    // Of several claims with the same words, the first that rests on anything counts.
    void add(const Claim& claim, std::set<std::string> removed = {});
    // What no claim was made of yet rests on what its own paragraph cites.
    void add(const Statement& statement);
    // The claims of a script, and what it says besides.
    void add_script(Queries& database, const std::string& script_id);
    // What was claimed in a recording, or was to be said there.
    void add_recording(Queries& database, const std::string& session_id);

    // Nothing when the sentence isn't there, or not with these words. Quotation marks and the last full stop
    // don't count.
    const Entry* find(std::string_view sentence) const;
    bool has_links() const;

private:
    std::map<std::string, Entry> entries;
};

}
