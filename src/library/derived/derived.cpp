/*
 * Keeps the proposals for pieces drawn from a recording and turns the chosen ones into content
 * pieces. Planning gathers the recording with its accepted cuts taken out, hands it to
 * propose_pieces and replaces the open rows of onetake_proposals. Accepting reads those rows back
 * and makes pieces of the open ones that were asked for, all under one master piece per session.
 * What has become of a proposal is told by the columns of its row, not by the copy inside its
 * data. The platform limits, from a stored setting or else from the platform specs, go into the
 * planning.
 */
#include "library/derived/derived.h"

#include "core/id.h"
#include "core/settings.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/pieces.h"
#include "domain/platforms.h"
#include "domain/projects.h"
#include "domain/publication_units.h"
#include "domain/records/arguments.h"
#include "domain/scripts.h"
#include "domain/sessions/transcripts.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/time_ranges.h"
#include "domain/titles.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::library
{

namespace
{

constexpr const char* LIMITS = "library.platform_limits";
constexpr std::string_view OF_SESSION = "sesión";
constexpr std::string_view DERIVED = "one-take";

// The data column holds the proposal as it was when stored. Accepting and discarding update the
// status and piece_id columns and leave data alone, so read_proposals has to copy both over it.
struct ProposalRow {
    std::string id;
    std::string session_id;
    PieceKind kind{};
    std::string status;
    std::optional<std::string> piece_id;
    DerivedProposal data;
    std::string created_at;
    std::string updated_at;
};
RECORD(ProposalRow, id, session_id, kind, status, piece_id, data, created_at, updated_at)

// The row tells what has become of a proposal. One whose piece was deleted can be taken again.
std::vector<DerivedProposal> read_proposals(Queries& database, const std::string& session_id)
{
    std::vector<DerivedProposal> proposals;
    for (ProposalRow& row : database.query<ProposalRow>(
             "SELECT * FROM onetake_proposals WHERE session_id = ? ORDER BY created_at, id", session_id)) {
        // An accepted row whose piece can't be found reads as PROPOSED and without a piece, while
        // the table still says ACCEPTED. A discarded row keeps its status.
        const bool is_gone = row.piece_id && !store::find<ContentPiece>(database, *row.piece_id);
        row.data.status = is_gone && row.status == "ACCEPTED" ? "PROPOSED" : row.status;
        row.data.piece_id = is_gone ? std::nullopt : row.piece_id;
        proposals.push_back(std::move(row.data));
    }
    return proposals;
}

// Compares the status that read_proposals worked out, so an accepted proposal whose piece is gone
// counts as open here.
std::vector<DerivedProposal> with_status(std::vector<DerivedProposal> proposals, std::string_view status)
{
    std::erase_if(proposals, [&](const DerivedProposal& proposal) { return proposal.status != status; });
    return proposals;
}

// Looks at the kind, the number of passages and the range of the first passage; title, body and
// later ranges play no part. Two proposals of one kind without any provenance count as the same.
bool is_same(const DerivedProposal& a, const DerivedProposal& b)
{
    return a.kind == b.kind && a.provenance.size() == b.provenance.size() &&
           (a.provenance.empty() || (a.provenance[0].range.start_ns == b.provenance[0].range.start_ns &&
                                     a.provenance[0].range.end_ns == b.provenance[0].range.end_ns));
}

// Builds the text of a range anew from the sentences told. A word belongs to the range when its
// midpoint does, so one that straddles the edge is taken or left whole: a word from second 2 to 4
// is inside a range of 0 to 3.5, since its midpoint is 3.
std::string said_in(const std::vector<TranscriptSegment>& told, const TimeRange& range)
{
    std::vector<std::string> texts;
    for (const TranscriptSegment& sentence : told) {
        const auto is_inside = [&](const Word& word) {
            return ranges::contains(range, ranges::midpoint({word.start_ns, word.end_ns}));
        };
        // A sentence without word times is judged by its own midpoint. The check for no words has
        // to come first, since all_of is true for an empty list and would take in such a sentence
        // wherever it stands.
        const bool is_whole =
            sentence.words.empty()
                ? ranges::contains(range, ranges::midpoint({sentence.start_ns, sentence.end_ns}))
                : std::ranges::all_of(sentence.words, is_inside);
        texts.push_back(is_whole ? sentence.text : spoken::text_of_rest(sentence.words, is_inside));
    }
    // An empty text would leave a doubled space in the joined string.
    std::erase(texts, "");
    return text::join({texts.begin(), texts.end()}, " ");
}

// Gathers what propose_pieces works from. Conflicts are read for the whole library, clips and
// claims for this session. Without a transcript the clips keep their stored texts, as there is
// nothing to rebuild them from.
KnownRecording known_recording(AppContext& context, const std::string& session_id)
{
    KnownRecording recording{.session = store::get<RecordingSession>(context, session_id),
                             .transcript = sessions::latest_transcript(context, session_id),
                             .clips = store::list_by<ClipCandidate>(context, "session_id", session_id),
                             .claims = store::list_by<Claim>(context, "session_id", session_id),
                             .conflicts = store::list_all<ConflictDisclosure>(context),
                             .limits = platform_limits(context.database)};
    if (!recording.transcript)
        return recording;
    const std::vector<TimeRange> cuts = sessions::accepted_cuts(context.database, session_id);
    // The cuts come out before the sentences are put together, so that the clip texts rebuilt
    // below are drawn from what is left.
    recording.transcript = sessions::without_cuts(*std::move(recording.transcript), cuts);
    const auto told = spoken::told_sentences(recording.transcript->segments);
    // A clip was proposed before the author has cut something out of it.
    for (ClipCandidate& clip : recording.clips)
        if (!ranges::clip(cuts, clip.range).empty())
            clip.source_text = said_in(told, clip.range);
    return recording;
}

// Lays a proposal out as a script. A kind with headings gets a scene for each unit of the body;
// other kinds gather their units as blocks of one scene. A newsletter has a subject scene before
// these. The provenance and the statements to be kept go into the notes.
Script script_of(const DerivedProposal& proposal, const std::string& project_id, std::string_view session)
{
    std::string notes = fmt::format(
        "Derivado de la sesión «{}». Procedencia: {}. El texto son extractos literales de la transcripción; "
        "edítalo sin cambiar su certeza ni sus condiciones.",
        session, provenance_label(proposal.provenance));
    if (!proposal.uncertainty_statements.empty())
        notes += fmt::format("\nFrases de incertidumbre del pasaje original que debes conservar: {}",
                             fmt::join(proposal.uncertainty_statements, " | "));
    if (!proposal.coi_statements.empty())
        notes += fmt::format("\nConflictos de intereses aplicables: {}",
                             fmt::join(proposal.coi_statements, " | "));
    Script script{.project_id = project_id, .title = proposal.title, .kind = proposal.kind, .scenes = {}};
    if (proposal.kind == PieceKind::NEWSLETTER)
        script.scenes.push_back(
            {.id = new_id(),
             .title = "Asunto",
             .blocks = {{.id = new_id(), .kind = ScriptBlockKind::HOOK, .text = own_title(proposal.title)}}});
    const bool has_headings = has_heading(main_role(proposal.kind));
    for (const std::string& unit : proposal.body) {
        // The first line of a slide or section is its heading, where there is a second.
        const std::size_t line = has_headings ? unit.find('\n') : unit.npos;
        // Without headings this opens a scene for the first unit, and later units join it.
        if (script.scenes.empty() || has_headings)
            script.scenes.push_back({.id = new_id(), .title = "Texto"});
        auto& blocks = script.scenes.back().blocks;
        if (line != unit.npos)
            blocks.push_back({.id = new_id(), .kind = ScriptBlockKind::HOOK, .text = unit.substr(0, line)});
        // With headings, "Title\nBody" breaks at position 5: "Title" becomes the HOOK block above
        // and "Body" this one, the line break itself being skipped. A unit that ends in its line
        // break gives an empty text here. The claims and sources of the whole proposal go on each
        // such block.
        blocks.push_back({.id = new_id(),
                          .kind = ScriptBlockKind::FREE,
                          .text = line == unit.npos ? unit : unit.substr(line + 1),
                          .claim_ids = proposal.claim_ids,
                          .source_ids = proposal.source_ids});
    }
    // A proposal with an empty body may have no scene at all, and then the notes are dropped.
    if (!script.scenes.empty())
        script.scenes[0].notes = std::move(notes);
    return script;
}

// Makes the pieces of one recording. All hang from the one that stands for it.
class Acceptance
{
public:
    // Finds the master of the session, a piece that hangs from no other and bears the OF_SESSION
    // tag, or makes one. Later acceptances thus share the same master. Context, transaction and
    // session are kept by reference, so the object must not outlive them.
    Acceptance(AppContext& context, Transaction& transaction, const RecordingSession& session,
               const std::string& default_project)
        : context(context), transaction(transaction), session(session)
    {
        for (const ContentPiece& piece : store::list_by<ContentPiece>(transaction, "session_id", session.id))
            if (!piece.derived_from_piece_id &&
                std::ranges::find(piece.tags, OF_SESSION) != piece.tags.end()) {
                master = piece;
                return;
            }
        master = new_piece(PieceKind::LONG_VIDEO_HORIZONTAL, "Sesión: " + session.title);
        master.status = WorkflowStatus::RECORDED;
        master.tags = {std::string(OF_SESSION), std::string(DERIVED)};
        master.project_id = has_project() ? *session.project_id : default_project;
        // Saved before any derived piece, since those store its id as their parent.
        store::save(context, transaction, master);
    }

    // Turns one proposal into a piece within the caller's transaction. A video goes straight to
    // EDITING, without a script, and is tagged with the clip of its first passage if there is one.
    // The other kinds start at SCRIPT with a draft made by script_of.
    ContentPiece make(const DerivedProposal& proposal)
    {
        ContentPiece piece = new_piece(proposal.kind, proposal.title);
        piece.project_id = master.project_id;
        piece.derived_from_piece_id = master.id;
        piece.status = pieces::is_video(proposal.kind) ? WorkflowStatus::EDITING : WorkflowStatus::SCRIPT;
        piece.tags = {std::string(DERIVED)};
        // The script is added before the piece is saved, because the piece stores its id.
        if (!pieces::is_video(proposal.kind))
            piece.script_id =
                scripts::add(context, transaction, script_of(proposal, piece.project_id, session.title),
                             "Borrador derivado de una sesión (Ziz Udir)", {.session_id = session.id})
                    .id;
        else if (!proposal.provenance.empty() && proposal.provenance[0].clip_candidate_id)
            piece.tags.push_back("clip:" + *proposal.provenance[0].clip_candidate_id);
        store::save(context, transaction, piece);
        // This is given just the id, so it has to follow the save that stores the piece.
        store::keep_version<ContentPiece>(transaction, piece.id,
                                          fmt::format("Derivada de la sesión «{}» ({})", session.title,
                                                      provenance_label(proposal.provenance)));
        // Ties the row to its piece. From here on plan_pieces finds it among the accepted ones and
        // doesn't offer the same passage again as that kind.
        transaction.execute(
            "UPDATE onetake_proposals SET status = 'ACCEPTED', piece_id = ?, updated_at = ? WHERE id = ?",
            piece.id, piece.updated_at, proposal.id);
        return piece;
    }

    ContentPiece master;

private:
    // A session may still name a project that has been deleted. That counts as none, and the
    // master goes to the default project.
    bool has_project() const
    {
        return session.project_id &&
               transaction.query_first<std::string>(
                   "SELECT id FROM projects WHERE id = ? AND deleted_at IS NULL", *session.project_id);
    }

    // Creation and update share one time stamp. Status, project and tags are left for the caller
    // to set before saving.
    ContentPiece new_piece(PieceKind kind, std::string title) const
    {
        const std::string now = now_rfc3339();
        return {.id = new_id(),
                .kind = kind,
                .title = std::move(title),
                .script_id = {},
                .session_id = session.id,
                .edl_id = {},
                .audience = {},
                .scheduled_for = {},
                .derived_from_piece_id = {},
                .created_at = now,
                .updated_at = now};
    }

    AppContext& context;
    Transaction& transaction;
    const RecordingSession& session;
};

}

// The proposals are worked out before the write begins; the write then replaces the open rows and
// merges in the accepted ones, which come first in the result. Discarded rows aren't compared with
// the new proposals, so a like one may come up again.
DerivedPlan plan_pieces(AppContext& context, const SessionArg& args)
{
    DerivedPlan plan = propose_pieces(known_recording(context, args.session_id));
    context.database.write([&](Transaction& transaction) {
        // What was accepted meanwhile counts too.
        std::vector<DerivedProposal> proposals =
            with_status(read_proposals(transaction, args.session_id), "ACCEPTED");
        // A copy, because proposals grows in the loop below. New proposals are to be compared with
        // the accepted ones and not with each other: two fresh ones of the same kind and range
        // both stay.
        const std::vector<DerivedProposal> accepted = proposals;
        const std::string now = now_rfc3339();
        // An accepted row without its piece goes too, or read_proposals would list it as open
        // beside the fresh proposal for the same passage.
        transaction.execute("DELETE FROM onetake_proposals WHERE session_id = ? AND (status = 'PROPOSED' OR "
                            "(status = 'ACCEPTED' AND "
                            "piece_id NOT IN (SELECT id FROM content_pieces)))",
                            args.session_id);
        for (DerivedProposal& proposal : plan.proposals) {
            if (std::ranges::any_of(accepted,
                                    [&](const DerivedProposal& other) { return is_same(other, proposal); }))
                continue;
            transaction.insert_or_update("onetake_proposals", ProposalRow{.id = proposal.id,
                                                                          .session_id = proposal.session_id,
                                                                          .kind = proposal.kind,
                                                                          .status = proposal.status,
                                                                          .piece_id = {},
                                                                          .data = proposal,
                                                                          .created_at = now,
                                                                          .updated_at = now});
            // Moved from after the row has been written, as the row copies the whole proposal.
            proposals.push_back(std::move(proposal));
        }
        plan.proposals = std::move(proposals);
    });
    return plan;
}

std::vector<DerivedProposal> stored_proposals(AppContext& context, const SessionArg& args)
{
    return read_proposals(context.database, args.session_id);
}

// The condition on the status makes a second call change no row and return false, and keeps an
// accepted row from being overwritten.
bool discard_proposal(AppContext& context, const IdArg& args)
{
    return context.database.execute(
               "UPDATE onetake_proposals SET status = 'DISCARDED', updated_at = ? WHERE id = ? AND "
               "status = 'PROPOSED'",
               now_rfc3339(), args.id) > 0;
}

// Reading, checking and making share one write, so an exception over one id also undoes the master
// and the pieces made before it. The pieces come out in the order of the ids.
OneTakeAcceptance accept_proposals(AppContext& context, const OneTakeAcceptArgs& args)
{
    if (args.proposal_ids.empty())
        throw AppError::invalid_input("Selecciona al menos una propuesta.");
    // Looked up before the write begins, since it works through the context and not through the
    // transaction.
    const std::string default_project = projects::default_project(context).id;
    return context.database.write([&](Transaction& transaction) {
        const auto session = store::get<RecordingSession>(transaction, args.session_id);
        const auto open = with_status(read_proposals(transaction, args.session_id), "PROPOSED");
        Acceptance acceptance(context, transaction, session, default_project);
        OneTakeAcceptance result{.master_piece_id = acceptance.master.id};
        std::vector<std::string> made;
        for (const std::string& id : args.proposal_ids) {
            // The list of open proposals was read before the loop and still holds one that has
            // just been made, so a repeated id must be skipped here or it would give a second
            // piece.
            if (std::ranges::find(made, id) != made.end())
                continue;
            const auto proposal = std::ranges::find(open, id, &DerivedProposal::id);
            // Covers an id that is unknown, belongs to another session, was discarded or has been
            // accepted already.
            if (proposal == open.end())
                throw AppError::conflict(
                    "Alguna propuesta ya no está disponible. Vuelve a calcular las propuestas.");
            result.pieces.push_back(acceptance.make(*proposal));
            made.push_back(id);
        }
        return result;
    });
}

// A stored setting counts as a whole and the specs aren't looked at. Otherwise the defaults of
// PlatformLimits stand, except where one of the four platforms has a spec with max_chars above 0.
PlatformLimits platform_limits(Queries& database)
{
    if (const auto own = settings::get<PlatformLimits>(database, LIMITS))
        return *own;
    PlatformLimits limits;
    for (const PlatformTextSpec& spec : platform_specs(database)) {
        std::uint32_t* limit = spec.id == "linkedin"    ? &limits.linkedin
                               : spec.id == "instagram" ? &limits.instagram
                               : spec.id == "x"         ? &limits.x
                               : spec.id == "facebook"  ? &limits.facebook
                                                        : nullptr;
        if (limit && spec.max_chars > 0)
            *limit = spec.max_chars;
    }
    return limits;
}

// All four limits are checked before anything is stored, so one bad value leaves the setting as it
// was. The bounds themselves are allowed: 50 passes and 49 throws.
PlatformLimits set_platform_limits(AppContext& context, const PlatformLimits& limits)
{
    constexpr std::uint32_t LOWEST = 50;
    constexpr std::uint32_t HIGHEST = 100'000;
    for (const std::uint32_t limit : {limits.linkedin, limits.instagram, limits.x, limits.facebook})
        if (limit < LOWEST || limit > HIGHEST)
            throw AppError::invalid_input("Cada límite debe estar entre 50 y 100 000 caracteres.");
    settings::set(context.database, LIMITS, limits);
    return limits;
}

}
