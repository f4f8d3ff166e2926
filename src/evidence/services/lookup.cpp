#include "evidence/services/lookup.h"

#include "evidence/services/crossref.h"
#include "evidence/services/openalex.h"
#include "evidence/services/pubmed.h"
#include "evidence/sources/rules.h"

#include <algorithm>
#include <future>
#include <set>

namespace vellamor::evidence
{

namespace
{

struct Answer {
    std::optional<SourceRecord> work;
    std::optional<AppError> failure;
};

// PubMed leaves out of a query what it doesn't understand, and so may bring another article.
std::optional<SourceRecord> find_in_pubmed(Requests& requests, const WorkIdentifiers& known,
                                           const Patience& patience)
{
    constexpr std::uint32_t MOST_OF_ONE_NUMBER = 2;
    std::vector<std::string> pmids;
    if (known.pmid) {
        pmids = {*known.pmid};
    } else {
        std::string number = known.doi ? *known.doi : *known.pmcid;
        std::erase(number, '"');
        pmids = pubmed::search(requests, fmt::format("\"{}\"{}", number, known.doi ? "[AID]" : ""),
                               "relevance", MOST_OF_ONE_NUMBER, patience)
                    .ids;
    }
    for (SourceRecord& article : pubmed::fetch(requests, pmids, patience))
        if (known.pmid  ? article.pmid == known.pmid
            : known.doi ? article.doi == known.doi
                        : article.pmcid == known.pmcid)
            return std::move(article);
    return std::nullopt;
}

std::string openalex_key(const WorkIdentifiers& known)
{
    return known.openalex_id ? *known.openalex_id
           : known.doi       ? identifiers::doi_address(*known.doi)
           : known.pmid      ? "pmid:" + *known.pmid
                             : "pmcid:" + *known.pmcid;
}

class Search
{
public:
    Search(Requests& requests, WorkIdentifiers known, const JobHandle& job, Silence* silence)
        : requests(requests), known(std::move(known)), job(job), silence(silence)
    {
    }

    Lookup run()
    {
        const WorkIdentifiers first = known;
        ask_all(known);
        learn();
        ask_all(known.without(first));
        job.check_cancelled();
        if (silence)
            note_silence();
        if (!first.doi && leads_elsewhere())
            crossref = Answer{};
        return put_together();
    }

private:
    // Whoever can be asked by these, and doesn't know the work yet.
    void ask_all(const WorkIdentifiers& by)
    {
        const auto begin = [&](SourceProvider service, std::optional<Answer>& answer, bool can_be_asked,
                               auto ask) {
            if (!can_be_asked || (answer && (answer->work || answer->failure)))
                return std::future<void>();
            if (silence && silence->is_left_alone(service)) {
                answer = Answer{.failure = AppError(ErrorCode::NETWORK, "El servicio no responde.")};
                return std::future<void>();
            }
            asked.insert(service);
            return std::async(std::launch::async, [&answer, ask, patience = requests.patience(job)] {
                try {
                    answer = Answer{.work = ask(patience)};
                } catch (...) {
                    answer = Answer{.failure = current_app_error()};
                }
            });
        };
        const std::future<void> answers[] = {
            begin(SourceProvider::CROSSREF, crossref, by.doi.has_value(),
                  [&](const Patience& patience) { return crossref::find(requests, *by.doi, patience); }),
            begin(SourceProvider::PUBMED, pubmed, by.doi || by.pmid || by.pmcid,
                  [&](const Patience& patience) { return find_in_pubmed(requests, by, patience); }),
            begin(SourceProvider::OPENALEX, openalex, !by.empty(),
                  [&](const Patience& patience) {
                      return openalex::find(requests, openalex_key(by), patience);
                  }),
        };
        for (const std::future<void>& answer : answers)
            if (answer.valid())
                answer.wait();
    }

