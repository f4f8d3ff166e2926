#include "evidence/services/mesh.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::evidence::mesh
{

namespace
{

constexpr std::string_view SERVICE = "La NLM";

struct Found {
    HeadingsAnswer answer;
    std::vector<std::string> ids;
};

Json parse(const std::string& answer, std::string_view member)
{
    const Json reply = read_json(SERVICE, answer);
    const Json* result = member_at(reply, fmt::format("/{}", member));
    if (!result || !result->is_object())
        throw unreadable_answer(SERVICE, fmt::format("falta {}", member));
    return *result;
}

Found read_search(const std::string& answer)
{
    const Json result = parse(answer, "esearchresult");
    if (auto objection = text_at(result, "/ERROR"))
        throw AppError(ErrorCode::PROVIDER_ERROR, "La NLM no ha aceptado la búsqueda en el tesauro MeSH.")
            .with_detail(*std::move(objection));
    Found found = {
        .answer = {.total =
                       text::to_number<std::uint32_t>(text_at(result, "/count").value_or("")).value_or(0),
                   .not_found = texts_at(result, "/errorlist/phrasesnotfound"),
                   .translation = text_at(result, "/querytranslation")},
        .ids = texts_at(result, "/idlist")};
    if (found.answer.translation == "")
        found.answer.translation.reset();
    return found;
}

bool is_descriptor_id(std::string_view id)
{
    return id.size() > 1 && id.front() == 'D' &&
           std::ranges::all_of(id.substr(1), [](char character) { return text::is_digit(character); });
}

std::optional<MeshDescriptor> to_descriptor(const Json& entry, const std::string& now)
{
    std::vector<std::string> terms = texts_at(entry, "/ds_meshterms");
    MeshDescriptor descriptor = {.ui = text_at(entry, "/ds_meshui").value_or(""), .retrieved_at = now};
    if (text_at(entry, "/ds_recordtype") != "descriptor" || !is_descriptor_id(descriptor.ui) ||
        terms.empty() || text::trim(terms.front()).empty())
        return std::nullopt;
    descriptor.name = terms.front();
    descriptor.entry_terms.assign(terms.begin() + 1, terms.end());
    if (std::string note(text::trim(text_at(entry, "/ds_scopenote").value_or(""))); !note.empty())
        descriptor.scope_note = std::move(note);
    for (const Json& link : elements_at(entry, "/ds_idxlinks"))
        if (auto number = text_at(link, "/treenum"))
            descriptor.tree_numbers.push_back(*std::move(number));
    return descriptor;
}

std::vector<MeshDescriptor> read_summaries(const std::string& answer, const std::vector<std::string>& ids)
{
    const Json result = parse(answer, "result");
    const std::string now = now_rfc3339();
    std::vector<MeshDescriptor> descriptors;
    for (const std::string& id : ids) {
        const Json* entry = result.get_object().if_contains(id);
        auto descriptor = entry ? to_descriptor(*entry, now) : std::nullopt;
        if (descriptor &&
            std::ranges::find(descriptors, descriptor->ui, &MeshDescriptor::ui) == descriptors.end())
            descriptors.push_back(*std::move(descriptor));
    }
    return descriptors;
}

}

HeadingsAnswer search(Requests& requests, const std::string& term, std::uint32_t max_results,
                      const Patience& patience)
{
    const auto ask = [&](std::string_view path, url::Parameters parameters, auto read) {
        parameters.insert(parameters.begin(), {{"db", "mesh"}, {"retmode", "json"}, {"tool", "vellamor"}});
        const std::string url =
            url::with_parameters(endpoints(requests.context).pubmed + std::string(path), parameters);
        auto answer = requests.ask({SourceProvider::PUBMED, url}, patience, read);
        if (!answer)
            throw unreadable_answer(SERVICE, "HTTP 404");
        return *std::move(answer);
    };
    Found found = ask(
        "/esearch.fcgi",
        {{"retmax", std::to_string(std::clamp(max_results, 1U, 20U))}, {"sort", "relevance"}, {"term", term}},
        read_search);
    if (!found.ids.empty())
        found.answer.descriptors =
            ask("/esummary.fcgi", {{"id", fmt::format("{}", fmt::join(found.ids, ","))}},
                [&](const std::string& answer) { return read_summaries(answer, found.ids); });
    return std::move(found.answer);
}

}
