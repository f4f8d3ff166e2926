#include "library/novelties/refresh.h"

#include "core/records/events.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/records/kinds.h"
#include "library/areas/areas.h"
#include "library/novelties/listing.h"
#include "library/strategy_runs.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>

namespace vellamor::library
{

namespace
{

std::vector<SearchStrategy> enabled_strategies(AppContext& context, const std::optional<std::string>& area_id)
{
    std::vector<SearchStrategy> strategies;
    for (const AreaView& view : areas_state(context).areas)
        for (const StrategyView& known : view.strategies)
            if (known.strategy.enabled && (!area_id || view.area.id == *area_id))
                strategies.push_back(known.strategy);
    return strategies;
}

class Refresh
{
public:
    Refresh(AppContext& context, const JobHandle& job, bool force) : context(context), job(job), force(force)
    {
    }

    void ask(const SearchStrategy& strategy)
    {
        const StrategyRun run = run_of(context.database, strategy.id);
        if (const auto failure = refused.find(strategy.provider); failure != refused.end()) {
            // Who has refused one search would refuse the next.
            if (failure->second.outcome == ProviderOutcome::OFFLINE)
                ++result.skipped;
            else
                end(strategy, failure->second);
            return;
        }
        if (!force && !is_due(strategy, run, context.clock.now())) {
            ++result.skipped;
            return;
        }
        std::string sent;
        try {
            sent = resolve_query(strategy, std::chrono::floor<std::chrono::days>(context.clock.now()));
        } catch (const AppError& failure) {
            return end(strategy, {ProviderOutcome::ERROR,
                                  fmt::format("La consulta no es válida: {}", failure.message)});
        }
        try {
            store_answer(strategy, sent, ask_service(strategy, run, sent));
        } catch (const AppError& failure) {
            job.check_cancelled();
            const RequestFailure explained = explain_failure(strategy.provider, failure);
            end(strategy, explained);
            if (explained.outcome != ProviderOutcome::ERROR)
                refused.emplace(strategy.provider, explained);
        }
    }

    NoveltiesOutcome result;
    // Services that can't be asked now, or have said that it is enough.
    std::map<std::string, RequestFailure> refused;

private:
    struct Answers {
        StrategyAnswer newest;
        // Of a long list, the next ones, and the page for the search after this.
        std::vector<SourceRecord> others;
        std::uint32_t next_page = 1;
        bool has_last = false;
    };

    Answers ask_service(const SearchStrategy& strategy, const StrategyRun& run, const std::string& query)
    {
        constexpr std::uint32_t MORE_OF_PUBMED = 20;
        constexpr std::uint32_t MORE_OF_OPENALEX = 15;
        constexpr std::uint32_t PAGE = 50;
        // The services count no further.
        constexpr std::uint32_t LAST_PAGE = 9'900 / PAGE;
        const auto bibliography = context.services.find<Bibliography>();
        const auto service = searched_service(strategy.provider);
        if (!bibliography || !service)
            throw AppError(ErrorCode::PROVIDER_ERROR, "Proveedor no disponible en esta instalación.");
        // Those that it has brought already, and some more.
        const std::uint32_t wanted = brought_by(context, strategy) +
                                     (*service == SourceProvider::PUBMED ? MORE_OF_PUBMED : MORE_OF_OPENALEX);
        Answers answers = {.newest = bibliography->ask(*service, query, std::min(wanted, PAGE), 0, job)};
        answers.has_last = answers.newest.works.size() >= answers.newest.total;
        if (wanted <= PAGE || answers.has_last)
            return answers;
        // One page after the other, and then from the beginning: new works move the others on.
        const std::uint32_t page = run.next_page * PAGE < answers.newest.total ? run.next_page : 1;
        answers.next_page = page;
        try {
            answers.others = bibliography->ask(*service, query, PAGE, page, job).works;
            answers.next_page = page < LAST_PAGE ? page + 1 : 1;
            answers.has_last = (page + 1) * PAGE >= answers.newest.total;
        } catch (const AppError&) {
            // The newest are there. The next search asks for these again.
            job.check_cancelled();
        }
        return answers;
    }

