#pragma once

#include <set>
#include <string>
#include <string_view>

namespace vellamor::claims
{

// "ph" and "f", "th" and "t": as Spanish and English write the same word.
std::string spelled_alike(std::string_view folded_word);

// Drugs are known by their endings. "atorvastatina" and "atorvastatin" have one name.
std::set<std::string> drugs_in(std::string_view folded_text);
// "estatinas" are among those of which one is atorvastatin.
bool is_among(const std::string& drug, const std::set<std::string>& drugs);

}
