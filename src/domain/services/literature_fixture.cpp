#include "domain/services/literature_fixture.h"

#include "core/hash.h"
#include "core/text.h"
#include "core/url.h"

#include <boost/url.hpp>
#include <fmt/format.h>

#include <algorithm>
#include <thread>

namespace vellamor
{

namespace
{

using boost::json::array;
using boost::json::object;
using enum SourceProvider;

TestServer::Reply json(const Json& value)
{
    return {.headers = {{"content-type", "application/json"}}, .body = boost::json::serialize(value)};
}

TestServer::Reply unknown()
{
    return {.status = 404, .headers = {{"content-type", "text/plain"}}, .body = "Resource not found."};
}

std::string escaped(std::string_view text)
{
    std::string result;
    for (const char character : text)
        result += character == '&' ? "&amp;" : character == '<' ? "&lt;" : std::string(1, character);
    return result;
}

std::string pubmed_article(const MadeUpWork& work)
{
    std::string numbers;
    for (const auto& [type, number] : {std::pair("doi", work.doi), {"pmc", work.pmcid}})
        if (!number.empty())
            numbers += fmt::format(R"(<ArticleId IdType="{}">{}</ArticleId>)", type, escaped(number));
    return fmt::format(
        R"(<PubmedArticle><MedlineCitation Status="MEDLINE" Owner="NLM"><PMID Version="1">{0}</PMID>)"
        R"(<Article PubModel="Print"><Journal><JournalIssue CitedMedium="Internet"><Volume>12</Volume>)"
        R"(<Issue>3</Issue><PubDate><Year>{1}</Year><Month>May</Month></PubDate></JournalIssue>)"
        R"(<Title>Revista Ejemplo</Title><ISOAbbreviation>Rev Ejemplo</ISOAbbreviation></Journal>)"
        R"(<ArticleTitle>{2}.</ArticleTitle><Abstract><AbstractText>{3}</AbstractText></Abstract>)"
        R"(<AuthorList CompleteYN="Y"><Author ValidYN="Y"><LastName>{4}</LastName><ForeName>Ana</ForeName>)"
        R"(</Author></AuthorList><Language>spa</Language><PublicationTypeList>)"
        R"(<PublicationType UI="D016428">Journal Article</PublicationType>{5}</PublicationTypeList></Article>)"
        R"(</MedlineCitation><PubmedData><ArticleIdList><ArticleId IdType="pubmed">{0}</ArticleId>{6})"
        R"(</ArticleIdList></PubmedData></PubmedArticle>)",
        work.pmid, work.year, work.title, escaped(work.abstract_text), escaped(work.family),
        work.is_retracted ? R"(<PublicationType UI="D016441">Retracted Publication</PublicationType>)" : "",
        numbers);
}

Json crossref_work(const MadeUpWork& work)
{
    array updates;
    if (work.is_retracted)
        updates.push_back(object{{"type", "retraction"}, {"DOI", work.doi + "-r"}});
    if (!work.update.empty())
        updates.push_back(object{{"type", work.update}, {"DOI", work.doi + "-u"}});
    return object{{"DOI", work.doi},
                  {"type", "journal-article"},
                  {"title", array{work.title}},
                  {"author", array{object{{"given", "Ana"}, {"family", work.family}}}},
                  {"container-title", array{"Revista Ejemplo"}},
                  {"issued", object{{"date-parts", array{array{work.year, 5}}}}},
                  {"abstract", "<jats:p>" + escaped(work.abstract_text) + "</jats:p>"},
                  {"updated-by", updates}};
}

// Those that a search strategy looks for in titles and headings: "asthma"[Title/Abstract] at PubMed, and
// title.search:"asthma"|"copd" at OpenAlex.
std::vector<std::string> phrases_of(std::string_view query)
{
    std::vector<std::string> phrases;
    const bool is_openalex = query.starts_with("title.search:");
    const auto parts = text::split(query.substr(0, is_openalex ? query.find(',') : query.npos), '"');
    for (std::size_t index = 1; index + 1 < parts.size(); index += 2)
        if (is_openalex || parts[index + 1].starts_with("[title/abstract]") ||
            parts[index + 1].starts_with("[mesh"))
            phrases.emplace_back(parts[index]);
    return phrases;
}

Json openalex_work(const MadeUpWork& work)
{
    object index;
    std::int64_t place = 0;
    for (const std::string_view word : text::split_white_space(work.abstract_text))
        index[word].is_array() ? index[word].as_array().push_back(place++)
                               : void(index[word] = array{place++});
    object ids{{"openalex", "https://openalex.org/" + work.openalex_id}};
    if (!work.pmid.empty())
        ids["pmid"] = "https://pubmed.ncbi.nlm.nih.gov/" + work.pmid;
    if (!work.pmcid.empty())
        ids["pmcid"] = "https://www.ncbi.nlm.nih.gov/pmc/articles/" + work.pmcid.substr(3);
    return object{{"id", "https://openalex.org/" + work.openalex_id},
                  {"doi", work.doi.empty() ? Json() : Json("https://doi.org/" + work.doi)},
                  {"title", work.title},
                  {"publication_year", work.year},
                  {"type", "article"},
                  {"ids", ids},
                  {"is_retracted", false},
                  {"abstract_inverted_index", index},
                  {"authorships", array{object{{"author", object{{"display_name", "Ana " + work.family}}}}}}};
}

}

Literature::Literature()
{
    for (const SourceProvider service : {PUBMED, CROSSREF, OPENALEX, ORCID})
        servers.try_emplace(service,
                            [this, service](const Request& request) { return serve(service, request); });
}

std::map<std::string, std::string> Literature::addresses() const
{
    std::map<std::string, std::string> addresses;
    for (const auto& [service, server] : servers)
        addresses[text::lower(to_text(service))] = server.url();
    return addresses;
}

void Literature::add(const MadeUpWork& work)
{
    const std::lock_guard lock(mutex);
    std::erase_if(works, [&](const MadeUpWork& old) { return old.title == work.title; });
    works.push_back(work);
}

void Literature::add(const MadeUpHeading& heading)
{
    const std::lock_guard lock(mutex);
    headings.push_back(heading);
}

void Literature::forget_all()
{
    const std::lock_guard lock(mutex);
    works.clear();
}

void Literature::set(SourceProvider service, const ServiceMood& mood)
{
    const std::lock_guard lock(mutex);
    moods[service] = mood;
}

std::vector<TestServer::Request> Literature::requests(SourceProvider service) const
{
    return servers.at(service).requests();
}

Literature::Reply Literature::serve(SourceProvider service, const Request& request)
{
    std::unique_lock lock(mutex);
    const ServiceMood mood = moods[service];
    lock.unlock();
    std::this_thread::sleep_for(std::chrono::milliseconds(mood.delay_ms));
    if (mood.status != 200)
        return {.status = mood.status, .body = mood.status == 403 ? "Rate Limit Exceeded" : ""};

    const auto target = boost::urls::parse_origin_form(request.target);
    if (!target)
        return {.status = 400};
    Parameters parameters;
    boost::urls::encoding_opts plus;
    plus.space_as_plus = true;
    for (const auto& parameter : target->params(plus))
        parameters[parameter.key] = parameter.value;
    const std::string path = target->path();
    lock.lock();
    Reply reply = service == PUBMED     ? pubmed(path, parameters)
                  : service == CROSSREF ? crossref(path, parameters)
                  : service == OPENALEX ? openalex(path, parameters)
                                        : orcid(path);
    const std::string etag = fmt::format("\"{}\"", sha256(reply.body).substr(0, 16));
    const auto known = request.headers.find("if-none-match");
    if (reply.status == 200 && known != request.headers.end() && known->second == etag)
        return {.status = 304, .headers = {{"ETag", etag}}};
    reply.headers.emplace_back("ETag", etag);
    return reply;
}

// By a number, by the words of the title, or by any phrase of a search strategy.
std::vector<MadeUpWork> Literature::found_by(std::string_view query) const
{
    const std::string folded = text::lower(query);
    const std::vector<std::string> phrases = phrases_of(folded);
    const std::string_view number = std::string_view(folded).substr(0, folded.find('['));
    std::vector<MadeUpWork> found;
    for (const MadeUpWork& work : works) {
        const std::string title = text::lower(work.title);
        const auto has = [&](std::string_view text) { return title.find(text) != title.npos; };
        if (number == "\"" + text::lower(work.doi) + "\"" ||
            number == "\"" + text::lower(work.pmcid) + "\"" ||
            (phrases.empty() ? std::ranges::all_of(text::words(folded), has)
                             : std::ranges::any_of(phrases, has)))
            found.push_back(work);
    }
    return found;
}

Literature::Reply Literature::pubmed(std::string_view path, const Parameters& parameters) const
{
    const auto parameter = [&](const std::string& name) {
        const auto found = parameters.find(name);
        return found == parameters.end() ? std::string() : found->second;
    };
    if (parameter("db") == "mesh")
        return thesaurus(path, parameters);
    if (path == "/efetch.fcgi") {
        std::string articles;
        const std::string ids = parameter("id");
        for (const std::string_view id : text::split(ids, ','))
            for (const MadeUpWork& work : works)
                if (work.pmid == id)
                    articles += pubmed_article(work);
        return {.headers = {{"content-type", "text/xml"}},
                .body =
                    R"(<?xml version="1.0" ?><!DOCTYPE PubmedArticleSet PUBLIC "-//NLM//DTD PubMedArticle, )"
                    R"(1st January 2025//EN" "https://dtd.nlm.nih.gov/ncbi/pubmed/out/pubmed_250101.dtd">)"
                    "<PubmedArticleSet>" +
                    articles + "</PubmedArticleSet>"};
    }
    if (path != "/esearch.fcgi")
        return unknown();
    // Nothing but brackets is no query.
    if (const std::string term = parameter("term");
        term.find_first_not_of("()") == term.npos && !term.empty())
        return json(object{{"esearchresult", object{{"ERROR", "Invalid query"}}}});
    array ids;
    std::size_t count = 0;
    const auto first = text::to_number<std::size_t>(parameter("retstart")).value_or(0);
    const auto most = text::to_number<std::size_t>(parameter("retmax")).value_or(20);
    // What was added first matches best.
    std::vector<MadeUpWork> found = found_by(parameter("term"));
    if (parameter("sort") != "relevance")
        std::ranges::reverse(found);
    for (const MadeUpWork& work : found)
        if (!work.pmid.empty() && ++count > first && count <= first + most)
            ids.emplace_back(work.pmid);
    return json(object{{"header", object{{"type", "esearch"}, {"version", "0.3"}}},
                       {"esearchresult", object{{"count", std::to_string(count)},
                                                {"retmax", std::to_string(ids.size())},
                                                {"retstart", std::to_string(first)},
                                                {"idlist", ids},
                                                {"querytranslation", parameter("term")}}}});
}

