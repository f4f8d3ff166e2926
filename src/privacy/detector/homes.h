#pragma once

#include "privacy/detector/judgement.h"

namespace vellamor::privacy
{

// Where somebody lives may be told in any words: "la que está sola, subiendo a la ermita". For texts that may
// tell of a patient.
std::vector<Span> find_homes(std::string_view text, const Clues& clues);

}
