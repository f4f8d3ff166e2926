/*
 * Lists, adds, edits, joins and proposes the clips of a session. Whatever changes them runs as a
 * callback of change_session_clips and copies its result out for the caller. New or changed clips
 * go through session.judge once their range is set, and its verdict decides whether a clip can be
 * accepted. The status of a clip in turn tells propose_clips_again whether it may replace it.
 */
#include "analysis/clips/clip_changes.h"

#include "analysis/clips/clip_proposals.h"
#include "analysis/clips/clip_titles.h"
#include "analysis/clips/session_clips.h"
#include "core/error.h"
#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/arguments.h"
#include "domain/records/sessions.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace vellamor::analysis
{

namespace
{

constexpr std::size_t LONGEST_TITLE = 140;

void check_range(const TimeRange& range)
{
    if (range.start_ns < 0 || range.start_ns >= range.end_ns)
        throw AppError::invalid_input("El intervalo del clip no es válido.");
}

// Trims before cutting, so outer spaces don't use up the 140 characters. The result may be empty:
// manual_clip then uses a name of its own, while apply refuses it.
std::string clean_title(std::string_view title)
{
    return std::string(text::first_characters(text::trim(title), LONGEST_TITLE));
}

std::int64_t clean_handle(std::int64_t handle)
{
    // Values out of range are corrected, not refused: -1 becomes 0, and 7 seconds become 5, all in
    // nanoseconds.
    return std::clamp<std::int64_t>(handle, 0, 5'000'000'000);
}

// Told together, and the first one that blocks as what to do next.
AppError refusal(const ClipCandidate& clip)
{
    std::vector<std::string_view> messages;
    std::string recovery = "Ajusta el inicio o el final del clip y vuelve a intentarlo.";
    const auto& issues = clip.editorial_safety.issues;
    for (const SafetyIssue& issue : issues)
        messages.push_back(issue.message);
    // Of issues A, B and C, where B and C block, the detail lists all three and the recovery is
    // B's message. If none blocks, the general advice stays.
    if (const auto blocking = std::ranges::find(issues, true, &SafetyIssue::blocking);
        blocking != issues.end())
        recovery = blocking->message;
    return AppError(ErrorCode::REVIEW_REQUIRED,
                    "Este clip no puede aceptarse: tiene un problema de seguridad editorial bloqueante.")
        .with_detail(text::join(messages, "\n"))
        .with_recovery(std::move(recovery));
}

// Makes and judges the clip but leaves adding it to the caller. Its status is EDITED from the
// start, so propose_clips_again, which replaces only PROPOSED ones, leaves it alone.
ClipCandidate manual_clip(const SessionClips& session, const TimeRange& range, std::string_view title)
{
    check_range(range);
    std::string cleaned = clean_title(title);
    ClipCandidate clip = {
        .id = new_id(),
        .session_id = session.session_id,
        .title = cleaned.empty() ? "Clip manual" : std::move(cleaned),
        .range = range,
        .editorial_safety = {.passed = true, .issues = {}},
        .rationale = session.transcript
                         ? "Clip marcado a mano."
                         : "Clip marcado a mano. Sin transcripción no hay puntuaciones ni comprobación "
                           "de seguridad editorial: revísalo tú.",
        .confidence = 1,
        .proposed_by = "manual",
        .status = CandidateStatus::EDITED,
        .created_at = now_rfc3339()};
    session.judge(clip);
    return clip;
}

// Fields that aren't given stay as they are. The caller must judge the clip afterwards, since the
// old verdict is left in place here.
void apply(ClipCandidate& clip, const CandidateUpdateArgs& args)
{
    if (args.title) {
        clip.title = clean_title(*args.title);
        if (clip.title.empty())
            throw AppError::invalid_input("El clip necesita un título.");
    }
    clip.handle_before_ns =
        args.handle_before_ns ? clean_handle(*args.handle_before_ns) : clip.handle_before_ns;
    clip.handle_after_ns = args.handle_after_ns ? clean_handle(*args.handle_after_ns) : clip.handle_after_ns;
    if (!args.range)
        return;
    check_range(*args.range);
    // Sending the same range again doesn't cost an accepted clip its status, but a moved one must
    // be accepted anew. A rejected clip stays rejected.
    const bool has_moved =
        args.range->start_ns != clip.range.start_ns || args.range->end_ns != clip.range.end_ns;
    clip.range = *args.range;
    if (has_moved && clip.status != CandidateStatus::REJECTED)
        clip.status = CandidateStatus::EDITED;
}

void sort_by_start(std::vector<ClipCandidate>& clips)
{
    std::ranges::stable_sort(clips, {}, [](const ClipCandidate& clip) { return clip.range.start_ns; });
}

}

std::vector<ClipCandidate> list_clips(AppContext& context, const SessionArg& args)
{
    auto clips = store::list_by<ClipCandidate>(context, "session_id", args.session_id);
    sort_by_start(clips);
    return clips;
}

ClipCandidate add_clip(AppContext& context, const CandidateAddArgs& args)
{
    // The result isn't used: the call is there to fail when the session doesn't exist.
    store::get<RecordingSession>(context, args.session_id);
    ClipCandidate added;
    change_session_clips(context, args.session_id, [&](SessionClips& session) {
        added = manual_clip(session, args.range, args.title.value_or(""));
        session.clips.push_back(added);
    });
    return added;
}

ClipCandidate update_clip(AppContext& context, const CandidateUpdateArgs& args)
{
    const std::string session_id = store::get<ClipCandidate>(context, args.id).session_id;
    ClipCandidate changed;
    change_session_clips(context, session_id, [&](SessionClips& session) {
        ClipCandidate& clip = session.clip(args.id);
        apply(clip, args);
        // Judged after the change and before the status is set, so that acceptance depends on the
        // clip as it is now and not on an earlier verdict.
        session.judge(clip);
        const bool is_safe = clip.editorial_safety.passed;
        if (args.status == CandidateStatus::ACCEPTED && !is_safe)
            throw refusal(clip);
        // A status that is given wins over the one that apply has set. Without one, an accepted
        // clip that no longer passes falls back to EDITED, even if its range hasn't moved.
        if (args.status)
            clip.status = *args.status;
        else if (clip.status == CandidateStatus::ACCEPTED && !is_safe)
            clip.status = CandidateStatus::EDITED;
        changed = clip;
    });
    return changed;
}

ClipCandidate merge_clips(AppContext& context, const CandidatesMergeArgs& args)
{
    // The set drops repeated ids, so one clip given twice counts once and is refused.
    const std::set<std::string> ids(args.ids.begin(), args.ids.end());
    if (ids.size() < 2)
        throw AppError::invalid_input("Elige al menos dos clips para unirlos.");
    std::set<std::string> session_ids;
    for (const std::string& id : ids)
        session_ids.insert(store::get<ClipCandidate>(context, id).session_id);
    if (session_ids.size() > 1)
        throw AppError::invalid_input("Solo se pueden unir clips de la misma sesión.");

    ClipCandidate merged;
    change_session_clips(context, *session_ids.begin(), [&](SessionClips& session) {
        std::vector<ClipCandidate> parts;
        std::set<std::string> claims;
        std::int64_t end = 0;
        for (const std::string& id : ids) {
            ClipCandidate& part = session.clip(id);
            parts.push_back(part);
            part.status = CandidateStatus::MERGED;
            claims.insert(part.claim_ids.begin(), part.claim_ids.end());
            // The latest end need not belong to the clip that starts last: 0–60 and 10–30 give
            // 0–60. Gaps between the parts are included, so 0–10 and 50–60 give 0–60 too.
            end = std::max(end, part.range.end_ns);
        }
        sort_by_start(parts);
        merged = manual_clip(session, {parts.front().range.start_ns, end}, parts.front().title);
        merged.handle_before_ns = parts.front().handle_before_ns;
        merged.handle_after_ns = parts.back().handle_after_ns;
        merged.given_titles = parts.front().given_titles;
        merged.claim_ids = {claims.begin(), claims.end()};
        merged.rationale = fmt::format("Unión de {} propuestas. {}", parts.size(), parts.front().rationale);
        session.clips.push_back(merged);
    });
    return merged;
}

ClipReport propose_clips_again(AppContext& context, const std::string& session_id)
{
    const auto recording = store::get<RecordingSession>(context, session_id);
    ClipReport report;
    change_session_clips(context, session_id, [&](SessionClips& session) {
        if (!session.transcript)
            throw AppError(ErrorCode::NOT_FOUND,
                           "Aún no hay transcripción de esta sesión: no se pueden proponer clips.")
                .with_recovery(
                    "Transcribe la sesión (en la nube o con un modelo descargado) o marca los clips a mano "
                    "en la línea de tiempo.");
        // Makes room for the new proposals. Clips that were accepted, edited, rejected or merged
        // stay, as do those made by hand or chosen by AI.
        std::erase_if(session.clips, [](const ClipCandidate& clip) {
            return clip.status == CandidateStatus::PROPOSED && clip.proposed_by == "rules" &&
                   has_given_title(clip);
        });
        report = {};
        // A copy from before the loop, so new proposals are compared with the clips that stay and
        // not with each other. Rejected clips are among them, which keeps a nearly equal proposal
        // from returning.
        const std::vector<ClipCandidate> kept = session.clips;
        for (ClipCandidate& clip :
             propose_clips(*session.transcript, recording.markers, accepted_ranges(session.cuts))) {
            if (std::ranges::any_of(kept, [&](const ClipCandidate& other) {
                    return are_nearly_same(clip.range, other.range);
                }))
                continue;
            session.judge(clip);
            // Blocked clips are stored and counted too: three new proposals, one of them blocked,
            // give a count of 3 and 1 blocked.
            ++report.count;
            report.blocked += !clip.editorial_safety.passed;
            session.clips.push_back(std::move(clip));
        }
    });
    return report;
}

}