Literature::Reply Literature::thesaurus(std::string_view path, const Parameters& parameters) const
{
    const auto number = [](const MadeUpHeading& heading) { return "68" + heading.ui.substr(1); };
    if (path == "/esummary.fcgi") {
        object result;
        for (const std::string_view id : text::split(parameters.at("id"), ','))
            for (const MadeUpHeading& heading : headings)
                if (number(heading) == id) {
                    array terms{heading.name};
                    terms.insert(terms.end(), heading.entry_terms.begin(), heading.entry_terms.end());
                    result[id] = object{{"ds_recordtype", "descriptor"},
                                        {"ds_meshui", heading.ui},
                                        {"ds_meshterms", terms},
                                        {"ds_scopenote", heading.scope_note},
                                        {"ds_idxlinks", array{object{{"treenum", "C14.280"}}}}};
                }
        return json(object{{"result", result}});
    }
    const std::string term = text::lower(parameters.at("term"));
    array ids;
    for (const MadeUpHeading& heading : headings)
        if (text::lower(heading.name + fmt::format("{}", fmt::join(heading.entry_terms, " "))).find(term) !=
            std::string::npos)
            ids.emplace_back(number(heading));
    object result{{"count", std::to_string(ids.size())}, {"idlist", ids}, {"querytranslation", term}};
    if (ids.empty())
        result["errorlist"] = object{{"phrasesnotfound", array{parameters.at("term")}}};
    return json(object{{"esearchresult", result}});
}

