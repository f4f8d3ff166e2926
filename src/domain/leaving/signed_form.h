#pragma once

#include "core/store/database.h"
#include "domain/records/decks.h"
#include "domain/records/edls.h"

// The text that a signature covers of records which go on growing: their members are named one by one.
//
// What is new in such a record doesn't compile here until somebody names it. If it changes what others see or
// hear, it is written behind the others, and only when it isn't as it was for everybody before: then what was
// signed stays signed.
namespace vellamor::leaving
{

std::string signed_form(const EditDecisionList& edl);
std::string signed_form(const Deck& deck);

// By this a signature knows a deck again. Its pictures count by what they show, wherever their files lie.
std::string signed_hash(Queries& database, const Deck& deck);
// The same as it was at first, with the places of the files.
std::string first_signed_hash(const Deck& deck);

}
