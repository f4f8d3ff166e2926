#pragma once

#include "core/describe.h"

namespace vellamor::library
{

// A health profession or medical specialty that the program knows, with the headings under which the MeSH
// thesaurus files what belongs to it.
struct Specialty {
    std::string slug;
    std::string label;
    std::vector<std::string> search_terms;
};
RECORD(Specialty, slug, label, search_terms)

// All when nothing is looked for. Those of which a word begins with the text come first.
std::vector<Specialty> search_specialties(std::string_view text);

// The one with that name or another usual name of it.
std::optional<Specialty> match_specialty(std::string_view label);

}
