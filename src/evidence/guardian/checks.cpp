#include "evidence/guardian/checks.h"

#include "core/settings.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/records/claims.h"
#include "domain/wording.h"
#include "evidence/guardian/alerts.h"
#include "evidence/services/pubmed.h"
#include "evidence/sources/checking.h"
#include "evidence/sources/library.h"

#include <algorithm>
#include <set>

namespace vellamor::evidence
{

namespace
{

const std::string OFFLINE = "OFFLINE";
const std::string NOT_FOUND = "NOT_FOUND";
const std::string OK = "OK";
const std::string PARTIAL = "PARTIAL";
const std::string REFUSED = "REFUSED";

enum class Trouble {
    NONE,
    // Nobody could be asked.
    SILENT,
    // Left for another time, as its service is silent.
    NOT_ASKED,
    // The service doesn't accept the question, and answers others.
    REFUSED,
};

struct NoticeWords {
    SourceNotice notice;
    AlertKind alert;
    // By which it is known that the user has been told.
    std::string_view key;
    std::string_view label;
    std::string_view phrase;
};

// A preprint is one from the beginning.
constexpr NoticeWords NOTICES[] = {
    {SourceNotice::RETRACTED, AlertKind::RETRACTION, "Retracted", "Retractado", "está retractado o retirado"},
    {SourceNotice::WITHDRAWN, AlertKind::RETRACTION, "Withdrawn", "Retirado", "está retractado o retirado"},
    {SourceNotice::CORRECTED, AlertKind::CORRECTION, "Corrected", "Corregido",
     "tiene una corrección publicada"},
    {SourceNotice::EXPRESSION_OF_CONCERN, AlertKind::EXPRESSION_OF_CONCERN, "ExpressionOfConcern",
     "Expresión de preocupación", "tiene una expresión de preocupación editorial"},
    {SourceNotice::HAS_PUBLISHED_VERSION, AlertKind::PUBLISHED_VERSION_OF_PREPRINT, "HasPublishedVersion",
     "Tiene versión publicada", "es un preprint que ya tiene versión publicada"},
};

std::string_view label_of(SourceProvider provider)
{
    constexpr std::string_view LABELS[] = {"PubMed", "Crossref", "OpenAlex", "ORCID", "Manual"};
    return entry_of(LABELS, provider);
}

// What relies on a source, the last changed first.
struct Dependants {
    std::vector<std::string> claims;
    std::vector<std::string> pieces;
};

struct ClaimPlace {
    std::string id;
    std::optional<std::string> piece_id;
    std::optional<std::string> script_id;
};
RECORD(ClaimPlace, id, piece_id, script_id)

// On any of the sources that the library has of the work.
Dependants dependants_of(Queries& database, const SourceRecord& work)
{
    Dependants found;
    const auto add_piece = [&](const std::string& id) {
        if (std::ranges::find(found.pieces, id) == found.pieces.end())
            found.pieces.push_back(id);
    };
    std::vector<std::string> ids = {work.id};
    for (SourceRecord& source : stored_works(database, work))
        ids.push_back(std::move(source.id));
    for (const ClaimPlace& claim : database.query<ClaimPlace>(
             fmt::format("SELECT id, piece_id, script_id FROM claims WHERE {} AND EXISTS (SELECT 1 FROM "
                         "json_each(data, '$.links') WHERE value ->> '$.source_id' IN (SELECT value FROM "
                         "json_each(?))) ORDER BY updated_at DESC, id DESC",
                         store::shown<Claim>()),
             to_json(ids))) {
        found.claims.push_back(claim.id);
        if (claim.piece_id)
            add_piece(*claim.piece_id);
        if (claim.script_id)
            for (const ContentPiece& piece :
                 store::list_by<ContentPiece>(database, "script_id", *claim.script_id))
                add_piece(piece.id);
    }
    // A text, an edit or a deck may name a source without claiming anything.
    for (const std::string& id : ids)
        for (const std::string& piece : database.query<std::string>(
                 fmt::format(
                     "SELECT id FROM content_pieces WHERE {} AND (script_id IN (SELECT id FROM scripts "
                     "WHERE instr(data, ?1)) OR id IN (SELECT piece_id FROM edls WHERE instr(data, ?1) "
                     "UNION ALL SELECT piece_id FROM decks WHERE instr(data, ?1))) ORDER BY updated_at "
                     "DESC, id DESC",
                     store::shown<ContentPiece>()),
                 fmt::format("\"{}\"", id)))
            add_piece(piece);
    return found;
}

std::string explanation_of(const SourceRecord& source, std::string_view notice, const Dependants& dependants)
{
    std::vector<std::string_view> providers = {label_of(source.provider)};
    for (const SourceProvider provider : source.confirmed_by)
        providers.push_back(label_of(provider));
    return fmt::format(
        "Dato comprobable: el registro de la fuente ({}), consultado el {}, incluye el aviso «{}». Afecta a "
        "{} y {}. Vellamor no ha cambiado ninguna pieza: decide tú qué hacer.",
        fmt::join(providers, ", "), wording::day(consulted_at(source)), notice,
        wording::count(dependants.claims.size(), "afirmación", "afirmaciones"),
        wording::count(dependants.pieces.size(), "pieza", "piezas"));
}

class Check
{
public:
    Check(Requests& requests, const JobHandle& job, const GuardianWatch& watch, Silence& silence)
        : requests(requests), context(requests.context), job(job), watch(watch), silence(silence)
    {
    }

