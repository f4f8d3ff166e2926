#pragma once

#include "core/store/database.h"

#include <optional>
#include <string>
#include <vector>

namespace vellamor
{

// A source in the words in which a text names it.
struct PrintedReference {
    std::string source_id;
    std::string text;
};

// What leaves with a text beyond its own words.
struct TextCompanions {
    std::vector<PrintedReference> references;
    std::vector<std::string> interests;
    // Why it must not leave as it is, whatever is claimed in it.
    std::vector<std::string> blocking;
};

// A source, and the passages that rest on it.
struct NewReference {
    std::string source_id;
    std::vector<std::string> block_ids;
};

// Offered by the component that writes publications, to the one that reviews them.
class PublicationTexts
{
public:
    virtual ~PublicationTexts() = default;

    // Nothing for a piece that leaves as something else.
    virtual std::optional<TextCompanions> companions(Transaction& transaction,
                                                     const std::string& piece_id) = 0;

    // From now on the text names these.
    virtual void cite(Transaction& transaction, const std::string& piece_id,
                      const std::vector<NewReference>& references) = 0;
};

}
