#pragma once

#include "core/json.h"
#include "domain/records/sources.h"

#include <set>

// What holds for every bibliographic record, whoever brought it.
namespace vellamor::evidence
{

// As a service's answer begins.
SourceRecord new_source(SourceProvider provider);

// Nothing where the answer says something else than a year.
std::optional<std::int32_t> year_at(const Json& work, std::string_view pointer);

EvidenceType classify_evidence_type(const std::vector<std::string>& publication_types,
                                    std::string_view title);

// Completes what is known of a work with what another record says of it.
void merge_from(SourceRecord& target, const SourceRecord& donor);

// Works with different DOIs or PMIDs are never one.
bool contradicts(const SourceRecord& one, const SourceRecord& other);
bool shares_identifier(const SourceRecord& one, const SourceRecord& other);

// The share of their words that two titles have in common.
float title_similarity(std::string_view one, std::string_view other);
// Whether a title that somebody has typed can be that of the work.
bool is_title_of(std::string_view typed, const SourceRecord& work);

// The same for many titles of which each is read once.
using TitleWords = std::set<std::string>;
TitleWords words_of_title(std::string_view title);
float similarity(const TitleWords& one, const TitleWords& other);

}
