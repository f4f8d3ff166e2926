#pragma once

#include "core/store/database.h"
#include "domain/records/scripts.h"

namespace vellamor
{

// What a text was made from.
struct TextOrigin {
    std::optional<std::string> script_id;
    std::optional<std::string> session_id;
};

// The evidence component offers it.
class SentenceEvidence
{
public:
    virtual ~SentenceEvidence() = default;

    // Each sentence that the new script has taken over unchanged rests on what it rested on where it comes
    // from, and on nothing else.
    virtual void take_over(Transaction& transaction, const TextOrigin& origin, const Script& script) = 0;
};

}
