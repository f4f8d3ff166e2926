#include "evidence/services/crossref.h"

#include "core/text.h"
#include "domain/identifiers.h"
#include "evidence/services/markup.h"
#include "evidence/sources/rules.h"

#include <algorithm>

namespace vellamor::evidence::crossref
{

namespace
{

std::string text_or_empty(const Json& value, std::string_view pointer)
{
    return text_at(value, pointer).value_or("");
}

std::string title_of(const Json& work)
{
    std::string title = without_markup(text_or_empty(work, "/title/0"));
    const std::string subtitle = without_markup(text_or_empty(work, "/subtitle/0"));
    if (!title.empty() && !subtitle.empty() &&
        text::lower(title).find(text::lower(subtitle)) == std::string::npos)
        title += ": " + subtitle;
    return title;
}

std::vector<Author> authors_of(const Json& work)
{
    std::vector<Author> authors;
    for (const Json& person : elements_at(work, "/author")) {
        const auto family = text_at(person, "/family");
        Author author = {.family = family ? *family : text_or_empty(person, "/name"),
                         .given = text_at(person, "/given"),
                         .orcid = identifiers::normalize_orcid(text_or_empty(person, "/ORCID"))};
        if (!author.family.empty())
            authors.push_back(std::move(author));
    }
    return authors;
}

std::vector<SourceNotice> notices_of(const Json& work)
{
    using enum SourceNotice;
    constexpr std::pair<std::string_view, SourceNotice> UPDATES[] = {
        {"retraction", RETRACTED}, {"partial_retraction", RETRACTED},
        {"removal", RETRACTED},    {"withdrawal", WITHDRAWN},
        {"correction", CORRECTED}, {"corrigendum", CORRECTED},
        {"erratum", CORRECTED},    {"expression_of_concern", EXPRESSION_OF_CONCERN},
    };
    std::vector<SourceNotice> notices;
    if (text_at(work, "/type") == "posted-content") {
        notices.push_back(PREPRINT);
        if (!elements_at(work, "/relation/is-preprint-of").empty())
            notices.push_back(HAS_PUBLISHED_VERSION);
    }
    for (const Json& update : elements_at(work, "/updated-by")) {
        std::string type = text::lower(text_or_empty(update, "/type"));
        std::ranges::replace_if(
            type, [](char character) { return character == ' ' || character == '-'; }, '_');
        const auto known =
            std::ranges::find(UPDATES, type, &std::pair<std::string_view, SourceNotice>::first);
        if (known != std::end(UPDATES) && std::ranges::find(notices, known->second) == notices.end())
            notices.push_back(known->second);
    }
    std::ranges::sort(notices);
    return notices;
}

std::optional<SourceRecord> to_source(const Json& work)
{
    const auto doi = identifiers::normalize_doi(text_or_empty(work, "/DOI"));
    if (!doi)
        return std::nullopt;
    SourceRecord source = new_source(SourceProvider::CROSSREF);
    source.doi = doi;
    source.canonical_url = identifiers::doi_address(*doi);
    source.title = title_of(work);
    source.authors = authors_of(work);
    if (std::string journal = on_one_line(text_or_empty(work, "/container-title/0")); !journal.empty())
        source.journal = std::move(journal);
    source.year = year_at(work, "/issued/date-parts/0/0");
    source.volume = text_at(work, "/volume");
    source.issue = text_at(work, "/issue");
    source.pages = text_at(work, "/page");
    source.language = text_at(work, "/language");
    source.license = text_at(work, "/license/0/URL");
    if (std::string abstract = without_markup(text_or_empty(work, "/abstract")); !abstract.empty()) {
        source.abstract_text = std::move(abstract);
        source.text_availability = TextAvailability::ABSTRACT;
    }
    for (const Json& funder : elements_at(work, "/funder"))
        if (const auto name = text_at(funder, "/name");
            name && std::ranges::find(source.funders, *name) == source.funders.end())
            source.funders.push_back(*name);
    for (const std::string_view place : {"/type", "/subtype"})
        if (const auto type = text_at(work, place); type && !type->empty())
            source.publication_types.push_back(*type);
    source.notices = notices_of(work);
    source.evidence_type = classify_evidence_type(source.publication_types, source.title);
    return source;
}

std::vector<SourceRecord> read_works(const std::string& answer)
{
    const Json reply = read_json("Crossref", answer);
    const Json* items = member_at(reply, "/message/items");
    if (!items || !items->is_array())
        throw unreadable_answer("Crossref", "falta items");
    std::vector<SourceRecord> works;
    for (const Json& work : items->get_array())
        if (auto source = to_source(work))
            works.push_back(*std::move(source));
    return works;
}

std::vector<SourceRecord> ask_for_works(Requests& requests, const url::Parameters& parameters,
                                        const Patience& patience)
{
    const std::string url = url::with_parameters(endpoints(requests.context).crossref + "/works", parameters);
    auto works = requests.ask({SourceProvider::CROSSREF, url}, patience, read_works);
    if (!works)
        throw unreadable_answer("Crossref", "HTTP 404");
    return *std::move(works);
}

}

SourceRecord read_work(const std::string& answer)
{
    const Json reply = read_json("Crossref", answer);
    const Json* work = member_at(reply, "/message");
    auto source = work ? to_source(*work) : std::nullopt;
    if (!source)
        throw unreadable_answer("Crossref", "no es una obra");
    return *std::move(source);
}

std::vector<SourceRecord> search(Requests& requests, const WorkSearch& search, const Patience& patience)
{
    url::Parameters parameters = {{"rows", std::to_string(std::clamp(search.max_results, 1U, 50U))},
                                  {"query.bibliographic", search.query}};
    if (search.from_year)
        parameters.emplace_back("filter", fmt::format("from-pub-date:{}", *search.from_year));
    return ask_for_works(requests, parameters, patience);
}

std::optional<SourceRecord> find(Requests& requests, const std::string& doi, const Patience& patience)
{
    const std::string url =
        fmt::format("{}/works/{}", endpoints(requests.context).crossref, identifiers::as_path(doi));
    return requests.ask({SourceProvider::CROSSREF, url}, patience, read_work);
}

std::vector<SourceRecord> find_all(Requests& requests, const std::vector<std::string>& dois,
                                   const Patience& patience)
{
    return ask_for_works(
        requests,
        {{"rows", std::to_string(dois.size())}, {"filter", fmt::format("doi:{}", fmt::join(dois, ",doi:"))}},
        patience);
}

}