    static std::uint32_t brought_by(Queries& database, const SearchStrategy& strategy)
    {
        return database
            .query_first<std::uint32_t>("SELECT count(*) FROM novelty_hits WHERE strategy_id = ?",
                                        strategy.id)
            .value_or(0);
    }

    void tell(std::string message)
    {
        if (std::ranges::find(result.messages, message) == result.messages.end())
            result.messages.push_back(std::move(message));
    }

    // Nothing but how it went: the author may have changed the strategy meanwhile, or deleted it. What
    // another query has brought isn't told of the new one.
    bool is_still_asked(Transaction& transaction, const SearchStrategy& strategy) const
    {
        const auto now = store::find<SearchStrategy>(transaction, strategy.id);
        return now && now->query == strategy.query && now->recency_days == strategy.recency_days;
    }

    void note_run(Transaction& transaction, const SearchStrategy& strategy, std::string_view outcome,
                  std::optional<std::uint32_t> count, const StrategyRun& run)
    {
        store::update<SearchStrategy>(context, transaction, strategy.id, [&](SearchStrategy& stored) {
            stored.last_run_at = to_rfc3339(context.clock.now());
            stored.last_outcome = outcome;
            if (count)
                stored.last_result_count = count;
        });
        transaction.insert_or_update("novelty_strategy_state", run, "strategy_id");
    }

    void end(const SearchStrategy& strategy, const RequestFailure& failure)
    {
        context.database.write([&](Transaction& transaction) {
            if (!is_still_asked(transaction, strategy))
                return;
            StrategyRun run = run_of(transaction, strategy.id);
            note_failure(run, strategy, failure, context.clock.now());
            note_run(transaction, strategy, to_text(failure.outcome), {}, run);
        });
        ++(failure.outcome == ProviderOutcome::OFFLINE        ? result.skipped
           : failure.outcome == ProviderOutcome::RATE_LIMITED ? result.rate_limited
                                                              : result.failed);
        tell(failure.outcome == ProviderOutcome::ERROR
                 ? fmt::format("{}: {}", provider_label(strategy.provider), failure.message)
                 : failure.message);
    }

    void store_answer(const SearchStrategy& strategy, const std::string& sent, Answers answers)
    {
        const auto bibliography = context.services.find<Bibliography>();
        const std::string now = to_rfc3339(context.clock.now());
        StrategyAnswer& answer = answers.newest;
        std::ranges::move(answers.others, std::back_inserter(answer.works));
        context.database.write([&](Transaction& transaction) {
            if (!is_still_asked(transaction, strategy))
                return;
            const std::uint32_t known = brought_by(transaction, strategy);
            for (std::size_t position = 0; position < answer.works.size(); ++position) {
                const std::string source =
                    bibliography->keep(transaction, std::move(answer.works[position])).id;
                transaction.execute("INSERT INTO novelty_hits (strategy_id, source_id, focus_area_id, "
                                    "provider, purpose, position, "
                                    "first_seen_at, last_seen_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?) "
                                    "ON CONFLICT (strategy_id, source_id) DO UPDATE SET position = "
                                    "excluded.position, last_seen_at = "
                                    "excluded.last_seen_at, focus_area_id = excluded.focus_area_id, purpose "
                                    "= excluded.purpose",
                                    strategy.id, source, strategy.focus_area_id, strategy.provider,
                                    strategy.purpose, position, now, now);
            }
            // Two of a service's works may be one source here, so these alone never make up the total.
            const std::uint32_t brought =
                strategy.last_result_count.value_or(0) + brought_by(transaction, strategy) - known;
            const std::chrono::days window(std::max<std::uint32_t>(strategy.recency_days, 1));
            transaction.execute("DELETE FROM novelty_hits WHERE strategy_id = ? AND last_seen_at < ?",
                                strategy.id, to_rfc3339(context.clock.now() - window));
            note_run(transaction, strategy, "OK",
                     answers.has_last ? answer.total : std::min(brought, answer.total),
                     {.strategy_id = strategy.id,
                      .next_attempt_at = {},
                      .last_error = {},
                      .last_success_at = now,
                      .last_total = answer.total,
                      .last_sent = sent,
                      .last_translation = answer.translation,
                      .warnings = answer.warnings,
                      .next_page = answers.next_page});
        });
        ++result.ok;
        for (const std::string& warning : answer.warnings)
            tell(fmt::format("{}: {}", provider_label(strategy.provider), warning));
    }

