#include "editorial/publications/creation.h"

#include "core/id.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/records/ideas.h"
#include "domain/records/lines.h"
#include "domain/records/sessions.h"
#include "domain/records/sources.h"
#include "domain/records/transcripts.h"
#include "domain/script_text.h"
#include "domain/scripts.h"
#include "domain/sessions/transcripts.h"
#include "editorial/publications/companions.h"
#include "editorial/publications/parts.h"
#include "editorial/publications/platforms.h"
#include "editorial/publications/script_changes.h"
#include "editorial/publications/units.h"
#include "editorial/scripts/templates.h"
#include "editorial/scripts/transcript_scripts.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

constexpr std::size_t LONGEST_LABEL = 110;

// What the starting point gives.
struct Seed {
    Units units;
    std::string title;
    std::string label;
    // For the notes, where the units are to be written anew.
    std::string text;
    std::optional<Audience> audience;
    std::optional<std::string> project_id;
    std::optional<std::string> line_id;
    std::string origin_id;
    TextOrigin text_origin;
};

std::string source_label(const SourceRecord& source)
{
    std::string authors;
    if (!source.authors.empty())
        authors = source.authors[0].family + (source.authors.size() > 1 ? " et al." : "");
    std::string journal = source.journal.value_or("");
    if (source.year)
        journal += fmt::format("{}{}", journal.empty() ? "" : " ", *source.year);
    std::vector<std::string_view> parts;
    for (const std::string_view part : {text::trim(authors), text::trim(journal)})
        if (!part.empty())
            parts.push_back(part);
    return parts.empty() ? source.title : text::join(parts, ", ");
}

Seed from_source(Queries& database, const PublicationRules& rules, const std::string& id)
{
    const auto source = store::find<SourceRecord>(database, id);
    if (!source)
        throw AppError::not_found("fuente").with_recovery(
            "Impórtala por DOI o PMID en Revisión y vuelve a intentarlo.");
    Seed seed{.units = default_units(rules.kind),
              .title = clipped(source->title, LONGEST_LABEL),
              .label = source_label(*source)};
    cite(seed.units, {id});
    return seed;
}

Seed from_idea(Queries& database, const PublicationRules& rules, const std::string& id)
{
    const auto idea = store::find<Idea>(database, id);
    if (!idea)
        throw AppError::not_found("idea");
    Seed seed{.units = default_units(rules.kind),
              .title = clipped(idea->title, LONGEST_LABEL),
              .audience = idea->audience,
              .line_id = idea->line_id};
    seed.label = seed.title;
    for (const std::string& source : idea->source_ids)
        if (store::find<SourceRecord>(database, source))
            cite(seed.units, {source});
    return seed;
}

void put_text(Transaction& transaction, Seed& seed, const PublicationRules& rules,
              const std::vector<Passage>& passages, std::string_view title)
{
    const auto& script = seed.text_origin.script_id;
    CompanionSearch search(transaction, projects::current_identity(transaction));
    PartedText parted =
        part_text(rules, title, passages,
                  script ? backed_sentences(transaction, *script) : std::vector<BackedSentence>(),
                  [&](const Units& units) { return search.find(rules, seed.title, units, {}).companions; });
    seed.units = std::move(parted.units);
    seed.text = std::move(parted.rest);
    if (rules.kind != PieceKind::RESEARCH_SUMMARY)
        return;
    std::vector<std::string_view> texts;
    for (const Passage& passage : passages) {
        for (const std::string_view text :
             {std::string_view(passage.heading), std::string_view(passage.text)})
            if (!text.empty())
                texts.push_back(text);
        cite(seed.units, passage.source_ids);
    }
    seed.text = text::join(texts, "\n\n");
}

Seed from_script(Transaction& database, const PublicationRules& rules, const std::string& id)
{
    const Script script = store::get<Script>(database, id);
    std::vector<Passage> passages;
    bool is_below_title = false;
    for (const auto& [text, scene, block] : scripts::passages(script)) {
        if (!block)
            passages.push_back({.text = "", .source_ids = {}, .heading = std::string(text)});
        else if (is_below_title)
            passages.back() = {std::string(text), block->source_ids, passages.back().heading};
        else
            passages.push_back({std::string(text), block->source_ids, {}});
        is_below_title = !block;
    }
    // The name that a script without one is given would name a publication wrongly.
    Seed seed{.title = script.title.ends_with("sin título") ? "" : script.title,
              .label = fmt::format("Guion «{}»", clipped(script.title, 90)),
              .audience = script.audience,
              .project_id = script.project_id,
              .line_id = script.line_id,
              .text_origin = {.script_id = script.id}};
    put_text(database, seed, rules, passages, seed.title);
    return seed;
}

