#pragma once

#include <optional>
#include <string>
#include <string_view>

// The identifiers of works and people, however they were typed or written. Nothing when a text is none.
namespace vellamor::identifiers
{

// In small letters, without "doi:" or the address of the resolver. No part of it can lead an address
// elsewhere.
std::optional<std::string> normalize_doi(std::string_view text);
// Digits, the first of which isn't 0.
std::optional<std::string> normalize_pmid(std::string_view text);
// "0000-0002-1825-0097", if the last character is the one that belongs to the others.
std::optional<std::string> normalize_orcid(std::string_view text);

enum class Kind { DOI, PMID, PMCID, OPENALEX };

struct SourceIdentifier {
    Kind kind{};
    // "PMC98765" and "W123" with their letters.
    std::string text;

    // "DOI 10.1000/abc", as the user reads it.
    std::string label() const;
};

std::optional<SourceIdentifier> normalize_identifier(std::string_view text);

// A DOI as the end of an address: its slashes part the path, and nothing else in it means anything there.
std::string as_path(std::string_view doi);

// Where a work can be read about.
std::string doi_address(std::string_view doi);
std::string pmid_address(std::string_view pmid);

}
