#include "library/areas/strategies.h"

#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/profiles.h"
#include "domain/services/bibliography.h"
#include "domain/services/outside_questions.h"
#include "domain/strategies.h"
#include "library/areas/headings.h"
#include "library/strategy_runs.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::library
{

namespace
{

constexpr std::string_view EDITED =
    "Consulta editada a mano: se envía tal cual la has escrito. Pulsa «Probar consulta» para ver cómo la "
    "interpreta el proveedor.";

std::chrono::sys_days today(const AppContext& context)
{
    return std::chrono::floor<std::chrono::days>(context.clock.now());
}

// What is wrong with a query is told when it is used.
std::string query_of_today(const SearchStrategy& strategy, std::chrono::sys_days day)
{
    if (strategy.provider == "openalex")
        try {
            return resolve_query(strategy, day);
        } catch (const AppError&) {
            // As it stands, then.
        }
    return std::string(text::trim(strategy.query));
}

StrategyView view_of(SearchStrategy strategy, const std::vector<RuleStrategy>& rules, StrategyRun run,
                     std::chrono::sys_days day)
{
    StrategyView view = {
        .provider_label = std::string(provider_label(strategy.provider)),
        .resolved_query = query_of_today(strategy, day),
        .matches_rules = std::ranges::any_of(
            rules, [&](const RuleStrategy& rule) { return rule.is_same_search(strategy); }),
        .next_attempt_at = std::move(run.next_attempt_at),
        .last_error = std::move(run.last_error),
        .last_success_at = std::move(run.last_success_at),
        .last_total = run.last_total,
        .last_translation = std::move(run.last_translation),
        .warnings = std::move(run.warnings),
    };
    view.strategy = std::move(strategy);
    return view;
}

// PubMed's first, and articles before guidelines.
std::vector<SearchStrategy> strategies_of(Queries& database, const std::vector<std::string>& area_ids)
{
    auto strategies = store::list_where<SearchStrategy>(
        database, "focus_area_id IN (SELECT value FROM json_each(?))", area_ids);
    std::ranges::sort(strategies, {}, [](const SearchStrategy& strategy) {
        return std::tuple(strategy.provider != "pubmed", strategy.purpose, std::string_view(strategy.id));
    });
    return strategies;
}

std::vector<RuleStrategy> current_rules(Transaction& transaction, const SearchStrategy& strategy)
{
    const FocusArea area = area_of(profiles::current(transaction), strategy);
    return rule_strategies(area, known_descriptors(transaction, area.mesh_terms));
}

// The next search for novelties tries it at once.
void make_due(Transaction& transaction, SearchStrategy& strategy)
{
    strategy.last_outcome.reset();
    strategy.last_result_count.reset();
    transaction.execute("UPDATE novelty_strategy_state SET failures = 0, next_attempt_at = NULL, "
                        "last_error = NULL, last_total = NULL, last_sent = NULL, last_translation = NULL, "
                        "warnings = '[]', next_page = 1 WHERE strategy_id = ?",
                        strategy.id);
}

void take_over(SearchStrategy& strategy, const RuleStrategy& rule)
{
    strategy.query = rule.query;
    strategy.explanation = rule.explanation;
    strategy.recency_days = rule.recency_days;
    strategy.origin = StrategyOrigin::RULES;
}

void require_provider_takes(const SearchStrategy& strategy)
{
    if (strategy.provider == "openalex")
        strategies::parse_openalex_query(strategy.query);
    else if (strategy.provider == "pubmed")
        strategies::validate_query(strategy.query);
    else
        throw AppError::invalid_input(fmt::format("Proveedor no admitido: {}.", strategy.provider));
}

// What the user has changed of a search. PubMed's queries say themselves how new the works have to be.
SearchStrategy edited(SearchStrategy strategy, const std::optional<std::string>& query,
                      const std::optional<std::uint32_t>& days)
{
    const bool is_pubmed = strategy.provider == "pubmed";
    if (query) {
        strategy.query = std::string(text::trim(*query));
        require_valid(strategy);
        if (const auto marker = strategies::parse_recency_days(strategy.query); marker && is_pubmed)
            strategy.recency_days = std::clamp(marker->days, 1U, strategies::LONGEST_RECENCY);
    }
    if (days && (*days < 1 || *days > strategies::LONGEST_RECENCY))
        throw AppError::invalid_input("La ventana debe estar entre 1 y 3.650 días.");
    if (days && *days != strategy.recency_days) {
        strategy.recency_days = *days;
        if (is_pubmed)
            strategy.query = strategies::with_recency_days(strategy.query, *days);
        require_valid(strategy);
    }
    return strategy;
}

bool is_same_search(const SearchStrategy& one, const SearchStrategy& other)
{
    return one.query == other.query && one.recency_days == other.recency_days;
}

// When it finds something else from now on, what the old search had brought goes: that was no answer to this
// one.
void store_changed(AppContext& context, Transaction& transaction, SearchStrategy& strategy)
{
    const auto stored = store::find<SearchStrategy>(transaction, strategy.id);
    if (stored && !is_same_search(*stored, strategy)) {
        make_due(transaction, strategy);
        transaction.execute("DELETE FROM novelty_hits WHERE strategy_id = ?", strategy.id);
    }
    strategy.updated_at = now_rfc3339();
    store::save(context, transaction, strategy);
}

StrategyAnswer ask(AppContext& context, const SearchStrategy& strategy, const std::string& query)
{
    const auto bibliography = context.services.find<Bibliography>();
    const auto service = searched_service(strategy.provider);
    if (!bibliography || !service)
        throw AppError(ErrorCode::UNSUPPORTED, "Este equipo no tiene acceso a los servicios bibliográficos.");
    return bibliography->ask(*service, query, 0);
}

}

std::map<std::string, std::vector<StrategyView>> strategy_views(AppContext& context, Queries& database,
                                                                const RulesByArea& rules)
{
    std::vector<std::string> area_ids;
    for (const auto& [id, built] : rules)
        area_ids.push_back(id);
    std::map<std::string, StrategyRun> runs;
    for (StrategyRun& run : database.query<StrategyRun>("SELECT * FROM novelty_strategy_state"))
        runs[run.strategy_id] = std::move(run);
    std::map<std::string, std::vector<StrategyView>> views;
    for (SearchStrategy& strategy : strategies_of(database, area_ids)) {
        const std::string area = strategy.focus_area_id;
        StrategyRun& run = runs[strategy.id];
        views[area].push_back(view_of(std::move(strategy), rules.at(area), std::move(run), today(context)));
    }
    return views;
}

void follow_rules(AppContext& context, Transaction& transaction, const std::string& area_id,
                  const std::vector<RuleStrategy>& rules)
{
    std::vector<SearchStrategy> stored = strategies_of(transaction, {area_id});
    for (const SearchStrategy& strategy : stored)
        if (std::ranges::none_of(rules, [&](const RuleStrategy& rule) { return rule.is_for(strategy); }))
            store::remove<SearchStrategy>(context, transaction, strategy.id);
    for (const RuleStrategy& rule : rules) {
        const auto found =
            std::ranges::find_if(stored, [&](const SearchStrategy& one) { return rule.is_for(one); });
        const bool is_new = found == stored.end();
        if (!is_new && (found->origin != StrategyOrigin::RULES ||
                        (rule.is_same_search(*found) && rule.explanation == found->explanation)))
            continue;
        SearchStrategy strategy = is_new ? SearchStrategy{.id = new_id(),
                                                          .focus_area_id = area_id,
                                                          .provider = rule.provider,
                                                          .purpose = rule.purpose,
                                                          .enabled = true,
                                                          .created_at = now_rfc3339()}
                                         : *found;
        take_over(strategy, rule);
        store_changed(context, transaction, strategy);
    }
}

StrategyView save_strategy(AppContext& context, Transaction& transaction, SearchStrategy strategy)
{
    store_changed(context, transaction, strategy);
    const auto rules = current_rules(transaction, strategy);
    StrategyRun run = run_of(transaction, strategy.id);
    return view_of(std::move(strategy), rules, std::move(run), today(context));
}

FocusArea area_of(const BrandProfile& profile, const SearchStrategy& strategy)
{
    const auto area = std::ranges::find(profile.focus_areas, strategy.focus_area_id, &FocusArea::id);
    if (area == profile.focus_areas.end())
        throw AppError::not_found("área de la estrategia")
            .with_recovery("El área ya no existe: elimina la estrategia o vuelve a crear el área.");
    return *area;
}

void require_valid(const SearchStrategy& strategy)
{
    try {
        require_provider_takes(strategy);
    } catch (const AppError& failure) {
        throw AppError::invalid_input(fmt::format("La consulta no se puede guardar: {}", failure.message))
            .with_recovery("Corrígela o restablece la generada por reglas.");
    }
}

StrategyView update_strategy(AppContext& context, const StrategyUpdateArgs& args)
{
    if (args.query)
        require_question_allowed(context, *args.query);
    return context.database.write([&](Transaction& transaction) {
        const auto stored = store::get<SearchStrategy>(transaction, args.id);
        SearchStrategy strategy = edited(stored, args.query, args.recency_days);
        strategy.enabled = args.enabled.value_or(strategy.enabled);
        if (!is_same_search(stored, strategy)) {
            strategy.origin = StrategyOrigin::USER_EDITED;
            strategy.explanation = EDITED;
            for (const RuleStrategy& rule : current_rules(transaction, strategy))
                if (rule.is_same_search(strategy))
                    take_over(strategy, rule);
        }
        return save_strategy(context, transaction, std::move(strategy));
    });
}

StrategyView reset_strategy(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        auto strategy = store::get<SearchStrategy>(transaction, args.id);
        const auto rules = current_rules(transaction, strategy);
        const auto rule =
            std::ranges::find_if(rules, [&](const RuleStrategy& one) { return one.is_for(strategy); });
        if (rule == rules.end())
            throw AppError::invalid_input(
                "Las reglas no generan esta estrategia para el área tal como está ahora.");
        take_over(strategy, *rule);
        make_due(transaction, strategy);
        return save_strategy(context, transaction, std::move(strategy));
    });
}

StrategyCheckResult check_strategy(AppContext& context, const StrategyCheckArgs& args)
{
    const SearchStrategy strategy =
        edited(store::get<SearchStrategy>(context, args.id), args.query, args.recency_days);
    if (args.query)
        require_question_allowed(context, *args.query);
    StrategyCheckResult result = {.total = {},
                                  .sent = resolve_query(strategy, today(context)),
                                  .translation = {},
                                  .message = {},
                                  .checked_at = now_rfc3339()};
    if (context.egress.is_offline()) {
        result.outcome = ProviderOutcome::OFFLINE;
        result.message = "El modo sin conexión está activado en Ajustes: no se ha enviado nada.";
        return result;
    }
    try {
        StrategyAnswer answer = ask(context, strategy, result.sent);
        result.total = answer.total;
        result.translation = std::move(answer.translation);
        result.warnings = std::move(answer.warnings);
    } catch (...) {
        RequestFailure failure = explain_failure(strategy.provider, current_app_error());
        result.outcome = failure.outcome;
        result.message = std::move(failure.message);
    }
    return result;
}

}
