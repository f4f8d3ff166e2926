#pragma once

#include "core/context.h"
#include "domain/records/sources.h"
#include "library/areas/areas.h"

namespace vellamor::library
{

// By which strategy a work was found. The answer lists the strategies themselves once.
struct NoveltyReason {
    std::string strategy_id;
    std::string first_seen_at;
    std::string last_seen_at;
};
RECORD(NoveltyReason, strategy_id, first_seen_at, last_seen_at)

// What the card of a work shows. There are thousands: whoever opens one reads its source.
struct NoveltyItem {
    std::string source_id;
    std::string title;
    std::optional<std::string> language;
    std::string citation;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    // The first that say more than that it is an article.
    std::vector<std::string> publication_types;
    TextAvailability text_availability{};
    std::vector<SourceNotice> notices;
    std::vector<NoveltyReason> reasons;
    std::optional<std::string> idea_id;
};
RECORD(NoveltyItem, source_id, title, LEFT_OUT(language), citation, LEFT_OUT(doi), LEFT_OUT(pmid),
       publication_types, text_availability, notices, reasons, LEFT_OUT(idea_id))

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
    std::vector<NoveltyAreaView> areas;
    std::vector<NoveltyItem> articles;
    std::vector<NoveltyItem> guidelines;
    std::vector<StrategyView> strategies;
    std::vector<NoveltyAlert> alerts;
};
RECORD(NoveltiesView, offline_mode, auto_refresh, note, last_success_at, areas, articles, guidelines,
       strategies, alerts)

struct NoveltiesArgs {
    std::optional<std::string> focus_area_id;
};
RECORD(NoveltiesArgs, focus_area_id)

// What the searches have found, the latest answers first.
NoveltiesView list_novelties(AppContext& context, const NoveltiesArgs& args);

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
    std::optional<std::string> last_success_at;
    bool offline_mode = false;
};
RECORD(NoveltiesSummary, areas, articles, guidelines, last_success_at, offline_mode)

NoveltiesSummary summarize_novelties(AppContext& context);

}
