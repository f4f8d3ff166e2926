#include "evidence/sources/orcid_import.h"

#include "core/text.h"
#include "core/time.h"
#include "domain/identifiers.h"
#include "evidence/services/crossref.h"
#include "evidence/services/orcid.h"
#include "evidence/services/pubmed.h"
#include "evidence/sources/library.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// Works that are looked up at one service.
struct Wanted {
    std::vector<std::string> ids;
    // Those that the service was asked for, whether it knows them or not.
    std::size_t asked = 0;
    std::vector<SourceRecord> found;
    std::optional<std::string> failure;
};

// What came before a failure is kept.
template <class Find>
void look_up(Wanted& wanted, std::size_t most_at_once, Find find)
{
    try {
        while (wanted.asked < wanted.ids.size()) {
            const auto start = wanted.ids.begin() + static_cast<std::ptrdiff_t>(wanted.asked);
            const std::size_t count = std::min(most_at_once, wanted.ids.size() - wanted.asked);
            std::ranges::move(find(std::vector(start, start + static_cast<std::ptrdiff_t>(count))),
                              std::back_inserter(wanted.found));
            wanted.asked += count;
        }
    } catch (...) {
        wanted.failure = current_app_error().message;
    }
}

void add_once(std::vector<std::string>& ids, const std::string& id)
{
    if (std::ranges::find(ids, id) == ids.end())
        ids.push_back(id);
}

class Import
{
public:
    Import(Requests& requests, const orcid::Person& person) : requests(requests), person(person) {}

    void run(OrcidImport& result)
    {
        for (const orcid::WorkRef& work : person.works) {
            if (work.doi)
                add_once(dois.ids, *work.doi);
            else if (work.pmid)
                add_once(pmids.ids, *work.pmid);
            else
                result.unresolved_titles.push_back(work.title);
        }
        // A long list goes on where the last import has stopped.
        put_known_last(dois, &SourceRecord::doi);
        put_known_last(pmids, &SourceRecord::pmid);
        const Patience with_crossref = requests.patience({});
        look_up(dois, 20, [&](const auto& ids) { return crossref::find_all(requests, ids, with_crossref); });
        const Patience with_pubmed = requests.patience({});
        look_up(pmids, 100, [&](const auto& ids) { return pubmed::fetch(requests, ids, with_pubmed); });
        if (dois.found.empty() && pmids.found.empty() && (dois.failure || pmids.failure))
            throw AppError(
                ErrorCode::NETWORK,
                "Se ha leído el perfil de ORCID, pero no se han podido comprobar sus publicaciones.")
                .with_detail(fmt::format("{}{}{}", dois.failure.value_or(""),
                                         dois.failure && pmids.failure ? " | " : "",
                                         pmids.failure.value_or("")))
                .with_recovery("Vuelve a intentarlo cuando haya conexión con Crossref y PubMed.");
        take(dois, &SourceRecord::doi, result, [&](const std::string& doi, std::string_view problem) {
            const auto work = std::ranges::find(person.works, doi, &orcid::WorkRef::doi);
            return fmt::format("{} (DOI {} {})", work->title, doi,
                               problem.empty() ? "no encontrado en Crossref" : problem);
        });
        take(pmids, &SourceRecord::pmid, result, [](const std::string& pmid, std::string_view problem) {
            return fmt::format("PMID {} {}", pmid, problem.empty() ? "no encontrado en PubMed" : problem);
        });
    }

private:
    using Number = std::optional<std::string> SourceRecord::*;

    std::optional<SourceRecord> known_work(const std::string& id, Number member)
    {
        SourceRecord wanted;
        wanted.*member = id;
        auto work = stored_work(requests.context, wanted);
        const bool is_from_here =
            work && std::ranges::find(work->confirmed_by, SourceProvider::ORCID) != work->confirmed_by.end();
        return is_from_here ? std::move(work) : std::nullopt;
    }

    void put_known_last(Wanted& wanted, Number member)
    {
        std::ranges::stable_partition(wanted.ids,
                                      [&](const std::string& id) { return !known_work(id, member); });
    }

    template <class Describe>
    void take(Wanted& wanted, Number member, OrcidImport& result, Describe describe)
    {
        for (std::size_t index = 0; index < wanted.ids.size(); ++index) {
            const std::string& id = wanted.ids[index];
            const auto work = std::ranges::find(wanted.found, id, member);
            if (work == wanted.found.end()) {
                if (auto known = index < wanted.asked ? std::nullopt : known_work(id, member)) {
                    result.works.push_back(*std::move(known));
                    continue;
                }
                const bool is_unchecked = index >= wanted.asked;
                result.unchecked_count += is_unchecked;
                const std::string title = describe(id, is_unchecked ? "sin comprobar" : "");
                result.unresolved_titles.emplace_back(text::trim(title));
                continue;
            }
            // By this the author's own works are known.
            work->confirmed_by.push_back(SourceProvider::ORCID);
            result.works.push_back(requests.context.database.write(
                [&](Transaction& transaction) { return keep(requests.context, transaction, *work); }));
        }
    }

    Requests& requests;
    const orcid::Person& person;
    Wanted dois;
    Wanted pmids;
};

}

OrcidImport import_orcid(Requests& requests, const std::string& orcid_id)
{
    const auto id = identifiers::normalize_orcid(orcid_id);
    if (!id)
        throw AppError::invalid_input("El identificador ORCID no es válido.")
            .with_recovery("Debe tener 16 dígitos (el último puede ser X) y un dígito de control correcto.");
    const auto person = orcid::find(requests, *id, requests.patience({}));
    if (!person)
        throw AppError(ErrorCode::NOT_FOUND, "ORCID no tiene ningún registro público con ese identificador.")
            .with_recovery("Comprueba el iD (16 dígitos, p. ej. 0000-0002-1825-0097) y que el perfil sea "
                           "público.");
    OrcidImport result = {
        .orcid_id = *id, .full_name = person->full_name, .affiliations = person->affiliations};
    Import(requests, *person).run(result);
    result.fetched_at = now_rfc3339();
    return result;
}

}
