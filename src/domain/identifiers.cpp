#include "domain/identifiers.h"

#include "core/text.h"
#include "core/url.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::identifiers
{

namespace
{

constexpr std::string_view DOI_SITE = "https://doi.org/";
constexpr std::string_view PUBMED_SITE = "https://pubmed.ncbi.nlm.nih.gov/";
constexpr std::string_view OPENALEX_SITE = "https://openalex.org/";

bool are_digits(std::string_view text)
{
    return !text.empty() &&
           std::ranges::all_of(text, [](char character) { return text::is_digit(character); });
}

bool remove_prefix(std::string_view& text, std::string_view prefix)
{
    if (!text.starts_with(prefix))
        return false;
    text.remove_prefix(prefix.size());
    return true;
}

template <std::size_t count>
void remove_one_prefix(std::string_view& text, const std::string_view (&prefixes)[count])
{
    for (const std::string_view prefix : prefixes)
        if (remove_prefix(text, prefix))
            return;
}

// ISO 7064 MOD 11-2.
char check_character(std::string_view digits)
{
    int total = 0;
    for (const char digit : digits)
        total = (total + digit - '0') * 2;
    const int check = (12 - total % 11) % 11;
    return check == 10 ? 'X' : static_cast<char>('0' + check);
}

}

std::optional<std::string> normalize_doi(std::string_view text)
{
    constexpr std::string_view PREFIXES[] = {
        DOI_SITE, "http://doi.org/", "https://dx.doi.org/", "http://dx.doi.org/", "doi.org/", "doi:"};
    const std::string folded = text::lower(text::trim(text));
    std::string_view doi = folded;
    remove_one_prefix(doi, PREFIXES);
    doi = text::trim(doi);
    doi = doi.substr(0, doi.find_last_not_of(".,\"');]") + 1);

    const std::size_t slash = doi.find('/');
    if (slash == doi.npos || slash + 1 == doi.size() || !doi.starts_with("10."))
        return std::nullopt;
    const std::string_view registrant = doi.substr(3, slash - 3);
    const auto leads_elsewhere = [](std::string_view part) { return part == "." || part == ".."; };
    if (registrant.size() < 4 || registrant.size() > 9 || !are_digits(registrant) ||
        text::split_white_space(doi).size() != 1 ||
        std::ranges::any_of(text::split(doi, '/'), leads_elsewhere))
        return std::nullopt;
    return std::string(doi);
}

std::optional<std::string> normalize_pmid(std::string_view text)
{
    constexpr std::string_view PREFIXES[] = {"pmid:", "pmid", PUBMED_SITE};
    constexpr std::size_t MOST_DIGITS = 9;
    const std::string folded = text::lower(text::trim(text));
    std::string_view pmid = folded;
    remove_one_prefix(pmid, PREFIXES);
    pmid = text::trim(pmid);
    pmid = pmid.substr(0, pmid.find_last_not_of('/') + 1);
    if (pmid.size() > MOST_DIGITS || !are_digits(pmid) || pmid.find_first_not_of('0') == pmid.npos)
        return std::nullopt;
    return std::string(pmid.substr(pmid.find_first_not_of('0')));
}

std::optional<std::string> normalize_orcid(std::string_view text)
{
    text = text::trim(text);
    while (remove_prefix(text, "https://orcid.org/") || remove_prefix(text, "http://orcid.org/")) {
    }
    std::string orcid = text::upper(text);
    std::erase(orcid, '-');
    if (orcid.size() != 16 || !are_digits(std::string_view(orcid).substr(0, 15)) ||
        orcid[15] != check_character(std::string_view(orcid).substr(0, 15)))
        return std::nullopt;
    for (const std::size_t place : {12, 8, 4})
        orcid.insert(place, 1, '-');
    return orcid;
}

std::string SourceIdentifier::label() const
{
    switch (kind) {
    case Kind::DOI:
        return "DOI " + text;
    case Kind::PMID:
        return "PMID " + text;
    case Kind::OPENALEX:
        return "OpenAlex " + text;
    default:
        return text;
    }
}

std::optional<SourceIdentifier> normalize_identifier(std::string_view text)
{
    if (auto doi = normalize_doi(text))
        return SourceIdentifier{Kind::DOI, *std::move(doi)};
    const std::string folded = text::lower(text::trim(text));
    std::string_view id = folded;
    if (remove_prefix(id, "pmc") && are_digits(id))
        return SourceIdentifier{Kind::PMCID, "PMC" + std::string(id)};
    id = folded;
    remove_prefix(id, OPENALEX_SITE);
    if (remove_prefix(id, "w") && are_digits(id))
        return SourceIdentifier{Kind::OPENALEX, "W" + std::string(id)};
    if (auto pmid = normalize_pmid(text))
        return SourceIdentifier{Kind::PMID, *std::move(pmid)};
    return std::nullopt;
}

std::string as_path(std::string_view doi)
{
    std::vector<std::string> segments;
    for (const std::string_view segment : text::split(doi, '/'))
        segments.push_back(url::escape_segment(segment));
    return fmt::format("{}", fmt::join(segments, "/"));
}

std::string doi_address(std::string_view doi)
{
    return std::string(DOI_SITE) + as_path(doi);
}

std::string pmid_address(std::string_view pmid)
{
    return std::string(PUBMED_SITE) + std::string(pmid) + "/";
}

}
