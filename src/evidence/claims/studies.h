#pragma once

#include "domain/records/sources.h"

#include <string>
#include <string_view>

// What an abstract says of its own study, in Spanish or English.
namespace vellamor::evidence
{

// The service knows best. Where it doesn't tell, as with every new article, the abstract does: "We randomised
// 300 adults". Who speaks of the trials of others has made none.
EvidenceType design_of(const SourceRecord& source, std::string_view folded_abstract);

// The words by which the source says that its result is a first one: "pilot study", "post hoc". Else nothing.
std::string reservation_of(std::string_view text);

// "We randomised 300 adults with asthma", but not "It fell more in people with high values".
bool tells_who_was_studied(std::string_view sentence);

// The people to whom the study was limited: "patients with type 2 diabetes". Else nothing.
std::string condition_of(std::string_view text);

}
