#include "library/ideas/inbox.h"

#include "core/id.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/calendar_date.h"
#include "domain/feedback.h"
#include "domain/projects.h"
#include "domain/records/scripts.h"
#include "domain/scripts.h"
#include "library/ideas/learning.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <span>
#include <unordered_map>

namespace vellamor::library
{

namespace
{

constexpr std::int64_t MOST_LISTED = 5000;

struct OwnOrigin {
    IdeaOrigin origin;
    std::string_view rationale;
    std::string_view usual_reference;
};

// Those that a user may give; the others tell of what a search has found.
constexpr OwnOrigin OWN_ORIGINS[] = {
    {IdeaOrigin::GUIDELINE, "Guía publicada por el organismo enlazado.", "Guía enlazada como fuente"},
    {IdeaOrigin::AUDIENCE_QUESTION, "Duda de tu audiencia que has importado a mano.", "Duda recogida por ti"},
    {IdeaOrigin::VERIFIED_MISINFORMATION, "Desinformación ya contrastada por el verificador enlazado.", ""},
    {IdeaOrigin::MANUAL, "La has añadido tú.", "Introducida a mano"},
    {IdeaOrigin::REUSED_TALK, "Procede de una charla tuya que quieres reutilizar.", "Charla propia"},
};

bool is_web_link(std::string_view text)
{
    constexpr std::size_t SHORTEST = 12;
    const std::string_view link = text::trim(text);
    return (link.starts_with("https://") || link.starts_with("http://")) && link.size() >= SHORTEST &&
           text::split_white_space(link).size() == 1;
}

const OwnOrigin& known_origin(const IdeaCreateArgs& args)
{
    const auto known = std::ranges::find(OWN_ORIGINS, args.origin, &OwnOrigin::origin);
    if (known == std::end(OWN_ORIGINS))
        throw AppError::invalid_input(
            "Ese origen solo lo asigna la actualización automática a partir de fuentes "
            "reales.");
    const bool has_link = is_web_link(args.origin_ref);
    if (args.origin == IdeaOrigin::GUIDELINE && !has_link && args.source_ids.empty())
        throw AppError::invalid_input(
            "Indica el enlace a la guía en la web del organismo o sociedad que la publica, "
            "o enlaza una fuente.")
            .with_recovery("Pega la dirección https:// oficial de la guía.");
    if (args.origin == IdeaOrigin::VERIFIED_MISINFORMATION && !has_link)
        throw AppError::invalid_input(
            "Para registrar desinformación hace falta el enlace al verificador que la ha contrastado.")
            .with_recovery(
                "Pega la dirección https:// de la verificación publicada. Vellamor no inventa ni detecta "
                "bulos por su cuenta.");
    return *known;
}

std::vector<std::string> clean_tags(const std::vector<std::string>& typed)
{
    const auto plain = [](std::string_view tag) {
        std::string small(tag);
        std::ranges::transform(small, small.begin(), [](char letter) {
            return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
        });
        return small;
    };
    std::vector<std::string> tags;
    std::set<std::string> seen;
    for (const std::string& tag : typed) {
        std::string_view text = text::trim(tag);
        text.remove_prefix(std::min(text.find_first_not_of('#'), text.size()));
        if (!text.empty() && seen.insert(plain(text)).second)
            tags.emplace_back(text);
    }
    return tags;
}

std::string required_title(std::string_view typed)
{
    std::string title(text::trim(typed));
    if (title.empty())
        throw AppError::invalid_input("La idea necesita un título.");
    return title;
}

std::uint8_t priority_of(const std::optional<std::uint8_t>& wanted)
{
    return std::clamp<std::uint8_t>(wanted.value_or(3), 1, 5);
}

void require_sources(Queries& database, const std::vector<std::string>& ids)
{
    for (const std::string& id : ids)
        if (!database.query_first<std::string>("SELECT id FROM sources WHERE id = ?", id))
            throw AppError::invalid_input("Una de las fuentes enlazadas no existe en tu biblioteca.");
}

void require_line(Queries& database, const std::string& id)
{
    if (!store::find<EditorialLine>(database, id))
        throw AppError::not_found("línea editorial");
}

// Those that are still there, in the order in which the idea names them.
std::vector<IdeaSource> sources_of(Queries& database, const Idea& idea)
{
    return store::list_where<SourceRecord, IdeaSource>(
        database,
        "id IN (SELECT value FROM json_each(?1)) ORDER BY (SELECT key FROM json_each(?1) WHERE value = "
        "sources.id)",
        idea.source_ids);
}

// What the order of ideas needs of their sources, read at once for all of them.
class RankedSources
{
public:
    RankedSources(Queries& database, std::span<const Idea> ideas)
    {
        std::vector<std::string> ids;
        for (const Idea& idea : ideas)
            ids.insert(ids.end(), idea.source_ids.begin(), idea.source_ids.end());
        // The index holds all that is asked for, which by itself SQLite doesn't see.
        for (RankedSource& source :
             database.query<RankedSource>("SELECT id, evidence_type, notices FROM sources INDEXED BY "
                                          "idx_sources_judgement WHERE id IN "
                                          "(SELECT value FROM json_each(?))",
                                          ids))
            known.emplace(source.id, std::move(source));
    }

