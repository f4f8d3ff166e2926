#pragma once

#include "domain/records/privacy.h"

namespace vellamor
{

// What a text belongs to: a script, a deck, an AI request.
struct ScanSubject {
    std::string type;
    std::string id;
};

// Finds personal and patient data. The privacy component offers it; where nobody does, text counts as
// unchecked.
class TextScanner
{
public:
    virtual ~TextScanner() = default;

    // Stores nothing, and has no place in a transaction: it reads what the user is called. A scan that cannot
    // be finished throws, so that its text is never taken for clean.
    virtual TextScanReport scan(const ScanSubject& subject, std::string_view text) = 0;
};

}
