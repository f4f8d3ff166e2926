#pragma once

#include "domain/records/privacy.h"

namespace vellamor
{

// What a text belongs to: a script, a deck, an AI request.
struct ScanSubject {
    std::string type;
    std::string id;

    bool operator==(const ScanSubject&) const = default;
};

// Stands between texts that have nothing to do with each other (U+001E): each is looked through for itself.
inline constexpr char TEXT_SEPARATOR = '\x1E';

// Finds personal and patient data. The privacy component offers it; where nobody does, text counts as
// unchecked. Has no place in a transaction: it reads what the user is called. A search that can't be finished
// throws, so that its text is never taken for clean.
class TextScanner
{
public:
    virtual ~TextScanner() = default;

    // Stores nothing.
    virtual TextScanReport scan(const ScanSubject& subject, std::string_view text) = 0;

    // Afterwards the findings stored for the subject are those of this text. It is searched only if the last
    // one was another.
    virtual void keep_findings(const ScanSubject& subject, std::string_view text) = 0;

    // The same for the pictures that leave with it, each of which is read once. Gives those that couldn't be.
    virtual std::vector<std::string> keep_picture_findings(const ScanSubject&,
                                                           const std::vector<std::string>& pictures)
    {
        return pictures;
    }
};

}