    bool is_partial = false;
    bool is_unknown = false;
    Trouble trouble = Trouble::NONE;

    // The new alerts, or nothing when nobody could be asked.
    std::optional<std::uint32_t> run()
    {
        return watch.kind == WatchKind::PUBMED_QUERY ? check_query() : check_source();
    }

private:
    std::optional<std::uint32_t> check_source()
    {
        const auto source = look_up();
        if (!source)
            return std::nullopt;
        return finish([&](Transaction& transaction, GuardianWatch& now) {
            if (source->validation_status == SourceValidationStatus::NOT_FOUND) {
                now.last_outcome = NOT_FOUND;
                is_unknown = true;
                return 0U;
            }
            now.source_id = source->id;
            return alert_of_notices(transaction, *source);
        });
    }

    // The source as the services know it now. Nothing when none could be asked.
    std::optional<SourceRecord> look_up()
    {
        try {
            if (const auto known = find_source()) {
                RevalidationOutcome checked = revalidate_source(requests, known->id, job, &silence);
                if (checked.outcome == RevalidationResult::OFFLINE)
                    return std::nullopt;
                is_partial = checked.outcome == RevalidationResult::PARTIAL;
                if (checked.outcome != RevalidationResult::SKIPPED)
                    return std::move(checked.source);
            }
            SourceRecord source = resolve_source(requests, watch.target, job, &silence);
            is_partial = source.last_checked_at.empty();
            return source;
        } catch (const AppError& error) {
            job.check_cancelled();
            if (error.code == ErrorCode::DATABASE || error.code == ErrorCode::INTEGRITY)
                throw;
            if (error.code != ErrorCode::NOT_FOUND)
                return std::nullopt;
            return SourceRecord{.validation_status = SourceValidationStatus::NOT_FOUND};
        }
    }

    std::optional<SourceRecord> find_source()
    {
        if (watch.source_id)
            if (auto source = store::find<SourceRecord>(context, *watch.source_id))
                return source;
        SourceRecord wanted;
        (watch.kind == WatchKind::DOI ? wanted.doi : wanted.pmid) = watch.target;
        return stored_work(context, wanted);
    }

    std::uint32_t alert_of_notices(Transaction& transaction, const SourceRecord& source)
    {
        if (source.notices.empty())
            return 0;
        const Dependants dependants = dependants_of(transaction, source);
        std::uint32_t alerts = 0;
        for (const NoticeWords& words : NOTICES) {
            if (std::ranges::find(source.notices, words.notice) == source.notices.end())
                continue;
            alerts += insert_alert(context, transaction,
                                   {.watch_id = watch.id,
                                    .kind = words.alert,
                                    .title = fmt::format("«{}» {}", source.title, words.phrase),
                                    .explanation = explanation_of(source, words.label, dependants),
                                    .source_id = source.id,
                                    .affected_piece_ids = dependants.pieces,
                                    .affected_claim_ids = dependants.claims},
                                   std::string(words.key))
                          ? 1
                          : 0;
        }
        return alerts;
    }

    std::optional<std::uint32_t> check_query()
    {
        constexpr std::uint32_t MOST_RESULTS = 20;
        constexpr std::size_t MOST_ALERTS = 10;
        trouble = Trouble::NOT_ASKED;
        if (silence.is_left_alone(SourceProvider::PUBMED))
            return std::nullopt;
        trouble = Trouble::NONE;
        // What is there when the watch begins is nothing new, even if that is nothing.
        const bool is_first = !watch.last_checked_at;
        std::vector<std::string> results;
        std::vector<SourceRecord> articles;
        try {
            results =
                pubmed::search(requests, watch.target, "pub_date", MOST_RESULTS, requests.patience(job)).ids;
            if (!is_first)
                articles = pubmed::fetch(requests, unseen(results), requests.patience(job));
            silence.note(SourceProvider::PUBMED, false);
        } catch (const AppError& failure) {
            job.check_cancelled();
            const bool is_refused = failure.code == ErrorCode::PROVIDER_ERROR && !failure.retryable;
            trouble = is_refused ? Trouble::REFUSED : Trouble::SILENT;
            silence.note(SourceProvider::PUBMED, !is_refused);
            return std::nullopt;
        }
        // The others are told of by the next check.
        while (articles.size() > MOST_ALERTS) {
            std::erase(results, articles.back().pmid);
            articles.pop_back();
        }
        return finish([&](Transaction& transaction, GuardianWatch& now) {
            std::uint32_t alerts = 0;
            for (const SourceRecord& article : articles)
                alerts += alert_of_article(transaction, article) ? 1 : 0;
            for (const std::string& pmid : results)
                transaction.execute(
                    "INSERT OR IGNORE INTO guardian_seen (watch_id, external_id, first_seen_at) "
                    "VALUES (?, ?, ?)",
                    watch.id, pmid, now_rfc3339());
            if (is_first)
                now.last_outcome = fmt::format("OK (línea base de {} resultados)", results.size());
            return alerts;
        });
    }