    void learn()
    {
        for (const auto* answer : {&crossref, &pubmed, &openalex}) {
            if (!*answer || !(*answer)->work || is_other(*(*answer)->work))
                continue;
            const WorkIdentifiers told = identifiers_of(*(*answer)->work);
            for (const auto member : {&WorkIdentifiers::doi, &WorkIdentifiers::pmid, &WorkIdentifiers::pmcid})
                if (!(known.*member))
                    known.*member = told.*member;
        }
    }

    bool is_other(const SourceRecord& work) const
    {
        return (known.doi && work.doi && known.doi != work.doi) ||
               (known.pmid && work.pmid && known.pmid != work.pmid);
    }

    // The DOI that PubMed gives an erratum may be that of the article.
    bool leads_elsewhere() const { return openalex && openalex->work && is_other(*openalex->work); }

    void note_silence()
    {
        for (const auto& [service, answer] : {std::pair(SourceProvider::CROSSREF, &crossref),
                                              {SourceProvider::PUBMED, &pubmed},
                                              {SourceProvider::OPENALEX, &openalex}})
            if (asked.contains(service))
                silence->note(service, *answer && (*answer)->failure);
        silence->next_work();
    }

    Lookup put_together()
    {
        Lookup lookup;
        for (const auto& [service, answer] :
             {std::pair(SourceProvider::PUBMED, &pubmed), {SourceProvider::CROSSREF, &crossref}})
            if (*answer && (*answer)->failure)
                lookup.silent.push_back(service);
        for (auto* answer : {&crossref, &pubmed, &openalex}) {
            if (!*answer)
                continue;
            if (!lookup.failure)
                lookup.failure = (*answer)->failure;
            auto& work = (*answer)->work;
            if (!work || is_other(*work))
                continue;
            lookup.told.push_back(*work);
            if (lookup.work)
                merge_from(*lookup.work, *work);
            else
                lookup.work = std::move(work);
        }
        return lookup;
    }

    Requests& requests;
    WorkIdentifiers known;
    const JobHandle& job;
    Silence* const silence;
    std::set<SourceProvider> asked;
    std::optional<Answer> crossref;
    std::optional<Answer> pubmed;
    std::optional<Answer> openalex;
};

}

WorkIdentifiers WorkIdentifiers::without(const WorkIdentifiers& others) const
{
    const auto unless = [](const auto& other, const auto& own) { return other ? std::nullopt : own; };
    return {unless(others.doi, doi), unless(others.pmid, pmid), unless(others.pmcid, pmcid),
            unless(others.openalex_id, openalex_id)};
}

WorkIdentifiers identifiers_of(const identifiers::SourceIdentifier& identifier)
{
    using enum identifiers::Kind;
    WorkIdentifiers known;
    (identifier.kind == DOI     ? known.doi
     : identifier.kind == PMID  ? known.pmid
     : identifier.kind == PMCID ? known.pmcid
                                : known.openalex_id) = identifier.text;
    return known;
}

WorkIdentifiers identifiers_of(const SourceRecord& source)
{
    return {source.doi, source.pmid, source.pmcid, source.openalex_id};
}

bool Silence::is_left_alone(SourceProvider service) const
{
    const auto known = services.find(service);
    return known != services.end() && known->second.works_to_pass > 0;
}

void Silence::note(SourceProvider service, bool has_failed)
{
    Service& known = services[service];
    known.failures = has_failed ? known.failures + 1 : 0;
    if (known.failures >= LONGEST)
        known.works_to_pass = PAUSE + 1;
}

void Silence::next_work()
{
    for (auto& [service, known] : services)
        known.works_to_pass -= known.works_to_pass > 0 ? 1 : 0;
}

bool Silence::is_total() const
{
    constexpr SourceProvider ALL[] = {SourceProvider::CROSSREF, SourceProvider::PUBMED,
                                      SourceProvider::OPENALEX};
    return std::ranges::all_of(ALL, [&](SourceProvider service) {
        const auto known = services.find(service);
        return known != services.end() && known->second.failures >= LONGEST;
    });
}

Lookup find_work(Requests& requests, const WorkIdentifiers& known, const JobHandle& job, Silence* silence)
{
    return Search(requests, known, job, silence).run();
}

}
