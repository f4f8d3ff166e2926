#include "library/areas/headings.h"

#include "core/text.h"
#include "domain/services/bibliography.h"
#include "domain/services/outside_questions.h"
#include "library/matching.h"

#include <fmt/format.h>

#include <set>

namespace vellamor::library
{

namespace
{

constexpr std::size_t LONGEST_TERM = 200;

struct KnownDescriptor {
    std::string ui;
    std::string name;
    MeshDescriptor data;
    std::string retrieved_at;
};
RECORD(KnownDescriptor, ui, name, data, retrieved_at)

// What the thesaurus is asked for: what the user typed, or what the catalogue knows of the specialty.
std::vector<MeshLookupGroup> wanted_groups(const AreaLookupResult& area, std::string_view typed)
{
    if (!typed.empty())
        return {{.term = std::string(typed), .query_translation = {}}};
    if (!area.specialty)
        return {{.term = area.label, .query_translation = {}}};
    std::vector<MeshLookupGroup> groups;
    for (const std::string& term : area.specialty->search_terms)
        groups.push_back({.term = term, .from_catalog = true, .query_translation = {}});
    return groups;
}

void ask_thesaurus(AppContext& context, MeshLookupGroup& group)
{
    const auto bibliography = context.services.find<Bibliography>();
    if (!bibliography)
        throw AppError(ErrorCode::UNSUPPORTED, "Este equipo no tiene acceso a los servicios bibliográficos.");
    HeadingsAnswer answer = bibliography->headings(group.term, group.from_catalog ? 3 : 8);
    context.database.write([&](Transaction& transaction) {
        for (const MeshDescriptor& descriptor : answer.descriptors)
            transaction.insert_or_update(
                "library_mesh_descriptors",
                KnownDescriptor{descriptor.ui, descriptor.name, descriptor, descriptor.retrieved_at}, "ui");
    });
    group.total = answer.total;
    group.descriptors = std::move(answer.descriptors);
    group.not_found = std::move(answer.not_found);
    group.query_translation = std::move(answer.translation);
}

std::string message_of(ProviderOutcome outcome, const AppError& failure)
{
    switch (outcome) {
    case ProviderOutcome::OFFLINE:
        return "No se ha podido consultar el tesauro MeSH de la NLM: no hay conexión. Puedes guardar el área "
               "con palabras clave; quedará marcada como «MeSH pendiente».";
    case ProviderOutcome::RATE_LIMITED:
        return "La NLM ha limitado las peticiones por ahora. Vuelve a intentarlo en unos minutos o guarda el "
               "área con «MeSH pendiente».";
    default:
        return fmt::format("La NLM no ha respondido como se esperaba: {} Puedes volver a intentarlo o "
                           "guardar el área con «MeSH pendiente».",
                           failure.message);
    }
}

void drop_repeated(std::vector<MeshLookupGroup>& groups)
{
    std::set<std::string> seen;
    for (MeshLookupGroup& group : groups)
        std::erase_if(group.descriptors,
                      [&](const MeshDescriptor& descriptor) { return !seen.insert(descriptor.ui).second; });
}

}

AreaLookupResult look_up_area(AppContext& context, const AreaLookupArgs& args)
{
    AreaLookupResult result = {
        .label = single_blanks(args.label), .specialty = {}, .message = {}, .retrieved_at = now_rfc3339()};
    if (result.label.empty())
        throw AppError::invalid_input("Escribe el área sobre la que quieres divulgar.");
    require_question_allowed(context, fmt::format("{}\n{}", result.label, args.search_term.value_or("")));
    result.specialty = match_specialty(result.label);
    result.kind = result.specialty ? FocusAreaKind::SPECIALTY : FocusAreaKind::TOPIC;
    auto wanted = wanted_groups(result, single_blanks(args.search_term.value_or("")));
    if (text::length(wanted.front().term) > LONGEST_TERM)
        throw AppError::invalid_input("El término es demasiado largo para buscarlo en el tesauro MeSH.");

    if (context.egress.is_offline()) {
        result.outcome = ProviderOutcome::OFFLINE;
        result.message = "El modo sin conexión está activado en Ajustes: no se ha consultado la NLM. Puedes "
                         "guardar el área con palabras clave y resolver el MeSH más tarde.";
        return result;
    }
    try {
        for (MeshLookupGroup& group : wanted) {
            ask_thesaurus(context, group);
            result.groups.push_back(std::move(group));
        }
    } catch (...) {
        // What came before it is still worth a look.
        const AppError failure = current_app_error();
        result.outcome = explain_failure("pubmed", failure).outcome;
        result.message = message_of(result.outcome, failure);
    }
    drop_repeated(result.groups);
    return result;
}

std::vector<MeshDescriptor> known_descriptors(Queries& database, const std::vector<MeshTerm>& terms)
{
    std::vector<MeshDescriptor> descriptors;
    for (KnownDescriptor& known : database.query<KnownDescriptor>(
             "SELECT * FROM library_mesh_descriptors WHERE ui IN (SELECT value ->> "
             "'ui' FROM json_each(?))",
             terms))
        descriptors.push_back(std::move(known.data));
    return descriptors;
}

}
