#pragma once

#include "domain/records/claims.h"

namespace vellamor::claims
{

// Nothing for a sentence that needs no evidence.
std::optional<ClaimKind> classify_sentence(std::string_view sentence);

}
