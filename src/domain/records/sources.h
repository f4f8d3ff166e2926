#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(SourceProvider, PUBMED, CROSSREF, OPENALEX, ORCID, MANUAL)
CHOICE(EvidenceType, GUIDELINE, SYSTEMATIC_REVIEW, META_ANALYSIS, RANDOMIZED_TRIAL, OBSERVATIONAL,
       CASE_REPORT, NARRATIVE_REVIEW, PREPRINT, EDITORIAL, OTHER, UNKNOWN)
CHOICE(TextAvailability, METADATA_ONLY, ABSTRACT, FULL_TEXT)
CHOICE(SourceNotice, RETRACTED, EXPRESSION_OF_CONCERN, CORRECTED, PREPRINT, HAS_PUBLISHED_VERSION, WITHDRAWN)
CHOICE(SourceValidationStatus, PENDING, VALIDATED, NOT_FOUND, MISMATCH, UNREACHABLE)
// From least to most.
CHOICE(ValidationLevel, NONE, EXISTENCE_METADATA, TITLE_ABSTRACT, FULL_TEXT, HUMAN_EDITORIAL)

struct Author {
    std::string family;
    std::optional<std::string> given;
    std::optional<std::string> orcid;

    bool operator==(const Author&) const = default;
};
RECORD(Author, family, given, orcid)

// One bibliographic work. Its version rises when something that matters to a claim changes.
struct SourceRecord {
    std::string id;
    SourceProvider provider{};
    std::vector<SourceProvider> confirmed_by;
    std::string title;
    std::vector<Author> authors;
    std::optional<std::string> journal;
    std::optional<std::int32_t> year;
    std::optional<std::string> volume;
    std::optional<std::string> issue;
    std::optional<std::string> pages;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    std::optional<std::string> pmcid;
    std::optional<std::string> openalex_id;
    std::string canonical_url;
    std::optional<std::string> abstract_text;
    std::vector<std::string> publication_types;
    EvidenceType evidence_type = EvidenceType::UNKNOWN;
    TextAvailability text_availability{};
    std::optional<std::string> license;
    std::vector<SourceNotice> notices;
    SourceValidationStatus validation_status{};
    ValidationLevel validation_level{};
    std::string retrieved_at;
    std::string last_checked_at;
    std::uint32_t version = 1;
    std::optional<std::string> language;
    std::vector<std::string> funders;
};
RECORD(SourceRecord, id, provider, confirmed_by, title, authors, journal, year, volume, issue, pages, doi,
       pmid, pmcid, openalex_id, canonical_url, abstract_text, publication_types, evidence_type,
       text_availability, license, notices, validation_status, validation_level, retrieved_at,
       last_checked_at, version, language, funders)
DOCUMENT(SourceRecord)

// It was retracted or taken back: nothing can rest on it any more.
bool is_withdrawn(const SourceRecord& source);

}