// The id may be that of the recording: lists show those.
Seed from_transcript(Transaction& database, const PublicationRules& rules, const std::string& id)
{
    auto transcript = store::find<TimecodedTranscript>(database, id);
    if (!transcript)
        transcript = sessions::latest_transcript(database, id);
    if (!transcript)
        throw AppError::not_found("transcripción");
    const auto session = store::find<RecordingSession>(database, transcript->session_id);
    std::vector<Passage> passages;
    for (const Paragraph& paragraph : paragraphs(sessions::told_in(database, *transcript)))
        passages.push_back({paragraph.text, {}, {}});
    if (passages.empty())
        throw AppError::invalid_input("La transcripción está vacía.")
            .with_recovery("Transcribe la sesión en Montaje o elige otro punto de partida.");
    Seed seed{.title = session ? session->title : "sesión",
              .project_id = session ? session->project_id : std::nullopt,
              .origin_id = transcript->id,
              .text_origin = {.session_id = transcript->session_id}};
    seed.label = fmt::format("Transcripción local de «{}»", clipped(seed.title, 80));
    put_text(database, seed, rules, passages, session ? session->title : "");
    return seed;
}

Seed seed_of(Transaction& database, const PublicationRules& rules, PublicationOriginKind origin,
             const std::string& id)
{
    if (origin == PublicationOriginKind::VARIANT)
        throw AppError::invalid_input("Las variantes se crean desde la publicación original.");
    if (origin == PublicationOriginKind::BLANK)
        return {.units = default_units(rules.kind)};
    if (id.empty())
        throw AppError::invalid_input("Falta indicar el punto de partida.");
    switch (origin) {
    case PublicationOriginKind::SOURCE:
        return from_source(database, rules, id);
    case PublicationOriginKind::IDEA:
        return from_idea(database, rules, id);
    case PublicationOriginKind::SCRIPT:
        return from_script(database, rules, id);
    default:
        return from_transcript(database, rules, id);
    }
}

// The inbox leads from now on to what has become of it.
void mark_as_written(AppContext& context, Transaction& transaction, const std::string& idea_id,
                     const Publication& publication)
{
    store::update<Idea>(context, transaction, idea_id, [&](Idea& idea) {
        if (idea.converted_script_id && store::find<Script>(transaction, *idea.converted_script_id))
            return;
        idea.status = IdeaStatus::CONVERTED;
        idea.converted_script_id = publication.script_id;
        idea.suggested_kind = publication.piece.kind;
        idea.postponed_until.reset();
        idea.updated_at = now_rfc3339();
    });
}

// The project that was asked for must be there. That of the starting point may have gone, and another serves.
std::string project_for(Transaction& transaction, const PublicationCreateArgs& args, const Seed& seed,
                        const Project& usual)
{
    if (args.project_id)
        return projects::get(transaction, *args.project_id).id;
    const auto known = seed.project_id ? store::find<Project>(transaction, *seed.project_id) : std::nullopt;
    return known ? known->id : usual.id;
}

}

// The piece gets its text and its settings.
static Publication begin_text(AppContext& context, Transaction& transaction, StoredPublication publication,
                              Units units, std::string_view summary, const TextOrigin& origin = {})
{
    auto& [piece, script, meta] = publication;
    align_script(publication);
    write_units(piece.kind, script, checked_units(piece.kind, std::move(units)));
    scripts::apply_rules(transaction, script);
    script = scripts::add(context, transaction, std::move(script), summary, origin);
    piece.script_id = script.id;
    store_piece(context, transaction, piece, summary);
    meta.piece_id = piece.id;
    meta.script_id = script.id;
    store_meta(transaction, meta);
    return view(transaction, publication);
}

Publication add_publication(AppContext& context, Transaction& transaction, NewPublication wanted,
                            std::string_view summary)
{
    return begin_text(context, transaction,
                      {.piece = {.id = new_id(),
                                 .project_id = wanted.project_id,
                                 .kind = wanted.kind,
                                 .title = wanted.title,
                                 .status = WorkflowStatus::SCRIPT,
                                 .audience = wanted.audience,
                                 .derived_from_piece_id = wanted.derived_from_piece_id,
                                 .created_at = now_rfc3339()},
                       .script = {.line_id = wanted.line_id},
                       .meta = std::move(wanted.meta)},
                      std::move(wanted.units), summary, wanted.text_origin);
}