    AppContext& context;
    const JobHandle& job;
    const bool force;
};

}

Job queue_novelties_refresh(AppContext& context, const NoveltiesRefreshArgs& args)
{
    return context.jobs.enqueue(REFRESH_NOVELTIES, {.title = "Buscar novedades", .subject = "novedades"},
                                args);
}

void refresh_novelties_if_due(AppContext& context)
{
    if (!settings::get_or_default(context.database, AUTO_NOVELTIES, true) || context.egress.is_offline())
        return;
    const auto strategies = enabled_strategies(context, {});
    if (std::ranges::any_of(strategies, [&](const SearchStrategy& strategy) {
            return is_due(strategy, run_of(context.database, strategy.id), context.clock.now());
        }))
        queue_novelties_refresh(context, {});
}

NoveltiesOutcome refresh_novelties(AppContext& context, const JobHandle& job,
                                   const NoveltiesRefreshArgs& args)
{
    const std::string begun_at = to_rfc3339(context.clock.now());
    std::vector<SearchStrategy> strategies = enabled_strategies(context, args.focus_area_id);
    Refresh refresh(context, job, args.force);
    NoveltiesOutcome& result = refresh.result;
    if (strategies.empty()) {
        result.messages.emplace_back(
            "No hay estrategias activas: añade un área de divulgación o activa alguna de sus estrategias.");
        return result;
    }
    if (context.egress.is_offline()) {
        result.offline = true;
        result.skipped = static_cast<std::uint32_t>(strategies.size());
        result.messages.push_back(fmt::format(
            "El modo sin conexión está activado en Ajustes: no se ha consultado ninguna fuente. {}",
            NOVELTIES_NOTE));
        return result;
    }
    // The author may add, change and switch off some while others are asked.
    std::set<std::tuple<std::string, std::string, std::uint32_t>> asked;
    const auto is_new = [&](const SearchStrategy& strategy) {
        return asked.emplace(strategy.id, strategy.query, strategy.recency_days).second;
    };
    for (auto next = std::ranges::find_if(strategies, is_new); next != strategies.end();
         next = std::ranges::find_if(strategies, is_new)) {
        job.check_cancelled();
        job.progress(static_cast<double>(asked.size() - 1) /
                         static_cast<double>(std::max(asked.size(), strategies.size())),
                     fmt::format("Consultando {}", provider_label(next->provider)));
        refresh.ask(*next);
        strategies = enabled_strategies(context, args.focus_area_id);
    }
    result.new_items = count_found_since(context, begun_at);
    // Who has refused has answered.
    result.offline =
        result.ok + result.rate_limited == 0 && std::ranges::any_of(refresh.refused, [](const auto& entry) {
            return entry.second.outcome == ProviderOutcome::OFFLINE;
        });
    if (result.offline)
        result.messages.emplace_back(NOVELTIES_NOTE);
    const std::uint32_t missing = result.failed + result.rate_limited + result.skipped;
    job.progress(1, result.ok == 0 ? "Ninguna fuente ha respondido"
                    : missing > 0  ? "Novedades actualizadas en parte"
                                   : "Novedades actualizadas");
    publish(context.events, EntityChanged{EntityKind::NOVELTY, "refresh"});
    return result;
}

}
