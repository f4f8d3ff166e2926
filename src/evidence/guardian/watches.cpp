#include "evidence/guardian/watches.h"

#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/identifiers.h"
#include "domain/services/outside_questions.h"

namespace vellamor::evidence
{

namespace
{

std::string normalized_target(WatchKind kind, const std::string& target)
{
    constexpr std::size_t SHORTEST_QUERY = 3;
    constexpr std::size_t LONGEST_QUERY = 500;
    if (kind == WatchKind::PUBMED_QUERY) {
        const std::string_view query = text::trim(target);
        const std::size_t length = text::length(query);
        if (length < SHORTEST_QUERY || length > LONGEST_QUERY)
            throw AppError::invalid_input("La consulta debe tener entre 3 y 500 caracteres.");
        return std::string(query);
    }
    const bool is_doi = kind == WatchKind::DOI;
    const auto identifier = is_doi ? identifiers::normalize_doi(target) : identifiers::normalize_pmid(target);
    if (!identifier)
        throw AppError::invalid_input(is_doi ? "El DOI no es válido." : "El PMID no es válido.");
    return *identifier;
}

std::optional<GuardianWatch> find_watch(Queries& database, WatchKind kind, const std::string& target)
{
    for (GuardianWatch& watch : store::list_by<GuardianWatch>(database, "target", target))
        if (watch.kind == kind)
            return std::move(watch);
    return std::nullopt;
}

GuardianWatch new_watch(WatchKind kind, std::string target)
{
    return {.id = new_id(),
            .kind = kind,
            .target = std::move(target),
            .enabled = true,
            .created_at = now_rfc3339()};
}

// By its DOI, or else by its number at PubMed.
std::optional<std::pair<WatchKind, std::string>> target_of(const SourceRecord& source)
{
    if (source.doi)
        return std::pair(WatchKind::DOI, *source.doi);
    if (source.pmid)
        return std::pair(WatchKind::PMID, *source.pmid);
    return std::nullopt;
}

}

GuardianWatch add_watch(AppContext& context, const WatchAddArgs& args)
{
    const std::string target = normalized_target(args.kind, args.target);
    require_question_allowed(context, target);
    return context.database.write([&](Transaction& transaction) {
        auto watch = find_watch(transaction, args.kind, target);
        if (watch && watch->enabled)
            return *watch;
        if (!watch) {
            watch = new_watch(args.kind, target);
            watch->source_id = args.source_id;
            watch->line_id = args.line_id;
        }
        watch->enabled = true;
        store::save(context, transaction, *watch);
        return *watch;
    });
}

void ensure_source_watch(AppContext& context, Transaction& transaction, const SourceRecord& source)
{
    const auto target = target_of(source);
    if (!target)
        return;
    auto watch = find_watch(transaction, target->first, target->second);
    // Whoever has switched it off wants it so. One that ended with its source begins again with the next.
    const auto has_its_source = [&] {
        return !watch->source_id || store::find<SourceRecord>(transaction, *watch->source_id);
    };
    if (watch && (watch->enabled || watch->last_outcome == SWITCHED_OFF || has_its_source()))
        return;
    if (!watch)
        watch = new_watch(target->first, target->second);
    watch->enabled = true;
    watch->source_id = source.id;
    store::save(context, transaction, *watch);
}

void stop_watching(AppContext& context, Transaction& transaction, const SourceRecord& source)
{
    for (GuardianWatch& watch : store::list_by<GuardianWatch>(transaction, "enabled", "1"))
        if (watch.source_id == source.id || (watch.kind == WatchKind::DOI && source.doi == watch.target) ||
            (watch.kind == WatchKind::PMID && source.pmid == watch.target)) {
            watch.enabled = false;
            watch.source_id = source.id;
            store::save(context, transaction, watch);
        }
}

}