    std::vector<std::string> unseen(const std::vector<std::string>& results)
    {
        const auto seen = context.database.query<std::string>(
            "SELECT external_id FROM guardian_seen WHERE watch_id = ?", watch.id);
        const std::set<std::string> known(seen.begin(), seen.end());
        std::vector<std::string> news;
        std::ranges::copy_if(results, std::back_inserter(news),
                             [&](const std::string& pmid) { return !known.contains(pmid); });
        return news;
    }

    bool alert_of_article(Transaction& transaction, const SourceRecord& article)
    {
        const SourceRecord source = keep(context, transaction, article);
        return insert_alert(
            context, transaction,
            {.watch_id = watch.id,
             .kind = AlertKind::NEW_POTENTIALLY_RELEVANT_ARTICLE,
             .title = fmt::format("Nuevo artículo potencialmente relevante: «{}»", source.title),
             .explanation =
                 fmt::format("Aparece por primera vez en tu consulta vigilada de PubMed «{}» (PMID "
                             "{}). Es un resultado de búsqueda: no implica un cambio de consenso ni "
                             "que contradiga tus piezas. Léelo antes de sacar conclusiones.",
                             watch.target, *article.pmid),
             .new_source_id = source.id},
            "pmid:" + *article.pmid);
    }

    // The user may have switched the watch off or deleted it meanwhile, and that stands.
    template <class Function>
    std::uint32_t finish(Function function)
    {
        return context.database.write([&](Transaction& transaction) {
            auto now = store::find<GuardianWatch>(transaction, watch.id);
            if (!now)
                return 0U;
            if (!is_partial)
                now->last_checked_at = now_rfc3339();
            now->last_outcome = is_partial ? PARTIAL : OK;
            const std::uint32_t alerts = function(transaction, *now);
            store::save(context, transaction, *now);
            return alerts;
        });
    }

    Requests& requests;
    AppContext& context;
    const JobHandle& job;
    const GuardianWatch watch;
    Silence& silence;
};

void note_outcome(AppContext& context, const std::string& id, const std::string& outcome)
{
    context.database.write([&](Transaction& transaction) {
        if (auto watch = store::find<GuardianWatch>(transaction, id)) {
            watch->last_outcome = outcome;
            store::save(context, transaction, *watch);
        }
    });
}

std::vector<std::string> watches_to_check(Queries& database, const GuardianCheckArgs& args)
{
    return database.query<std::string>(
        "SELECT id FROM guardian_watches WHERE enabled = 1 AND (?1 IS NULL OR id = ?1) ORDER BY data ->> "
        "'$.last_outcome' IS 'REFUSED', data ->> '$.last_checked_at', created_at DESC, id",
        args.watch_id);
}

}

GuardianCheckSummary check_watches(Requests& requests, const JobHandle& job, const GuardianCheckArgs& args)
{
    AppContext& context = requests.context;
    const auto ids = watches_to_check(context, args);
    GuardianCheckSummary summary = {.checked_at = now_rfc3339()};
    Silence silence;
    for (std::size_t index = 0; index < ids.size(); ++index) {
        job.check_cancelled();
        job.progress(static_cast<double>(index) / static_cast<double>(ids.size()),
                     "Comprobando fuentes vigiladas");
        const auto watch = store::find<GuardianWatch>(context, ids[index]);
        if (!watch || !watch->enabled)
            continue;
        if (silence.is_total()) {
            ++summary.offline;
            continue;
        }
        Check check(requests, job, *watch, silence);
        const auto alerts = check.run();
        if (alerts) {
            ++(check.is_partial ? summary.partial : summary.checked);
            summary.not_found += check.is_unknown ? 1 : 0;
            summary.new_alerts += *alerts;
        } else if (check.trouble == Trouble::REFUSED) {
            ++summary.refused;
            note_outcome(context, watch->id, REFUSED);
        } else {
            ++summary.offline;
            if (check.trouble != Trouble::NOT_ASKED)
                note_outcome(context, watch->id, OFFLINE);
        }
    }
    settings::set(context, LAST_RUN, summary);
    return summary;
}

Job queue_check(AppContext& context, const GuardianCheckArgs& args)
{
    return context.jobs.enqueue(
        GUARDIAN_CHECK, {.title = "Comprobar fuentes vigiladas", .subject = args.watch_id.value_or("all")},
        args);
}

}
