#include "library/areas/proposals.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "domain/services/ai_gateway.h"
#include "domain/strategies.h"
#include "library/areas/headings.h"
#include "library/areas/prompts.h"
#include "library/matching.h"

#include <boost/json.hpp>
#include <fmt/format.h>

#include <algorithm>

namespace vellamor::library
{

namespace
{

constexpr std::size_t LONGEST_NOTE = 1500;
constexpr std::size_t MOST_ENTRY_TERMS = 12;
constexpr std::size_t LONGEST_RATIONALE = 600;

// What the answer is judged by.
struct AskedQuery {
    std::string strategy_id;
    std::vector<std::string> headings;
    StrategyPurpose purpose{};
    std::uint32_t recency_days = 0;
};

struct ProposedQuery {
    std::string query;
    std::string rationale;
};
RECORD(ProposedQuery, query, rationale)

AskedQuery asked_for(const SearchStrategy& strategy, const FocusArea& area)
{
    AskedQuery asked = {strategy.id, {}, strategy.purpose, strategy.recency_days};
    for (const MeshTerm& term : area.mesh_terms)
        asked.headings.push_back(term.name);
    return asked;
}

void require_pubmed(const SearchStrategy& strategy)
{
    if (strategy.provider != "pubmed")
        throw AppError::invalid_input(
            "La propuesta con IA solo está disponible para las estrategias de PubMed.");
}

// Sets no lengths: not every provider keeps to them, and a long explanation would cost the whole answer.
Json answer_schema()
{
    const Json text = {{"type", "string"}};
    return {{"type", "object"},
            {"additionalProperties", false},
            {"required", boost::json::array{"query", "rationale"}},
            {"properties", {{"query", text}, {"rationale", text}}}};
}

std::string question(const SearchStrategy& strategy, const FocusArea& area,
                     const std::vector<RuleStrategy>& rules)
{
    std::string headings;
    for (const MeshTerm& term : area.mesh_terms)
        headings += fmt::format("\n- {} ({})", term.name, term.ui);
    const auto rule =
        std::ranges::find_if(rules, [&](const RuleStrategy& one) { return one.is_for(strategy); });
    return fmt::format(
        "Área de divulgación: {}\n"
        "Tipo: {}\n"
        "Palabras clave del usuario: {}\n"
        "Descriptores MeSH confirmados (los únicos permitidos en campos MeSH):{}\n"
        "Objetivo: {}\n"
        "Ventana obligatoria: \"last {} days\"[edat]\n"
        "Consulta actual generada por reglas:\n{}",
        area.label, area.kind == FocusAreaKind::TOPIC ? "tema" : "especialidad",
        area.keywords.empty() ? "(ninguna)" : fmt::format("{}", fmt::join(area.keywords, "; ")),
        headings.empty() ? "\n(ninguno: no uses campos MeSH)" : headings,
        strategy.purpose == StrategyPurpose::GUIDELINES
            ? fmt::format("guías de práctica clínica y consensos; conserva literalmente este filtro: {}",
                          GUIDELINE_TYPES)
            : "artículos recientes",
        std::clamp(strategy.recency_days, 1U, strategies::LONGEST_RECENCY),
        rule == rules.end() ? strategy.query : rule->query);
}

UntrustedSection note_on(const MeshDescriptor& descriptor)
{
    const std::size_t shown = std::min(descriptor.entry_terms.size(), MOST_ENTRY_TERMS);
    const std::string note =
        fmt::format("Descriptor: {}\nNota de alcance (NLM): {}\nTérminos de entrada (NLM): {}",
                    descriptor.name, descriptor.scope_note.value_or("(sin nota)"),
                    fmt::join(descriptor.entry_terms.begin(),
                              descriptor.entry_terms.begin() + static_cast<std::ptrdiff_t>(shown), "; "));
    return {.label = fmt::format("mesh:{}", descriptor.ui),
            .content = std::string(text::first_characters(note, LONGEST_NOTE))};
}

// Which rule the query breaks, as the end of a sentence about it.
std::optional<std::string> broken_rule(const AskedQuery& asked, const std::string& query)
{
    for (const std::string& heading : headings_in(query))
        if (std::ranges::none_of(asked.headings, [&](const std::string& allowed) {
                return !heading.empty() && text::lower(allowed) == text::lower(heading);
            }))
            return fmt::format("usa como MeSH «{}», que no está entre los descriptores confirmados en la NLM "
                               "para esta área",
                               heading);
    if (asked.purpose == StrategyPurpose::GUIDELINES && query.find(GUIDELINE_TYPES) == query.npos)
        return "ha quitado o cambiado el filtro de guías y consensos";
    return std::nullopt;
}

AppError discarded(std::string reason)
{
    return AppError(ErrorCode::PROVIDER_ERROR,
                    "La propuesta de la IA no cumple las condiciones y se ha descartado entera.")
        .with_detail(std::move(reason))
        .with_recovery("No se ha cambiado nada. Puedes pedir otra propuesta o editar la consulta a mano.");
}

// The heading that stands before a field of the thesaurus.
std::string heading_before_field(std::string_view before)
{
    std::string heading;
    before = text::trim(before);
    if (before.ends_with('"')) {
        before.remove_suffix(1);
        if (const std::size_t start = before.rfind('"'); start != before.npos)
            heading = before.substr(start + 1);
    } else {
        const std::size_t start = before.find_last_of("()\"]");
        std::vector<std::string_view> words =
            text::split_white_space(start == before.npos ? before : before.substr(start + 1));
        const auto is_operator = [](std::string_view word) {
            return word == "OR" || word == "AND" || word == "NOT";
        };
        const auto last = std::ranges::find_if(words.rbegin(), words.rend(), is_operator);
        words.erase(words.begin(), last.base());
        heading = text::join(words, " ");
    }
    return std::string(text::trim(std::string_view(heading).substr(0, heading.find('/'))));
}

}

std::vector<std::string> headings_in(std::string_view query)
{
    std::vector<std::string> headings;
    for (std::size_t end = 0;;) {
        const std::size_t start = query.find('[', end);
        end = start == query.npos ? query.npos : query.find(']', start);
        if (end == query.npos)
            return headings;
        const std::string tag = text::lower(query.substr(start + 1, end - start - 1));
        const std::string_view field = text::trim(std::string_view(tag).substr(0, tag.find(':')));
        if (field.find("mesh") != field.npos || field == "majr" || field == "mh" || field == "sh" ||
            field == "pa")
            headings.push_back(heading_before_field(query.substr(0, start)));
    }
}

StrategyAiAvailability ai_availability(AppContext& context)
{
    const auto gateway = context.services.find<AiGateway>();
    const auto provider = gateway ? gateway->route(AiTask::TOPIC_ANALYSIS) : std::nullopt;
    if (!provider)
        return {.note = fmt::format("Vellamor Cloud sin conectar{}: las estrategias se generan por reglas y "
                                    "puedes editarlas a mano.",
                                    gateway ? " para esta tarea" : "")};
    return {.available = true,
            .note = fmt::format("Puedes pedir una propuesta a {} ({}). Solo sale texto (el nombre del área, "
                                "tus palabras clave y los descriptores), con tu autorización, y la consulta "
                                "resultante sigue siendo visible y editable.",
                                provider->label, model_name(*provider))};
}

PendingAiRequest prepare_proposal(AppContext& context, const StrategyAiPrepareArgs& args)
{
    const auto gateway = context.services.find<AiGateway>();
    if (!gateway)
        throw AppError(ErrorCode::UNSUPPORTED, "Vellamor Cloud no está conectado.");
    const auto strategy = store::get<SearchStrategy>(context, args.strategy_id);
    require_pubmed(strategy);
    const FocusArea area = area_of(profiles::current(context), strategy);
    const auto descriptors = known_descriptors(context, area.mesh_terms);
    AiRequest request = {.project_id = projects::default_project(context).id,
                         .system = std::string(prompts::QUERY),
                         .user = question(strategy, area, rule_strategies(area, descriptors)),
                         .instruction = {},
                         .output_schema = answer_schema(),
                         .side_fields = {{"rationale", ""}},
                         .max_output_tokens = 2000,
                         .task = AiTask::TOPIC_ANALYSIS};
    for (const MeshDescriptor& descriptor : descriptors)
        request.untrusted.push_back(note_on(descriptor));
    return gateway->prepare(std::move(request), asked_for(strategy, area));
}

StrategyAiProposal run_proposal(AppContext& context, const TokenArg& args)
{
    const auto [asked, response] = ask_ai<AskedQuery>(context, args.token);
    ProposedQuery proposed;
    try {
        proposed = from_value<ProposedQuery>(response.output.value_or(Json()));
        proposed.query = single_blanks(proposed.query);
        strategies::validate_query(proposed.query);
    } catch (...) {
        throw discarded(current_app_error().message);
    }
    if (const auto reason = broken_rule(asked, proposed.query))
        throw discarded("la consulta propuesta " + *reason);
    return {.strategy_id = asked.strategy_id,
            .query = strategies::with_recency_days(proposed.query, asked.recency_days),
            .rationale = std::string(text::first_characters(proposed.rationale, LONGEST_RATIONALE))};
}

StrategyView accept_proposal(AppContext& context, const StrategyAiAcceptArgs& args)
{
    const std::string query = single_blanks(args.query);
    return context.database.write([&](Transaction& transaction) {
        auto strategy = store::get<SearchStrategy>(transaction, args.strategy_id);
        require_pubmed(strategy);
        strategies::validate_query(query);
        // The area may have other headings by now.
        const FocusArea area = area_of(profiles::current(transaction), strategy);
        if (const auto reason = broken_rule(asked_for(strategy, area), query))
            throw AppError::invalid_input(fmt::format("La consulta {}.", *reason))
                .with_recovery("Edita la consulta a mano si quieres usar otros términos: constará como "
                               "editada por ti.");
        strategy.query = strategies::with_recency_days(query, strategy.recency_days);
        strategy.origin = StrategyOrigin::AI_PROPOSED;
        strategy.explanation =
            "Consulta propuesta por la IA y aceptada por ti. Solo usa descriptores MeSH que "
            "la NLM devolvió para esta área; se envía tal cual la ves.";
        require_valid(strategy);
        return save_strategy(context, transaction, std::move(strategy));
    });
}

}
