#pragma once

#include "core/context.h"
#include "domain/records/sources.h"
#include "library/areas/areas.h"

namespace vellamor::library
{

// What the card of a work shows. There are thousands: what is read of an opened one has methods of its own.
struct NoveltyItem {
    // All that tell of the work. The first is shown.
    std::vector<std::string> source_ids;
    std::string title;
    std::optional<std::string> language;
    std::string citation;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    // The first that say more than that it is an article.
    std::vector<std::string> publication_types;
    TextAvailability text_availability{};
    // Of all of them together: a service that knows of a retraction may not be the first.
    std::vector<SourceNotice> notices;
    // By whichever search.
    std::string first_seen_at;
    // The places of the strategies among those of the answer.
    std::vector<std::uint32_t> found_by;
    std::optional<std::string> idea_id;
};
RECORD(NoveltyItem, source_ids, title, LEFT_OUT(language), citation, LEFT_OUT(doi), LEFT_OUT(pmid),
       publication_types, text_availability, notices, first_seen_at, found_by, LEFT_OUT(idea_id))

struct NoveltyAreaView {
    std::string id;
    std::string label;
    MeshStatus mesh_status{};
};
RECORD(NoveltyAreaView, id, label, mesh_status)

struct NoveltyAlert {
    std::string provider;
    std::string provider_label;
    std::string outcome;
    std::string message;
    std::optional<std::string> next_attempt_at;
    std::uint32_t strategies = 0;
};
RECORD(NoveltyAlert, provider, provider_label, outcome, message, next_attempt_at, strategies)

struct NoveltiesView {
    bool offline_mode = false;
    bool auto_refresh = true;
    std::string note;
    std::optional<std::string> last_success_at;
    // What was found after it, nobody has looked at yet.
    std::string seen_until;
    std::vector<NoveltyAreaView> areas;
    std::vector<NoveltyItem> articles;
    std::vector<NoveltyItem> guidelines;
    std::vector<StrategyView> strategies;
    std::vector<NoveltyAlert> alerts;
};
RECORD(NoveltiesView, offline_mode, auto_refresh, note, last_success_at, seen_until, areas, articles,
       guidelines, strategies, alerts)

struct NoveltiesArgs {
    std::optional<std::string> focus_area_id;
};
RECORD(NoveltiesArgs, focus_area_id)

// What the searches have found, the latest answers first.
NoveltiesView list_novelties(AppContext& context, const NoveltiesArgs& args);

// How many works nobody had found before that moment.
std::uint32_t count_found_since(AppContext& context, const std::string& moment);

struct NoveltiesSeenArgs {
    std::string until;
};
RECORD(NoveltiesSeenArgs, until)

// Somebody looks at what was found until then.
bool note_seen(AppContext& context, const NoveltiesSeenArgs& args);

struct NoveltySightingsArgs {
    std::vector<std::string> source_ids;
};
RECORD(NoveltySightingsArgs, source_ids)

struct NoveltySighting {
    std::string strategy_id;
    std::string first_seen_at;
    std::string last_seen_at;
};
RECORD(NoveltySighting, strategy_id, first_seen_at, last_seen_at)

// Since when, and until when, each strategy has found a work.
std::vector<NoveltySighting> novelty_sightings(AppContext& context, const NoveltySightingsArgs& args);

struct NoveltyIdeaArgs {
    std::string source_id;
};
RECORD(NoveltyIdeaArgs, source_id)

struct NoveltyIdeaResult {
    std::string idea_id;
    bool created = false;
};
RECORD(NoveltyIdeaResult, idea_id, created)

// The idea that tells of it already, or a new one.
NoveltyIdeaResult make_idea(AppContext& context, const NoveltyIdeaArgs& args);

// For the home page, which shows figures only.
struct NoveltiesSummary {
    std::vector<std::string> areas;
    std::uint32_t articles = 0;
    std::uint32_t guidelines = 0;
    // Of both, those that nobody has looked at yet.
    std::uint32_t unseen = 0;
    // Of the searches that are on, and those of which the last one was answered.
    std::uint32_t searches = 0;
    std::uint32_t answered = 0;
    std::optional<std::string> last_success_at;
    bool offline_mode = false;
};
RECORD(NoveltiesSummary, areas, articles, guidelines, unseen, searches, answered, last_success_at,
       offline_mode)

NoveltiesSummary summarize_novelties(AppContext& context);

}
