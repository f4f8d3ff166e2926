#pragma once

#include "core/json.h"

namespace vellamor::ai
{

// An answer in the form that was asked for, as far as it can be read.
struct FittedAnswer {
    Json value;
    // Entries of its lists that lack what they are about.
    std::size_t left_out = 0;
};

// Names, codes and identifiers may be written in other letters, a number as a text and one entry without its
// list. What nobody has asked for goes. `side_fields` says what an entry is used with that lacks them; a list
// there has a value for each place.
FittedAnswer fit_answer(Json answer, const Json& schema, const Json& side_fields);

// Sources under the ids that were offered, where the answer writes them otherwise: "source:A1" is "a1".
// Others stay as they are.
void name_sources(Json& answer, const std::vector<std::string>& source_ids);

}