ContentPiece write_planned_piece(AppContext& context, const IdArg& args)
{
    constexpr std::string_view SUMMARY = "Texto empezado";
    return context.database.write([&](Transaction& transaction) {
        auto piece = store::get<ContentPiece>(transaction, args.id);
        // Begun in another window.
        if (piece.script_id)
            return piece;
        if (piece.kind == PieceKind::SLIDE_DECK)
            throw AppError::invalid_input("Las diapositivas se hacen en Láminas.");
        require_editable(piece);
        piece.status = std::max(piece.status, WorkflowStatus::SCRIPT);
        if (is_publication(piece.kind)) {
            const auto rules = publication_rules(piece.kind, "", platform_specs(transaction));
            return begin_text(context, transaction,
                              {.piece = piece, .script = {}, .meta = {.platform = rules.platform}},
                              default_units(piece.kind), SUMMARY)
                .piece;
        }
        Script script = new_script({.title = piece.title,
                                    .template_id = {},
                                    .kind = piece.kind,
                                    .audience = piece.audience,
                                    .project_id = piece.project_id,
                                    .line_id = {},
                                    .seed_text = {}});
        scripts::apply_rules(transaction, script);
        piece.script_id = scripts::add(context, transaction, std::move(script), SUMMARY).id;
        store_piece(context, transaction, piece, SUMMARY);
        return piece;
    });
}

std::string publication_title(std::string_view typed, PieceKind kind)
{
    constexpr std::size_t LONGEST_TITLE = 200;
    const std::string title = clipped(typed, LONGEST_TITLE);
    return title.empty() ? fmt::format("{} sin título", kind_label(kind)) : title;
}

std::optional<std::string> known_line(Queries& database, const std::optional<std::string>& id)
{
    const auto line = store::find<EditorialLine>(database, std::string(text::trim(id.value_or(""))));
    return line ? std::optional(line->id) : std::nullopt;
}

AppError not_created_here()
{
    return AppError::invalid_input("Ese tipo de pieza no se crea en Publicaciones.")
        .with_recovery("Los guiones de vídeo se crean en el Escritorio y las diapositivas en Láminas.");
}

Publication create_publication(AppContext& context, const PublicationCreateArgs& args)
{
    if (!is_publication(args.kind))
        throw not_created_here();
    const auto origin = args.origin_kind.value_or(PublicationOriginKind::BLANK);
    const std::string origin_id(text::trim(args.origin_id.value_or("")));
    // Makes folders when it isn't there yet, which has no place in a transaction.
    const Project usual = projects::default_project(context);
    return context.database.write([&](Transaction& transaction) {
        const auto rules = publication_rules(args.kind, "", platform_specs(transaction));
        Seed seed = seed_of(transaction, rules, origin, origin_id);
        if (seed.origin_id.empty())
            seed.origin_id = origin_id;
        const std::string typed(text::trim(args.title.value_or("")));
        std::vector<std::string_view> brief;
        for (const std::string_view part : {text::trim(args.brief), text::trim(seed.text)})
            if (!part.empty())
                brief.push_back(part);
        Publication made = add_publication(
            context, transaction,
            {.title = publication_title(typed.empty() ? seed.title : typed, args.kind),
             .kind = args.kind,
             .audience = args.audience.value_or(seed.audience.value_or(Audience::GENERAL_PUBLIC)),
             .project_id = project_for(transaction, args, seed, usual),
             .line_id = known_line(transaction, args.line_id ? args.line_id : seed.line_id),
             .derived_from_piece_id = {},
             .units = std::move(seed.units),
             .meta = {.platform = rules.platform,
                      .length_goal = args.length_goal.value_or(LengthGoal::LONG),
                      .origin_kind = origin,
                      .origin_id = origin == PublicationOriginKind::BLANK ? std::nullopt
                                                                          : std::optional(seed.origin_id),
                      .origin_label = std::move(seed.label),
                      .brief = text::join(brief, "\n\n")},
             .text_origin = std::move(seed.text_origin)},
            "Creación");
        if (origin == PublicationOriginKind::IDEA)
            mark_as_written(context, transaction, origin_id, made);
        if (origin == PublicationOriginKind::SCRIPT)
            remember_script(transaction, made.piece.id, store::get<Script>(transaction, origin_id));
        return made;
    });
}

}
