#include "evidence/services/openalex.h"

#include "core/text.h"
#include "domain/identifiers.h"
#include "domain/strategies.h"
#include "evidence/services/markup.h"
#include "evidence/sources/rules.h"

#include <algorithm>
#include <map>

namespace vellamor::evidence::openalex
{

namespace
{

constexpr std::string_view SITE = "https://openalex.org/";

// "W123" of "https://openalex.org/W123".
std::string last_part(const std::string& address)
{
    return address.substr(address.rfind('/') + 1);
}

std::vector<Author> authors_of(const Json& work)
{
    std::vector<Author> authors;
    for (const Json& authorship : elements_at(work, "/authorships")) {
        const auto name = text_at(authorship, "/author/display_name");
        if (!name)
            continue;
        const std::size_t blank = name->rfind(' ');
        authors.push_back(
            {.family = name->substr(blank + 1),
             .given = blank == name->npos ? std::nullopt : std::optional(name->substr(0, blank)),
             .orcid = identifiers::normalize_orcid(text_at(authorship, "/author/orcid").value_or(""))});
    }
    return authors;
}

// The service gives the places of each word.
std::optional<std::string> abstract_of(const Json& work)
{
    const Json* index = member_at(work, "/abstract_inverted_index");
    if (!index || !index->is_object())
        return std::nullopt;
    std::map<std::int64_t, std::string_view> words;
    for (const auto& [word, places] : index->get_object()) {
        if (!places.is_array())
            return std::nullopt;
        for (const Json& place : places.get_array()) {
            if (!place.is_int64() || place.get_int64() < 0)
                return std::nullopt;
            words[place.get_int64()] = word;
        }
    }
    std::vector<std::string_view> in_order;
    for (const auto& [place, word] : words)
        in_order.push_back(word);
    return words.empty() ? std::nullopt : std::optional(text::join(in_order, " "));
}

std::optional<std::string> pages_of(const Json& work)
{
    const auto first = text_at(work, "/biblio/first_page");
    const auto last = text_at(work, "/biblio/last_page");
    return first && last && first != last ? std::optional(*first + "-" + *last) : first;
}

void read_identifiers(const Json& work, SourceRecord& source)
{
    source.doi = identifiers::normalize_doi(text_at(work, "/doi").value_or(""));
    source.pmid = identifiers::normalize_pmid(last_part(text_at(work, "/ids/pmid").value_or("")));
    if (const std::string pmcid = text::upper(last_part(text_at(work, "/ids/pmcid").value_or("")));
        !pmcid.empty())
        source.pmcid = pmcid.starts_with("PMC") ? pmcid : "PMC" + pmcid;
    source.canonical_url =
        source.doi ? identifiers::doi_address(*source.doi) : std::string(SITE) + *source.openalex_id;
}

std::optional<SourceRecord> to_source(const Json& work)
{
    const auto id = text_at(work, "/id");
    if (!id)
        return std::nullopt;
    SourceRecord source = new_source(SourceProvider::OPENALEX);
    source.openalex_id = last_part(*id);
    read_identifiers(work, source);
    const auto title = text_at(work, "/title");
    source.title = without_markup(title ? *title : text_at(work, "/display_name").value_or(""));
    source.year = year_at(work, "/publication_year");
    source.authors = authors_of(work);
    source.journal = text_at(work, "/primary_location/source/display_name");
    source.license = text_at(work, "/primary_location/license");
    source.volume = text_at(work, "/biblio/volume");
    source.issue = text_at(work, "/biblio/issue");
    source.pages = pages_of(work);
    source.language = text_at(work, "/language");
    source.abstract_text = abstract_of(work);
    if (source.abstract_text)
        source.text_availability = TextAvailability::ABSTRACT;
    for (const Json& funder : elements_at(work, "/funders"))
        if (const auto name = text_at(funder, "/display_name");
            name && std::ranges::find(source.funders, *name) == source.funders.end())
            source.funders.push_back(*name);
    const auto type = text_at(work, "/type");
    if (type && !type->empty())
        source.publication_types = {*type};
    if (const Json* is_retracted = member_at(work, "/is_retracted"); is_retracted && *is_retracted == true)
        source.notices.push_back(SourceNotice::RETRACTED);
    if (type == "preprint")
        source.notices.push_back(SourceNotice::PREPRINT);
    source.evidence_type = classify_evidence_type(source.publication_types, source.title);
    return source;
}

StrategyAnswer read_works(const std::string& answer)
{
    constexpr std::size_t LONGEST_REASON = 300;
    const Json reply = read_json("OpenAlex", answer);
    const Json* results = member_at(reply, "/results");
    if (!results || !results->is_array()) {
        const auto message = text_at(reply, "/message");
        const std::string reason =
            message ? *message : text_at(reply, "/error").value_or("respuesta sin lista de resultados");
        throw AppError(ErrorCode::PROVIDER_ERROR, "OpenAlex no ha aceptado la consulta.")
            .with_detail(std::string(text::first_characters(reason, LONGEST_REASON)))
            .with_recovery("Revisa la sintaxis de la consulta o restablécela a la generada por reglas.");
    }
    StrategyAnswer works = {.total = count_at(reply, "/meta/count")};
    for (const Json& work : results->get_array())
        if (auto source = to_source(work))
            works.works.push_back(*std::move(source));
    return works;
}

StrategyAnswer ask_for_works(Requests& requests, const std::string& url, const Patience& patience)
{
    auto works = requests.ask({SourceProvider::OPENALEX, url}, patience, read_works);
    if (!works)
        throw AppError(ErrorCode::PROVIDER_ERROR, "OpenAlex no ha aceptado la consulta.")
            .with_detail("HTTP 404");
    return *std::move(works);
}

}

SourceRecord read_work(const std::string& answer)
{
    auto source = to_source(read_json("OpenAlex", answer));
    if (!source)
        throw unreadable_answer("OpenAlex", "no es una obra");
    return *std::move(source);
}

std::vector<SourceRecord> search(Requests& requests, const WorkSearch& search, const Patience& patience)
{
    url::Parameters parameters = {{"per-page", std::to_string(std::clamp(search.max_results, 1U, 50U))},
                                  {"search", search.query}};
    if (search.from_year)
        parameters.emplace_back("filter", fmt::format("from_publication_date:{}-01-01", *search.from_year));
    return ask_for_works(requests,
                         url::with_parameters(endpoints(requests.context).openalex + "/works", parameters),
                         patience)
        .works;
}

std::optional<SourceRecord> find(Requests& requests, const std::string& key, const Patience& patience)
{
    return requests.ask({SourceProvider::OPENALEX, endpoints(requests.context).openalex + "/works/" + key},
                        patience, read_work);
}

StrategyAnswer ask(Requests& requests, const std::string& query, std::uint32_t max_results,
                   std::uint32_t page, const Patience& patience)
{
    if (query.find("{desde}") != query.npos || query.find("{hasta}") != query.npos)
        throw AppError::internal("consulta de OpenAlex con marcadores de fecha sin resolver");
    StrategyAnswer answer = ask_for_works(
        requests,
        strategies::openalex_works_url(endpoints(requests.context).openalex, query, max_results, page),
        patience);
    // The service gives one at least.
    if (max_results == 0)
        answer.works.clear();
    return answer;
}

}
