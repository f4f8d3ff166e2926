#pragma once

#include <set>
#include <string>
#include <string_view>

// Drugs are known by their endings, in Spanish and English alike.
namespace vellamor::claims
{

// "amoxicilina" and "amoxicillin" begin alike then. Takes a folded word.
std::string spelled_alike(std::string_view word);

// Those that a folded text names: "atorvastatina" and "atorvastatin" have one name here.
std::set<std::string> drugs_in(std::string_view folded_text);

// "estatinas" are among those of which one is atorvastatin.
bool is_among(const std::string& drug, const std::set<std::string>& drugs);

}