    std::vector<RankedSource> of(const Idea& idea) const
    {
        std::vector<RankedSource> sources;
        for (const std::string& id : idea.source_ids)
            if (const auto source = known.find(id); source != known.end())
                sources.push_back(source->second);
        return sources;
    }

private:
    std::unordered_map<std::string, RankedSource> known;
};

bool is_doubtful(const RankedSource& source)
{
    return std::ranges::any_of(source.notices, [](SourceNotice notice) {
        return notice == SourceNotice::RETRACTED || notice == SourceNotice::WITHDRAWN ||
               notice == SourceNotice::EXPRESSION_OF_CONCERN;
    });
}

struct Place {
    float score = 0;
    Idea* idea = nullptr;
    bool has_warning = false;
};

// Judges ideas. What they have in common is read once.
class Ranking
{
public:
    explicit Ranking(Queries& database) : history(database)
    {
        for (const EditorialLine& line : store::list_all<EditorialLine>(database))
            lines.emplace(line.id, line);
    }

    const RankedLine* line_of(const Idea& idea) const
    {
        const auto line = lines.find(idea.line_id.value_or(""));
        return line == lines.end() ? nullptr : &line->second;
    }

    std::optional<std::string> line_name(const Idea& idea) const
    {
        const RankedLine* line = line_of(idea);
        return line ? std::optional(line->name) : std::nullopt;
    }

