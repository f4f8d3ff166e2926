#include "domain/identifiers.h"

#include "core/text.h"
#include "core/url.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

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

// "(" for "%28", as browsers write it in the address that a user copies. Any other "%" is one.
std::string unescaped(std::string_view text)
{
    std::string plain;
    for (std::size_t place = 0; place < text.size(); ++place) {
        unsigned code = 0;
        const char* const digits = text.data() + place + 1;
        if (text[place] == '%' && text.size() - place > 2 &&
            std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2) {
            plain += static_cast<char>(code);
            place += 2;
        } else {
            plain += text[place];
        }
    }
    return plain;
}

bool is_number_after(std::string_view text, std::string_view prefix)
{
    return text.starts_with(prefix) && are_digits(text.substr(prefix.size()));
}

// What publishers put behind the DOI in the address of an article, perhaps with a language: "/full/es".
std::string_view without_view(std::string_view doi)
{
    constexpr std::string_view VIEWS[] = {"/full", "/fulltext", "/abstract", "/summary", "/pdf",     "/epdf",
                                          "/html", "/meta",     ".pdf",      ".full",    ".abstract"};
    for (const std::string_view view : VIEWS) {
        const std::size_t place = doi.rfind(view);
        const std::string_view rest = place == doi.npos ? "" : doi.substr(place + view.size());
        if (place != doi.npos && (rest.empty() || (rest.size() == 3 && rest[0] == '/')))
            return doi.substr(0, place);
    }
    return doi;
}

// What the address of an article's page says of it: those of PubMed and PMC, and publishers' with a DOI.
std::optional<SourceIdentifier> in_address(std::string_view text)
{
    const std::string folded = text::lower(text::trim(text));
    const auto address = url::parse(folded.starts_with("http") ? folded : "https://" + folded);
    if (!address || (!folded.starts_with("http") && folded.find('/') == folded.npos))
        return std::nullopt;
    const std::string path = unescaped(address->path);
    const bool is_archive =
        address->host.ends_with("ncbi.nlm.nih.gov") || address->host.ends_with("europepmc.org");
    if (is_archive)
        for (const std::string_view part : text::split(path, '/')) {
            if (is_number_after(part, "pmc"))
                return SourceIdentifier{Kind::PMCID, text::upper(part)};
            if (auto pmid = are_digits(part) ? normalize_pmid(part) : std::nullopt)
                return SourceIdentifier{Kind::PMID, *std::move(pmid)};
        }
    const std::size_t start = path.find("/10.");
    if (auto doi = start == path.npos ? std::nullopt
                                      : normalize_doi(without_view(std::string_view(path).substr(start + 1))))
        return SourceIdentifier{Kind::DOI, *std::move(doi)};
    return std::nullopt;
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
    const std::string plain = unescaped(text::trim(doi));
    doi = plain;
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
    pmid = pmid.substr(0, pmid.find_last_not_of("/.,;)]") + 1);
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
    // "(doi: 10.1000/abc)", as it stands in a text.
    text = text::trim(text);
    text.remove_prefix(std::min(text.find_first_not_of("(["), text.size()));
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
    return in_address(text);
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
