#pragma once

#include "privacy/detector.h"

// Each pass looks through the whole text for one kind of data and adds what it finds; which of several finds
// in one place holds is decided afterwards.
namespace vellamor::privacy
{

using Matches = std::vector<DetectorMatch>;

void find_identifiers(std::string_view text, Matches& matches);
void find_phones(std::string_view text, Matches& matches);
void find_addresses(std::string_view text, Matches& matches);
void find_dates(std::string_view text, Matches& matches);
void find_ages(std::string_view text, Matches& matches);
void find_names(std::string_view text, Matches& matches);

// Sentences that say several things about one person which together may tell who it is. They are made of
// the matches that were kept, which stand in the order of the text.
Matches find_combinations(std::string_view text, const Matches& kept);

}
