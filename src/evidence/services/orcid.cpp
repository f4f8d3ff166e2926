#include "evidence/services/orcid.h"

#include "core/text.h"
#include "domain/identifiers.h"

namespace vellamor::evidence::orcid
{

namespace
{

std::string trimmed_at(const Json& value, std::string_view pointer)
{
    return std::string(text::trim(text_at(value, pointer).value_or("")));
}

std::optional<std::string> filled_at(const Json& value, std::string_view pointer)
{
    auto text = text_at(value, pointer);
    return text == "" ? std::nullopt : std::move(text);
}

std::optional<std::string> read_name(const std::string& answer)
{
    const Json person = read_json("ORCID", answer);
    std::string name = trimmed_at(person, "/name/credit-name/value");
    if (name.empty())
        name = text::trim(trimmed_at(person, "/name/given-names/value") + " " +
                          trimmed_at(person, "/name/family-name/value"));
    return name.empty() ? std::nullopt : std::optional(name);
}

std::vector<Affiliation> read_employments(const std::string& answer)
{
    std::vector<Affiliation> affiliations;
    const Json employments = read_json("ORCID", answer);
    for (const Json& group : elements_at(employments, "/affiliation-group")) {
        for (const Json& summary : elements_at(group, "/summaries")) {
            const auto year = [&](std::string_view date) {
                return text::to_number<std::int32_t>(
                    text_at(summary, fmt::format("/employment-summary/{}/year/value", date)).value_or(""));
            };
            Affiliation affiliation = {
                .organization = trimmed_at(summary, "/employment-summary/organization/name"),
                .role = filled_at(summary, "/employment-summary/role-title"),
                .department = filled_at(summary, "/employment-summary/department-name"),
                .start_year = year("start-date"),
                .end_year = year("end-date"),
                .origin = DataOrigin::ORCID};
            if (!affiliation.organization.empty())
                affiliations.push_back(std::move(affiliation));
        }
    }
    return affiliations;
}

std::vector<WorkRef> read_works(const std::string& answer)
{
    std::vector<WorkRef> works;
    const Json record = read_json("ORCID", answer);
    for (const Json& group : elements_at(record, "/group")) {
        WorkRef work = {.title = trimmed_at(group, "/work-summary/0/title/title/value")};
        for (const Json& id : elements_at(group, "/external-ids/external-id")) {
            const auto normalized = text_at(id, "/external-id-normalized/value");
            const std::string value =
                normalized ? *normalized : text_at(id, "/external-id-value").value_or("");
            const auto type = text_at(id, "/external-id-type");
            if (type == "doi" && !work.doi)
                work.doi = identifiers::normalize_doi(value);
            if (type == "pmid" && !work.pmid)
                work.pmid = identifiers::normalize_pmid(value);
        }
        if (!work.title.empty() || work.doi || work.pmid)
            works.push_back(std::move(work));
    }
    return works;
}

}

std::optional<Person> find(Requests& requests, const std::string& orcid_id, const Patience& patience)
{
    const std::string base = fmt::format("{}/{}/", endpoints(requests.context).orcid, orcid_id);
    const auto ask = [&](std::string_view part, auto read) {
        return requests.ask({SourceProvider::ORCID, base + std::string(part)}, patience, read);
    };
    const auto name = ask("person", read_name);
    if (!name)
        return std::nullopt;
    // What isn't public counts as empty.
    return Person{.full_name = *name,
                  .affiliations = ask("employments", read_employments).value_or(std::vector<Affiliation>()),
                  .works = ask("works", read_works).value_or(std::vector<WorkRef>())};
}

}
