#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "library/ideas/ranking.h"

namespace vellamor::library
{

// What the board shows of each idea. Whoever opens one reads it as a whole.
struct IdeaSummary {
    std::string id;
    std::string title;
    // From 0 to 100.
    std::uint8_t score = 0;
    IdeaOrigin origin{};
    std::string origin_date;
    std::optional<std::string> line_name;
    std::optional<Audience> audience;
    std::optional<PieceKind> suggested_kind;
    std::optional<std::string> postponed_until;
    std::vector<std::string> tags;
    // A source was retracted, or somebody doubts it.
    bool has_warning = false;
};
RECORD(IdeaSummary, id, title, score, origin, origin_date, LEFT_OUT(line_name), LEFT_OUT(audience),
       LEFT_OUT(suggested_kind), LEFT_OUT(postponed_until), tags, has_warning)

// A source as an open idea shows it.
struct IdeaSource {
    std::string id;
    std::string title;
    std::optional<std::string> journal;
    std::optional<std::int32_t> year;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    std::string canonical_url;
    std::vector<SourceNotice> notices;
    SourceValidationStatus validation_status{};
    std::string last_checked_at;
};
RECORD(IdeaSource, id, title, journal, year, doi, pmid, canonical_url, notices, validation_status,
       last_checked_at)

// An idea with its reasons.
struct IdeaView {
    Idea idea;
    std::optional<std::string> line_name;
    std::vector<IdeaSource> sources;
    RankingExplanation explanation;
};
RECORD(IdeaView, idea, line_name, sources, explanation)

struct IdeasArgs {
    std::optional<IdeaStatus> status;
    std::optional<std::string> line_id;
    std::optional<IdeaOrigin> origin;
    std::optional<std::string> tag;
};
RECORD(IdeasArgs, status, line_id, origin, tag)

struct IdeaCreateArgs {
    std::string title;
    std::string summary;
    IdeaOrigin origin{};
    std::string origin_ref;
    std::optional<std::string> line_id;
    std::optional<Audience> audience;
    std::optional<PieceKind> suggested_kind;
    std::vector<std::string> source_ids;
    std::vector<std::string> tags;
    std::optional<std::uint8_t> priority;
};
RECORD(IdeaCreateArgs, title, DEFAULTED(summary), origin, DEFAULTED(origin_ref), line_id, audience,
       suggested_kind, DEFAULTED(source_ids), DEFAULTED(tags), priority)

struct IdeaPatch {
    std::optional<std::string> title;
    std::optional<std::string> summary;
    // An empty one takes the idea out of its line.
    std::optional<std::string> line_id;
    std::optional<Audience> audience;
    std::optional<PieceKind> suggested_kind;
    std::optional<std::uint8_t> priority;
    std::optional<std::vector<std::string>> tags;
    std::optional<std::vector<std::string>> source_ids;
};
RECORD(IdeaPatch, title, summary, line_id, audience, suggested_kind, priority, tags, source_ids)

struct IdeaUpdateArgs {
    std::string id;
    IdeaPatch patch;
};
RECORD(IdeaUpdateArgs, id, patch)

CHOICE(IdeaDecision, ACCEPT, POSTPONE, DISCARD, REOPEN)

struct IdeaDecideArgs {
    std::string id;
    IdeaDecision decision{};
    std::optional<std::string> reason;
    std::optional<std::string> postponed_until;
};
RECORD(IdeaDecideArgs, id, decision, reason, postponed_until)

struct IdeaConversion {
    Idea idea;
    std::string script_id;
    std::string piece_id;
};
RECORD(IdeaConversion, idea, script_id, piece_id)

// The best first.
std::vector<IdeaSummary> list_ideas(AppContext& context, const IdeasArgs& args);
IdeaView get_idea(AppContext& context, const IdArg& args);

IdeaView create_idea(AppContext& context, const IdeaCreateArgs& args);
IdeaView update_idea(AppContext& context, const IdeaUpdateArgs& args);
// What the author decides teaches the ranking. Only the last decision on an idea counts.
IdeaView decide_idea(AppContext& context, const IdeaDecideArgs& args);

// Makes a script with the idea's sources, and its piece. The text is the author's to write.
struct IdeaConvertArgs {
    std::string id;
    std::optional<std::string> project_id;
};
RECORD(IdeaConvertArgs, id, project_id)

IdeaConversion convert_idea(AppContext& context, const IdeaConvertArgs& args);

}
