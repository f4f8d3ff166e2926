#pragma once

#include "domain/records/sources.h"

#include <set>

// What an abstract says of its own study, in Spanish or English.
namespace vellamor::evidence
{

// The service knows best. Where it doesn't tell, as with every new article, the abstract does: "We randomised
// 300 adults". Who speaks of the trials of others has made none.
EvidenceType design_of(const SourceRecord& source, std::string_view folded_abstract);

// The words by which the source says that its result is a first one: "pilot study", "post hoc". Else nothing.
std::string reservation_of(std::string_view text);

// The people to whom the study was limited: "patients with type 2 diabetes". Else nothing.
std::string condition_of(std::string_view text);

// Drugs are known by their endings. "atorvastatina" and "atorvastatin" have one name.
std::set<std::string> drugs_in(std::string_view folded_text);
// "estatinas" are among those of which one is atorvastatin.
bool is_among(const std::string& drug, const std::set<std::string>& drugs);

}
