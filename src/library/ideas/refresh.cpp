#include "library/ideas/refresh.h"

#include "core/id.h"
#include "core/records/events.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/calendar_date.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/records/lines.h"
#include "domain/services/bibliography.h"
#include "domain/wording.h"
#include "library/backoff.h"
#include "library/health_days.h"
#include "library/ideas/known_ideas.h"
#include "library/request_failure.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace vellamor::library
{

namespace
{

constexpr const char* AUTO = "library.ideas.auto_refresh";
constexpr const char* LAST = "library.ideas.last_refresh_at";
constexpr std::string_view NOTE = "Sin conexión no se consultan fuentes: que no aparezcan novedades no "
                                  "significa que no haya nueva evidencia. "
                                  "Fíjate en la fecha del último control.";
constexpr std::string_view SERVICES[] = {"pubmed", "crossref", "openalex"};

// One query at one service, for one line.
struct Feed {
    const EditorialLine* line = nullptr;
    std::string_view service;
    IdeaOrigin origin{};
    std::string query;
    std::string rationale;

    std::string key() const { return fmt::format("{}:{}:{}", service, line->id, query); }
};

std::vector<Feed> feeds_of(const std::vector<EditorialLine>& lines)
{
    constexpr std::size_t MOST_KEYWORDS = 4;
    std::vector<Feed> feeds;
    for (const EditorialLine& line : lines) {
        for (const std::string& typed : line.pubmed_queries)
            if (const std::string query(text::trim(typed)); !query.empty())
                feeds.push_back({&line, "pubmed", IdeaOrigin::PUBMED_QUERY, query,
                                 fmt::format("Resultado de tu ecuación PubMed «{}» en la línea «{}».", query,
                                             line.name)});
        std::vector<std::string_view> keywords;
        for (const std::string& typed : line.keywords)
            if (const auto keyword = text::trim(typed); !keyword.empty() && keywords.size() < MOST_KEYWORDS)
                keywords.push_back(keyword);
        const std::string query = text::join(keywords, " ");
        if (query.empty())
            continue;
        for (const auto& [service, origin] :
             {std::pair("openalex", IdeaOrigin::OPENALEX), std::pair("crossref", IdeaOrigin::CROSSREF)})
            feeds.push_back({&line, service, origin, query,
                             fmt::format("{} lo devuelve para las palabras clave «{}» de la línea «{}».",
                                         provider_label(service), query, line.name)});
    }
    return feeds;
}

FeedState stored_feed(Queries& database, const Feed& feed)
{
    return database.query_first<FeedState>("SELECT * FROM idea_feeds WHERE key = ?", feed.key())
        .value_or(FeedState{.key = feed.key(),
                            .line_id = feed.line->id,
                            .kind = std::string(feed.service),
                            .target = feed.query});
}

void store_success(Transaction& transaction, FeedState feed, std::uint32_t count)
{
    feed.last_checked_at = feed.last_success_at = now_rfc3339();
    feed.failures = 0;
    feed.next_attempt_at.reset();
    feed.last_error.reset();
    feed.last_count = count;
    transaction.insert_or_update("idea_feeds", feed, "key");
}

// Who couldn't be reached at all has not failed, and is asked again the next time.
void store_failure(Database& database, const Feed& feed, std::string message, bool has_failed)
{
    database.write([&](Transaction& transaction) {
        FeedState state = stored_feed(transaction, feed);
        state.last_checked_at = now_rfc3339();
        state.next_attempt_at.reset();
        if (has_failed)
            state.next_attempt_at =
                to_rfc3339(std::chrono::system_clock::now() + next_pause(state.failures++));
        state.last_error = std::move(message);
        transaction.insert_or_update("idea_feeds", state, "key");
    });
}

std::string day_text(const HealthDay& day)
{
    const std::string_view month = wording::month(day.month);
    return day.end_day ? fmt::format("del {} al {} de {}", day.day, *day.end_day, month)
                       : fmt::format("{} de {}", day.day, month);
}

class Refresh
{
public:
    Refresh(AppContext& context, const JobHandle& job, const IdeasRefreshArgs& args)
        : context(context), job(job), args(args), identity(projects::current_identity(context.database)),
          ideas(context.database),
          lines(store::list_where<EditorialLine>(
              context.database, "NOT data ->> 'archived' AND (? IS NULL OR id = ?) ORDER BY updated_at DESC",
              args.line_id, args.line_id))
    {
    }

    IdeasRefreshResult run()
    {
        job.progress(0.05, "Publicaciones propias");
        add_own_publications();
        job.progress(0.10, "Efemérides sanitarias");
        add_health_days();
        const std::vector<Feed> feeds = feeds_of(lines);
        result.offline = context.egress.is_offline();
        for (std::size_t index = 0; index < feeds.size(); ++index) {
            job.check_cancelled();
            job.progress(0.15 + 0.85 * static_cast<double>(index) / static_cast<double>(feeds.size()),
                         fmt::format("Consultando {}", provider_label(feeds[index].service)));
            if (is_still_wanted(feeds[index]))
                ask(feeds[index]);
        }
        finish(feeds);
        job.progress(1, "Ideas actualizadas");
        return std::move(result);
    }

private:
    bool is_unwanted(const SourceRecord& work, const EditorialLine& line) const
    {
        const MatchedText title(work.title);
        const bool is_excluded = std::ranges::any_of(
            line.exclusions, [&](const std::string& phrase) { return title.has(phrase); });
        const bool is_of_kind =
            line.evidence_types.empty() || work.evidence_type == EvidenceType::UNKNOWN ||
            std::ranges::find(line.evidence_types, work.evidence_type) != line.evidence_types.end();
        return is_excluded || !is_of_kind;
    }

    // The work is one of the library.
    void add_idea(Transaction& transaction, const SourceRecord& source, const EditorialLine* line,
                  IdeaOrigin origin, std::string rationale)
    {
        Idea idea = idea_about(source, identity.id);
        idea.origin = origin;
        idea.rationale = std::move(rationale);
        if (line) {
            idea.line_id = line->id;
            idea.audience = line->audience;
        }
        store::save(context, transaction, idea);
        ideas.read_new(transaction);
        ++result.created;
    }

    // The idea as it is now: the author may have decided on it meanwhile.
    void add_published_version(Transaction& transaction, const std::string& id, const SourceRecord& source)
    {
        constexpr std::string_view TAG = "versión publicada disponible";
        if (!store::find<Idea>(transaction, id))
            return;
        store::update<Idea>(context, transaction, id, [&](Idea& idea) {
            idea.source_ids.push_back(source.id);
            if (std::ranges::find(idea.tags, TAG) == idea.tags.end())
                idea.tags.emplace_back(TAG);
            idea.rationale +=
                fmt::format(" Hay una versión publicada del preprint: {}.", source.canonical_url);
            idea.updated_at = now_rfc3339();
        });
    }

    // One that a service has found. Only what is new, or known by its number, enters the library. Says
    // whether there is an idea more.
    bool take(Transaction& transaction, Bibliography& bibliography, SourceRecord work, const Feed& feed)
    {
        if (is_unwanted(work, *feed.line))
            return false;
        const WorkIdentity found(work);
        KnownIdeas::Known* known = ideas.find(found);
        if (!known) {
            add_idea(transaction, bibliography.keep(transaction, std::move(work)), feed.line, feed.origin,
                     feed.rationale);
            return true;
        }
        ++result.duplicates_skipped;
        const bool is_published_version = known->waits_for(found);
        const bool is_stored =
            transaction
                .query_first<std::string>("SELECT id FROM sources WHERE doi = ? OR pmid = ?", found.doi,
                                          found.pmid)
                .has_value();
        if (!is_published_version && !is_stored)
            return false;
        // What the service says now may be a retraction.
        const SourceRecord source = bibliography.keep(transaction, std::move(work));
        if (is_published_version) {
            add_published_version(transaction, known->id, source);
            ideas.add_work(*known, WorkIdentity(source));
        }
        return false;
    }

    void add_own_publications()
    {
        const std::string orcid = identity.orcid_id.value_or("");
        const auto own = store::list_where<SourceRecord>(
            context.database,
            "(data ->> 'provider' = 'ORCID' OR instr(data -> 'confirmed_by', '\"ORCID\"') > 0 OR (? <> '' "
            "AND "
            "instr(data -> 'authors', ?) > 0)) ORDER BY updated_at DESC, id DESC LIMIT 10000",
            orcid, fmt::format("\"{}\"", orcid));
        context.database.write([&](Transaction& transaction) {
            std::uint32_t count = 0;
            for (const SourceRecord& source : own) {
                const MatchedText title(source.title);
                const auto line = std::ranges::find_if(lines, [&](const EditorialLine& candidate) {
                    return std::ranges::any_of(
                        candidate.keywords, [&](const std::string& keyword) { return title.has(keyword); });
                });
                const EditorialLine* of_line = line == lines.end() ? nullptr : &*line;
                if (of_line && is_unwanted(source, *of_line))
                    continue;
                if (ideas.find(WorkIdentity(source))) {
                    ++result.duplicates_skipped;
                    continue;
                }
                add_idea(transaction, source, of_line, IdeaOrigin::OWN_PUBLICATION,
                         "Es una publicación tuya importada de ORCID: puedes contarla con tu propia voz.");
                ++count;
            }
            store_success(
                transaction,
                {.key = "own", .line_id = {}, .kind = "own", .target = "Publicaciones propias (ORCID)"},
                count);
        });
    }

    void add_health_days()
    {
        constexpr std::chrono::days AHEAD{45};
        const std::chrono::sys_days today =
            parse_date(args.today.value_or(""))
                .value_or(std::chrono::floor<std::chrono::days>(context.clock.now()));
        context.database.write([&](Transaction& transaction) {
            std::uint32_t count = 0;
            for (const auto& [date, day] : health_days_between(today, today + AHEAD)) {
                const int year = static_cast<int>(std::chrono::year_month_day(date).year());
                const std::string key = fmt::format("efeméride:{}:{}", day->slug, year);
                if (transaction.query_first<std::string>("SELECT ideas.id FROM ideas, json_each(ideas.data, "
                                                         "'$.tags') AS tag WHERE tag.value = ?",
                                                         key))
                    continue;
                const std::string now = now_rfc3339();
                const Idea idea{
                    .id = new_id(),
                    .identity_id = identity.id,
                    .line_id = {},
                    .title = day->name,
                    .summary =
                        fmt::format("Efeméride oficial de la {}: {} de {}. Fuente comprobada el {}.",
                                    day->organization, day_text(*day), year, wording::day(day->verified_on)),
                    .origin = IdeaOrigin::HEALTH_DAY,
                    .origin_ref = day->source_url,
                    .origin_date = format_date(date) + "T00:00:00Z",
                    .audience = {},
                    .suggested_kind = {},
                    .rationale = fmt::format("Esta efeméride es {} de {}; la fecha y el origen figuran en "
                                             "la web oficial enlazada.",
                                             day->end_day ? day_text(*day) : "el " + day_text(*day), year),
                    .priority = 3,
                    .relevance = 50,
                    .tags = {"efeméride", key},
                    .decision_reason = {},
                    .postponed_until = {},
                    .converted_script_id = {},
                    .created_at = now,
                    .updated_at = now};
                store::save(context, transaction, idea);
                ++count;
            }
            result.created += count;
            store_success(transaction,
                          {.key = "health_day",
                           .line_id = {},
                           .kind = "health_day",
                           .target = "Efemérides sanitarias (OMS)"},
                          count);
        });
    }

    bool is_due(const Feed& feed)
    {
        const FeedState state = stored_feed(context.database, feed);
        const auto next = from_rfc3339(state.next_attempt_at.value_or(""));
        return args.force || !next || !is_to_come(*next, context.clock.now());
    }

    // The author may have changed the line while others were asked.
    bool is_still_wanted(const Feed& feed)
    {
        const auto line = store::find<EditorialLine>(context, feed.line->id);
        return line && !line->archived && std::ranges::any_of(feeds_of({*line}), [&](const Feed& other) {
                   return other.key() == feed.key();
               });
    }

    void ask(const Feed& feed)
    {
        const auto bibliography = context.services.find<Bibliography>();
        if (result.offline || unreachable.contains(feed.service) || !bibliography || !is_due(feed)) {
            ++result.feeds_skipped;
            return;
        }
        try {
            // What came out this year or the last.
            const auto today = std::chrono::floor<std::chrono::days>(context.clock.now());
            const std::int32_t since = static_cast<int>(std::chrono::year_month_day(today).year()) - 1;
            const auto found = bibliography->search(
                *searched_service(feed.service),
                {.query = feed.query, .from_year = since, .max_results = 10, .wants_newest = true}, job);
            context.database.write([&](Transaction& transaction) {
                // The author may have made some while the service was asked.
                ideas.read_new(transaction);
                std::uint32_t count = 0;
                for (const SourceRecord& work : found)
                    count += take(transaction, *bibliography, work, feed) ? 1 : 0;
                store_success(transaction, stored_feed(transaction, feed), count);
            });
            ++result.feeds_ok;
        } catch (const AppError& failure) {
            job.check_cancelled();
            const auto [outcome, message] = explain_failure(feed.service, failure);
            const bool is_unreachable = outcome == ProviderOutcome::OFFLINE;
            store_failure(context.database, feed, message, !is_unreachable);
            ++(is_unreachable ? result.feeds_skipped : result.feeds_failed);
            if (is_unreachable)
                unreachable.insert(feed.service);
            tell(is_unreachable ? message : fmt::format("{}: {}", provider_label(feed.service), message));
        }
    }

    void tell(std::string message)
    {
        if (std::ranges::find(result.messages, message) == result.messages.end())
            result.messages.push_back(std::move(message));
    }

    void finish(const std::vector<Feed>& feeds)
    {
        result.offline =
            result.offline || (!unreachable.empty() && result.feeds_ok + result.feeds_failed == 0);
        if (result.offline)
            tell(std::string(NOTE));
        if (lines.empty())
            tell("No hay líneas editoriales: crea una en Perfil para recibir ideas de PubMed, OpenAlex y "
                 "Crossref.");
        if (!args.line_id)
            context.database.write([&](Transaction& transaction) {
                // What no line asks any more has nothing to tell.
                std::vector<std::string> asked = {"own", "health_day"};
                for (const Feed& feed : feeds)
                    asked.push_back(feed.key());
                transaction.execute(
                    "DELETE FROM idea_feeds WHERE key NOT IN (SELECT value FROM json_each(?))", asked);
                // Who has asked nobody hasn't looked.
                if (feeds.empty() || result.feeds_ok > 0)
                    settings::set(transaction, LAST, to_rfc3339(context.clock.now()));
            });
        publish(context.events, EntityChanged{EntityKind::IDEA, "refresh"});
    }

    AppContext& context;
    const JobHandle& job;
    const IdeasRefreshArgs& args;
    const Identity identity;
    KnownIdeas ideas;
    const std::vector<EditorialLine> lines;
    // Those that can't be asked now. The others can.
    std::set<std::string_view> unreachable;
    IdeasRefreshResult result;
};

}

Job queue_ideas_refresh(AppContext& context, const IdeasRefreshArgs& args)
{
    return context.jobs.enqueue(REFRESH_IDEAS, {.title = "Actualizar ideas", .subject = "ideas"}, args);
}

FeedsStatus feeds_status(AppContext& context)
{
    FeedsStatus status{
        .offline_mode = context.egress.is_offline(),
        .auto_refresh = settings::get_or_default(context.database, AUTO, true),
        .last_refresh_at = settings::get<std::string>(context.database, LAST),
        .feeds = context.database.query<FeedState>("SELECT * FROM idea_feeds ORDER BY kind, target"),
        .note = std::string(NOTE)};
    if (context.services.find<Bibliography>())
        status.providers = {std::begin(SERVICES), std::end(SERVICES)};
    return status;
}

void refresh_ideas_if_due(AppContext& context)
{
    constexpr std::chrono::hours PAUSE{12};
    if (!settings::get_or_default(context.database, AUTO, true) || context.egress.is_offline())
        return;
    const auto last = from_rfc3339(settings::get<std::string>(context.database, LAST).value_or(""));
    if (!last || has_passed(PAUSE, *last, context.clock.now()))
        queue_ideas_refresh(context, {});
}

FeedsStatus switch_feeds(AppContext& context, const EnabledArg& args)
{
    settings::set(context.database, AUTO, args.enabled);
    return feeds_status(context);
}

IdeasRefreshResult refresh_ideas(AppContext& context, const JobHandle& job, const IdeasRefreshArgs& args)
{
    return Refresh(context, job, args).run();
}

}