    RankingExplanation judge(const Idea& idea, const std::vector<RankedSource>& sources)
    {
        if (!learned.contains(idea.line_id))
            learned[idea.line_id] = history.model(idea.line_id).tendencies;
        return rank_idea(idea, sources, line_of(idea), learned[idea.line_id], now);
    }

private:
    const RankingHistory history;
    const std::chrono::system_clock::time_point now = std::chrono::system_clock::now();
    std::map<std::string, RankedLine> lines;
    std::map<std::optional<std::string>, Tendencies> learned;
};

bool has_script(Queries& database, const Idea& idea)
{
    return idea.converted_script_id && store::find<Script>(database, *idea.converted_script_id);
}

IdeaView view_of(Queries& database, Idea idea)
{
    Ranking ranking(database);
    IdeaView view{.line_name = ranking.line_name(idea),
                  .sources = sources_of(database, idea),
                  .explanation = ranking.judge(idea, RankedSources(database, {&idea, 1}).of(idea))};
    idea.relevance = view.explanation.score;
    // One whose script was deleted can be decided on again.
    if (!has_script(database, idea))
        idea.converted_script_id.reset();
    view.idea = std::move(idea);
    return view;
}

// Only the last decision counts.
void forget_decisions(Transaction& transaction, const Idea& idea)
{
    transaction.execute("DELETE FROM feedback_events WHERE subject_type = 'idea' AND subject_id = ?",
                        idea.id);
}

void remember_decision(Transaction& transaction, const Idea& idea, FeedbackSignal signal,
                       const std::optional<std::string>& reason)
{
    const auto sources = RankedSources(transaction, {&idea, 1}).of(idea);
    const auto line = idea.line_id ? store::find<EditorialLine>(transaction, *idea.line_id)
                                   : std::optional<EditorialLine>();
    const auto ranked_line = line ? std::optional<RankedLine>(*line) : std::nullopt;
    forget_decisions(transaction, idea);
    record_feedback(transaction,
                    {.subject_type = "idea",
                     .subject_id = idea.id,
                     .signal = signal,
                     .line_id = idea.line_id,
                     .reason = reason,
                     .features = idea_features(idea, sources, ranked_line ? &*ranked_line : nullptr)});
}

Script draft_from(const Idea& idea, const std::string& project_id, Audience audience, PieceKind kind)
{
    std::string notes = fmt::format("Idea de origen: {}\nPor qué: {}\nReferencia del origen: {}", idea.title,
                                    idea.rationale, idea.origin_ref);
    if (!idea.summary.empty())
        notes += fmt::format("\nResumen: {}", idea.summary);
    return {.project_id = project_id,
            .line_id = idea.line_id,
            .title = idea.title,
            .kind = kind,
            .audience = audience,
            .scenes = {
                {.id = new_id(),
                 .title = "Escena 1",
                 .blocks = {{.id = new_id(), .kind = ScriptBlockKind::HOOK, .source_ids = idea.source_ids}},
                 .notes = std::move(notes)}}};
}

}

std::vector<IdeaSummary> list_ideas(AppContext& context, const IdeasArgs& args)
{
    std::vector<Idea> ideas = store::list_where<Idea>(context.database,
                                                      "rowid IN (SELECT rowid FROM ideas WHERE (?1 IS NULL "
                                                      "OR status = ?1) AND (?2 IS NULL OR line_id = ?2) "
                                                      "AND (?3 IS NULL OR data ->> 'origin' = ?3) "
                                                      "ORDER BY updated_at DESC, id DESC LIMIT ?4)",
                                                      args.status, args.line_id, args.origin, MOST_LISTED);
    std::erase_if(ideas, [&](const Idea& idea) {
        const std::string tag = text::lower(args.tag.value_or(""));
        return args.tag && std::ranges::none_of(idea.tags, [&](const std::string& other) {
                   return text::lower(other) == tag;
               });
    });
    const RankedSources cited(context.database, ideas);
    Ranking ranking(context.database);
    std::vector<Place> places;
    places.reserve(ideas.size());
    for (Idea& idea : ideas) {
        const std::vector<RankedSource> sources = cited.of(idea);
        places.push_back(
            {ranking.judge(idea, sources).score, &idea, std::ranges::any_of(sources, is_doubtful)});
    }
    std::ranges::sort(places, std::greater(), [](const Place& place) {
        const Idea& idea = *place.idea;
        return std::tie(place.score, idea.created_at, idea.updated_at, idea.id);
    });
    std::vector<IdeaSummary> list;
    list.reserve(places.size());
    for (const auto& [score, idea, has_warning] : places)
        list.push_back({.id = std::move(idea->id),
                        .title = std::move(idea->title),
                        .score = static_cast<std::uint8_t>(std::lround(score)),
                        .origin = idea->origin,
                        .origin_date = std::move(idea->origin_date),
                        .line_name = ranking.line_name(*idea),
                        .audience = idea->audience,
                        .suggested_kind = idea->suggested_kind,
                        .postponed_until = std::move(idea->postponed_until),
                        .tags = std::move(idea->tags),
                        .has_warning = has_warning});
    return list;
}

IdeaView get_idea(AppContext& context, const IdArg& args)
{
    return view_of(context.database, store::get<Idea>(context, args.id));
}

IdeaView create_idea(AppContext& context, const IdeaCreateArgs& args)
{
    const std::string now = now_rfc3339();
    Idea idea{.id = new_id(),
              .identity_id = projects::current_identity(context.database).id,
              .line_id = args.line_id,
              .title = required_title(args.title),
              .summary = std::string(text::trim(args.summary)),
              .origin = args.origin,
              .origin_ref = std::string(text::trim(args.origin_ref)),
              .origin_date = now,
              .audience = args.audience,
              .suggested_kind = args.suggested_kind,
              .source_ids = args.source_ids,
              .priority = priority_of(args.priority),
              .relevance = 50,
              .tags = clean_tags(args.tags),
              .decision_reason = {},
              .postponed_until = {},
              .converted_script_id = {},
              .created_at = now,
              .updated_at = now};
    const OwnOrigin& origin = known_origin(args);
    idea.rationale = origin.rationale;
    if (idea.origin_ref.empty())
        idea.origin_ref = origin.usual_reference;
    context.database.write([&](Transaction& transaction) {
        require_sources(transaction, idea.source_ids);
        if (idea.line_id)
            require_line(transaction, *idea.line_id);
        store::save(context, transaction, idea);
    });
    return view_of(context.database, std::move(idea));
}

IdeaView update_idea(AppContext& context, const IdeaUpdateArgs& args)
{
    const IdeaPatch& patch = args.patch;
    return view_of(context.database, context.database.write([&](Transaction& transaction) {
        return store::update<Idea>(context, transaction, args.id, [&](Idea& idea) {
            if (patch.title)
                idea.title = required_title(*patch.title);
            if (patch.summary)
                idea.summary = text::trim(*patch.summary);
            if (patch.line_id) {
                if (!patch.line_id->empty())
                    require_line(transaction, *patch.line_id);
                idea.line_id = patch.line_id->empty() ? std::nullopt : patch.line_id;
            }
            if (patch.audience)
                idea.audience = patch.audience;
            if (patch.suggested_kind)
                idea.suggested_kind = patch.suggested_kind;
            if (patch.priority)
                idea.priority = priority_of(patch.priority);
            if (patch.tags)
                idea.tags = clean_tags(*patch.tags);
            if (patch.source_ids) {
                require_sources(transaction, *patch.source_ids);
                idea.source_ids = *patch.source_ids;
            }
            idea.updated_at = now_rfc3339();
        });
    }));
}

IdeaView decide_idea(AppContext& context, const IdeaDecideArgs& args)
{
    using enum IdeaDecision;
    const std::string typed(text::trim(args.reason.value_or("")));
    const auto reason = typed.empty() ? std::nullopt : std::optional(typed);
    return view_of(context.database, context.database.write([&](Transaction& transaction) {
        return store::update<Idea>(context, transaction, args.id, [&](Idea& idea) {
            // Without its script, a converted idea is one to decide on again.
            if (idea.status == IdeaStatus::CONVERTED && has_script(transaction, idea))
                throw AppError::conflict(
                    args.decision == REOPEN
                        ? "La idea ya tiene un guion: archívalo o elimínalo desde el Escritorio "
                          "si no lo quieres."
                        : "Esta idea ya se convirtió en guion.");
            std::optional<std::string> until;
            if (args.decision == POSTPONE) {
                const auto day = parse_date(args.postponed_until.value_or(""));
                if (!day)
                    throw AppError::invalid_input("Indica hasta qué fecha quieres posponerla (AAAA-MM-DD).");
                until = format_date(*day);
            }
            if (args.decision == REOPEN)
                forget_decisions(transaction, idea);
            else
                remember_decision(transaction, idea,
                                  args.decision == ACCEPT    ? FeedbackSignal::ACCEPTED
                                  : args.decision == DISCARD ? FeedbackSignal::REJECTED
                                                             : FeedbackSignal::POSTPONED,
                                  reason);
            idea.status = args.decision == ACCEPT     ? IdeaStatus::ACCEPTED
                          : args.decision == POSTPONE ? IdeaStatus::POSTPONED
                          : args.decision == DISCARD  ? IdeaStatus::DISCARDED
                                                      : IdeaStatus::NEW;
            idea.postponed_until = until;
            idea.converted_script_id.reset();
            idea.decision_reason = args.decision == REOPEN ? std::nullopt : reason;
            idea.updated_at = now_rfc3339();
        });
    }));
}

IdeaConversion convert_idea(AppContext& context, const IdeaConvertArgs& args)
{
    const std::string project_id =
        (args.project_id ? projects::get(context, *args.project_id) : projects::default_project(context)).id;
    return context.database.write([&](Transaction& transaction) {
        IdeaConversion conversion;
        conversion.idea = store::update<Idea>(context, transaction, args.id, [&](Idea& idea) {
            if (idea.status == IdeaStatus::DISCARDED)
                throw AppError::conflict("La idea está descartada. Reábrela antes de convertirla en guion.");
            if (has_script(transaction, idea))
                throw AppError::conflict("Esta idea ya tiene un guion.");
            const auto line = idea.line_id ? store::find<EditorialLine>(transaction, *idea.line_id)
                                           : std::optional<EditorialLine>();
            if (!line)
                idea.line_id.reset();
            const Audience audience =
                idea.audience.value_or(line ? line->audience : Audience::GENERAL_PUBLIC);
            const PieceKind kind = idea.suggested_kind.value_or(PieceKind::SHORT_VIDEO_VERTICAL);
            conversion.script_id =
                scripts::add(context, transaction, draft_from(idea, project_id, audience, kind),
                             "Borrador creado desde una idea")
                    .id;
            const std::string now = now_rfc3339();
            const ContentPiece piece{.id = new_id(),
                                     .project_id = project_id,
                                     .kind = kind,
                                     .title = idea.title,
                                     .status = WorkflowStatus::SCRIPT,
                                     .script_id = conversion.script_id,
                                     .session_id = {},
                                     .edl_id = {},
                                     .audience = audience,
                                     .scheduled_for = {},
                                     .derived_from_piece_id = {},
                                     .tags = idea.tags,
                                     .created_at = now,
                                     .updated_at = now};
            store::save(context, transaction, piece);
            store::keep_version<ContentPiece>(transaction, piece.id, "Pieza creada desde una idea");
            conversion.piece_id = piece.id;
            if (idea.status != IdeaStatus::ACCEPTED)
                remember_decision(transaction, idea, FeedbackSignal::ACCEPTED, "Convertida en guion");
            idea.status = IdeaStatus::CONVERTED;
            idea.converted_script_id = conversion.script_id;
            idea.postponed_until.reset();
            idea.updated_at = now;
        });
        return conversion;
    });
}

}
