#pragma once

#include <string>
#include <string_view>

namespace vellamor::brand
{

// Of up to two names: "Dra. María de la Cruz" gives "MC". Empty when there is none. The page does so too, in
// features/brand/initials.ts; initials_cases.json is for both.
std::string initials_of(std::string_view name);

// Without blanks around them. Fails on what is no monogram.
std::string checked_initials(std::string_view initials);

}
