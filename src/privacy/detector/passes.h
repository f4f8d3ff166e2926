#pragma once

#include "privacy/detector/detector.h"
#include "privacy/detector/name_reader.h"

// Each pass looks through the whole text for one kind of data and adds what it finds; which of several finds
// in one place holds is decided afterwards.
namespace vellamor::privacy
{

using Matches = std::vector<DetectorMatch>;

void find_identifiers(std::string_view text, Matches& matches);
void find_phones(std::string_view text, Matches& matches);
void find_dictated(std::string_view text, Matches& matches);
void find_addresses(std::string_view text, Matches& matches);
void find_dates(std::string_view text, Matches& matches);
void find_ages(std::string_view text, Matches& matches);
void find_in_tables(std::string_view text, Matches& matches);
void find_names(const NameReader& reader, Matches& matches);
void drop_own_names(std::string_view text, const std::vector<std::string>& own_names, Matches& matches);

// All that the rules find, before anything is decided.
Matches find_by_rules(const NameReader& reader);

// Doubts what rather belongs to an institution or a colleague, and adds what no rule finds.
void weigh(const NameReader& reader, Matches& found);

// Who was named once is known: the parts of the names that were kept, wherever else they stand alone. Those
// of them that a public role had excused are so no longer.
Matches find_names_again(const NameReader& reader, Matches& kept);

// Sentences that say several things about one person which together may tell who it is. They are made of
// the matches that were kept, which stand in the order of the text.
Matches find_combinations(std::string_view text, const Matches& kept);

}
