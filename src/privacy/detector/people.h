#pragma once

#include "privacy/detector/passes.h"

namespace vellamor::privacy
{

// Somebody whom a text names, with every place where it does: "Carmen Ruiz", "Carmen", "la señora Ruiz".
struct Person {
    std::vector<Span> names;
};

// Whoever the rules have found, and whatever else is written like a name. That they are people only the
// judgement can tell.
std::vector<Person> people_in(const NameReader& reader, const Matches& found);

}
