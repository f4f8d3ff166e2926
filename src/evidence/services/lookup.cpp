#include "evidence/services/lookup.h"

#include "evidence/services/crossref.h"
#include "evidence/services/openalex.h"
#include "evidence/services/pubmed.h"
#include "evidence/sources/rules.h"

#include <algorithm>
#include <future>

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
    Search(Requests& requests, WorkIdentifiers known, const JobHandle& job)
        : requests(requests), known(std::move(known)), job(job)
    {
    }

    Lookup run()
    {
        const WorkIdentifiers asked = known;
        ask_all(known);
        learn();
        ask_all(known.without(asked));
        job.check_cancelled();
        if (!asked.doi && leads_elsewhere())
            crossref = Answer{};
        return put_together();
    }

private:
    // Whoever can be asked by these, and doesn't know the work yet.
    void ask_all(const WorkIdentifiers& by)
    {
        const auto begin = [&](std::optional<Answer>& answer, bool can_be_asked, auto ask) {
            if (!can_be_asked || (answer && (answer->work || answer->failure)))
                return std::future<void>();
            return std::async(std::launch::async, [&answer, ask, patience = requests.patience(job)] {
                try {
                    answer = Answer{.work = ask(patience)};
                } catch (...) {
                    answer = Answer{.failure = current_app_error()};
                }
            });
        };
        const std::future<void> answers[] = {
            begin(crossref, by.doi.has_value(),
                  [&](const Patience& patience) { return crossref::find(requests, *by.doi, patience); }),
            begin(pubmed, by.doi || by.pmid || by.pmcid,
                  [&](const Patience& patience) { return find_in_pubmed(requests, by, patience); }),
            begin(openalex, !by.empty(),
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

    Lookup put_together()
    {
        Lookup lookup;
        const auto has_failed = [](const auto& answer) { return answer && answer->failure; };
        lookup.is_without_notices = (has_failed(crossref) || has_failed(pubmed)) &&
                                    (!crossref || has_failed(crossref)) && (!pubmed || has_failed(pubmed));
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

Lookup find_work(Requests& requests, const WorkIdentifiers& known, const JobHandle& job)
{
    return Search(requests, known, job).run();
}

}
