#pragma once

#include "domain/records/claims.h"

namespace vellamor::evidence
{

// Who was studied, with what result and for how long, as far as the sentence says so.
ClaimStructure extract_structure(std::string_view sentence);

// One that belongs to nothing yet and hasn't been judged.
Claim new_claim(std::string_view sentence, ClaimKind kind);

}
