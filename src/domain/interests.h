#pragma once

#include "domain/records/profiles.h"
#include "domain/spanish/prose.h"

// Which of the author's declared interests a text touches.
namespace vellamor::interests
{

// Of what the interest is about, as the author has written it.
std::vector<std::string> named_terms(const ConflictDisclosure& interest, const prose::PhraseSearch& text);

// The day is written 2024-03-01.
bool is_in_period(const ConflictDisclosure& interest, std::string_view day);

}