Literature::Reply Literature::crossref(std::string_view path, const Parameters& parameters) const
{
    constexpr std::string_view WORKS = "/works";
    if (path != WORKS) {
        for (const MadeUpWork& work : works)
            if (!work.doi.empty() && path == fmt::format("{}/{}", WORKS, work.doi))
                return json(
                    object{{"status", "ok"}, {"message-type", "work"}, {"message", crossref_work(work)}});
        return unknown();
    }
    array items;
    if (const auto query = parameters.find("query.bibliographic"); query != parameters.end()) {
        for (const MadeUpWork& work : found_by(query->second))
            if (!work.doi.empty())
                items.push_back(crossref_work(work));
    } else if (const auto filter = parameters.find("filter"); filter != parameters.end()) {
        for (const std::string_view part : text::split(filter->second, ','))
            for (const MadeUpWork& work : works)
                if (part == "doi:" + work.doi)
                    items.push_back(crossref_work(work));
    }
    return json(object{{"status", "ok"},
                       {"message-type", "work-list"},
                       {"message", object{{"total-results", items.size()}, {"items", items}}}});
}

Literature::Reply Literature::openalex(std::string_view path, const Parameters& parameters) const
{
    if (path != "/works") {
        for (const MadeUpWork& work : works)
            if (!work.openalex_id.empty() &&
                (path == "/works/" + work.openalex_id ||
                 (!work.doi.empty() && path == "/works/https://doi.org/" + work.doi) ||
                 (!work.pmid.empty() && path == "/works/pmid:" + work.pmid) ||
                 (!work.pmcid.empty() && path == "/works/pmcid:" + work.pmcid)))
                return json(openalex_work(work));
        return unknown();
    }
    const auto number = [&](const std::string& name, std::size_t usual) {
        const auto found = parameters.find(name);
        return found == parameters.end() ? usual
                                         : text::to_number<std::size_t>(found->second).value_or(usual);
    };
    const std::size_t most = number("per-page", 25);
    const std::size_t first = (number("page", 1) - 1) * most;
    std::size_t count = 0;
    array results;
    const auto query = parameters.find(parameters.contains("search") ? "search" : "filter");
    if (query != parameters.end())
        for (const MadeUpWork& work : found_by(query->second))
            if (!work.openalex_id.empty() && ++count > first && count <= first + most)
                results.push_back(openalex_work(work));
    return json(object{{"meta", object{{"count", count}}}, {"results", results}});
}

// Everybody who asks has written all the works.
Literature::Reply Literature::orcid(std::string_view path) const
{
    const auto value = [](std::string_view text) { return object{{"value", text}}; };
    if (path.ends_with("/person"))
        return json(object{{"name", object{{"given-names", value("Ana")}, {"family-name", value("Ruiz")}}}});
    if (path.ends_with("/employments")) {
        const object employment{{"organization", object{{"name", "Hospital Ejemplo"}}},
                                {"role-title", "Cardióloga"},
                                {"start-date", object{{"year", value("2015")}}}};
        return json(
            object{{"affiliation-group",
                    array{object{{"summaries", array{object{{"employment-summary", employment}}}}}}}});
    }
    array groups;
    for (const MadeUpWork& work : works) {
        array ids;
        for (const auto& [type, id] : {std::pair("doi", work.doi), {"pmid", work.pmid}})
            if (!id.empty())
                ids.push_back(object{{"external-id-type", type}, {"external-id-value", id}});
        groups.push_back(
            object{{"external-ids", object{{"external-id", ids}}},
                   {"work-summary", array{object{{"title", object{{"title", value(work.title)}}}}}}});
    }
    return json(object{{"group", groups}});
}

}
