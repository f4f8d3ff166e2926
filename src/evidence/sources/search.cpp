#include "evidence/sources/search.h"

#include "core/text.h"
#include "domain/services/outside_questions.h"
#include "evidence/services/crossref.h"
#include "evidence/services/openalex.h"
#include "evidence/services/pubmed.h"
#include "evidence/sources/library.h"
#include "evidence/sources/rules.h"

#include <algorithm>
#include <future>

namespace vellamor::evidence
{

namespace
{

constexpr std::uint32_t MOST_RESULTS = 50;

struct Answer {
    std::vector<SourceRecord> works;
    std::optional<std::string> issue;
};

Answer ask(Requests& requests, const std::string& provider, const WorkSearch& search)
{
    const auto service = searched_service(provider);
    if (!service)
        return {.issue = "Proveedor no disponible."};
    try {
        return {.works = search_service(requests, *service, search)};
    } catch (...) {
        return {.issue = current_app_error().message};
    }
}

bool is_one_work(const SourceRecord& one, const SourceRecord& other)
{
    constexpr float SAME_TITLE = 0.9F;
    return !contradicts(one, other) &&
           (shares_identifier(one, other) ||
            (one.year == other.year && title_similarity(one.title, other.title) >= SAME_TITLE));
}

}

std::vector<SourceRecord> search_service(Requests& requests, SourceProvider service, const WorkSearch& search,
                                         const JobHandle& job)
{
    const Patience patience = requests.patience(job);
    if (service == SourceProvider::CROSSREF)
        return crossref::search(requests, search, patience);
    if (service == SourceProvider::OPENALEX)
        return openalex::search(requests, search, patience);
    const std::string query = search.from_year
                                  ? fmt::format("({}) AND {}:3000[dp]", search.query, *search.from_year)
                                  : search.query;
    return pubmed::fetch(requests,
                         pubmed::search(requests, query, search.wants_newest ? "" : "relevance",
                                        std::clamp(search.max_results, 1U, 100U), patience)
                             .ids,
                         patience);
}

SourceSearchResult search_sources(Requests& requests, const SourceSearchArgs& args)
{
    constexpr std::size_t SHORTEST = 3;
    const WorkSearch search = {.query = std::string(text::trim(args.query)),
                               .max_results = std::clamp(args.max_results.value_or(10), 1U, MOST_RESULTS)};
    if (text::length(search.query) < SHORTEST)
        throw AppError::invalid_input("Escribe al menos 3 caracteres para buscar.");
    require_question_allowed(requests.context, search.query);

    const std::vector<std::string> providers =
        args.providers.value_or(std::vector<std::string>{"pubmed", "crossref", "openalex"});
    // Each is asked once, however often it is named.
    std::map<std::string, std::shared_future<Answer>> answers;
    for (const std::string& provider : providers)
        if (!answers.contains(provider))
            answers.emplace(
                provider, std::async(searched_service(provider) ? std::launch::async : std::launch::deferred,
                                     [&, provider] { return ask(requests, provider, search); }));

    SourceSearchResult result;
    for (const std::string& provider : providers) {
        const Answer& answer = answers.at(provider).get();
        if (answer.issue)
            result.provider_issues.push_back({provider, *answer.issue});
        for (const SourceRecord& work : answer.works) {
            const auto known = std::ranges::find_if(result.candidates, [&](const auto& candidate) {
                return is_one_work(candidate.record, work);
            });
            if (known == result.candidates.end())
                result.candidates.push_back({.record = work});
            else
                merge_from(known->record, work);
        }
    }
    for (auto& [record, import_identifier, saved_source_id] : result.candidates) {
        import_identifier = record.doi ? record.doi : record.pmid ? record.pmid : record.openalex_id;
        if (const auto stored = stored_work(requests.context, record))
            saved_source_id = stored->id;
    }
    return result;
}

}
