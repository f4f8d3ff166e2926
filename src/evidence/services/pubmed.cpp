#include "evidence/services/pubmed.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::evidence::pubmed
{

namespace
{

struct Complaint {
    std::string_view list;
    std::string_view sentence;
};

constexpr Complaint COMPLAINTS[] = {
    {"/errorlist/phrasesnotfound", "PubMed no reconoce {} y lo ha descartado de la consulta."},
    {"/errorlist/fieldsnotfound", "PubMed no reconoce los campos {}."},
    {"/warninglist/quotedphrasesnotfound",
     "PubMed no encuentra la frase {} y la ha descartado de la consulta."},
    {"/warninglist/phrasesignored", "PubMed ha ignorado {}."},
};

std::vector<std::string> warnings_in(const Json& result)
{
    std::vector<std::string> warnings;
    for (const auto& [list, sentence] : COMPLAINTS) {
        std::vector<std::string> phrases;
        for (const std::string& phrase : texts_at(result, list))
            if (!text::trim(phrase).empty())
                phrases.push_back(fmt::format("«{}»", phrase));
        if (!phrases.empty())
            warnings.push_back(fmt::format(fmt::runtime(sentence), fmt::join(phrases, ", ")));
    }
    auto messages = texts_at(result, "/warninglist/outputmessages");
    std::erase(messages, "No items found.");
    if (!messages.empty())
        warnings.push_back(
            fmt::format("PubMed ha ignorado partes sueltas de la consulta: {}.", fmt::join(messages, " ")));
    return warnings;
}

std::string address(Requests& requests, std::string_view path)
{
    return endpoints(requests.context).pubmed + std::string(path);
}

}

Found read_search(const std::string& answer)
{
    const Json reply = read_json("PubMed", answer);
    if (auto objection = text_at(reply, "/esearchresult/ERROR"))
        throw AppError(ErrorCode::PROVIDER_ERROR, "PubMed no ha aceptado la consulta.")
            .with_detail(*std::move(objection))
            .with_recovery("Revisa la sintaxis de la consulta o restablécela a la generada por reglas.");
    const Json* result = member_at(reply, "/esearchresult");
    if (!result || !result->is_object())
        throw unreadable_answer("PubMed", "falta esearchresult");

    Found found = {.ids = texts_at(*result, "/idlist"),
                   .total =
                       text::to_number<std::uint32_t>(text_at(*result, "/count").value_or("")).value_or(0),
                   .warnings = warnings_in(*result),
                   .translation = text_at(*result, "/querytranslation")};
    if (found.translation == "")
        found.translation.reset();
    return found;
}

Found search(Requests& requests, std::string_view query, std::string_view sort, std::uint32_t max_results,
             const Patience& patience, std::uint32_t first)
{
    url::Parameters parameters = {
        {"db", "pubmed"}, {"retmode", "json"}, {"tool", "vellamor"}, {"retmax", std::to_string(max_results)}};
    if (first > 0)
        parameters.emplace_back("retstart", std::to_string(first));
    if (!sort.empty())
        parameters.emplace_back("sort", sort);
    parameters.emplace_back("term", query);
    const std::string url = url::with_parameters(address(requests, "/esearch.fcgi"), parameters);
    auto found = requests.ask({SourceProvider::PUBMED, url}, patience, read_search);
    if (!found)
        throw unreadable_answer("PubMed", "HTTP 404");
    return *std::move(found);
}

std::vector<SourceRecord> fetch(Requests& requests, const std::vector<std::string>& pmids,
                                const Patience& patience)
{
    constexpr std::size_t MOST_AT_ONCE = 100;
    std::vector<std::string> wanted;
    for (const std::string& pmid : pmids)
        if (!pmid.empty() && std::ranges::all_of(pmid, [](char digit) { return text::is_digit(digit); }))
            wanted.push_back(pmid);
    std::map<std::string, SourceRecord> found;
    for (std::size_t start = 0; start < wanted.size(); start += MOST_AT_ONCE) {
        const std::vector<std::string_view> batch(
            wanted.begin() + static_cast<std::ptrdiff_t>(start),
            wanted.begin() + static_cast<std::ptrdiff_t>(std::min(start + MOST_AT_ONCE, wanted.size())));
        const std::string url = address(requests, "/efetch.fcgi?db=pubmed&retmode=xml&tool=vellamor&id=") +
                                text::join(batch, ",");
        auto articles = requests.ask({SourceProvider::PUBMED, url, "text/xml"}, patience, read_articles);
        for (SourceRecord& article : articles.value_or(std::vector<SourceRecord>()))
            found.emplace(*article.pmid, std::move(article));
    }
    std::vector<SourceRecord> articles;
    for (const std::string& pmid : wanted)
        if (const auto article = found.extract(pmid))
            articles.push_back(std::move(article.mapped()));
    return articles;
}

}
