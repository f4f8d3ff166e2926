#include "analysis/cuts/cut_changes.h"

#include "analysis/clips/session_clips.h"
#include "core/error.h"
#include "core/id.h"

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

void check_range(const TimeRange& range)
{
    if (range.start_ns < 0 || range.end_ns <= range.start_ns)
        throw AppError::invalid_input("El intervalo del corte no es válido.");
}

std::optional<std::string> session_of(AppContext& context, const std::string& cut_id)
{
    return context.database.query_first<std::string>("SELECT session_id FROM analysis_cuts WHERE id = ?",
                                                     cut_id);
}

auto find_cut(SessionClips& session, const std::string& id)
{
    return std::ranges::find_if(session.cuts, [&](const StoredCut& stored) { return stored.cut.id == id; });
}

}

CutSuggestion add_cut(AppContext& context, const CutAddArgs& args)
{
    check_range(args.range);
    const CutSuggestion cut = {.id = new_id(),
                               .range = args.range,
                               .reason = CutReason::MANUAL,
                               .text = args.text,
                               .detector = "manual",
                               .confidence = 1,
                               .accepted = true};
    change_session_clips(context, args.session_id, [&](SessionClips& session) {
        session.cuts.push_back({cut, true});
        session.judge_again({cut.range});
    });
    return cut;
}

CutSuggestion update_cut(AppContext& context, const CutUpdateArgs& args)
{
    const auto session_id = session_of(context, args.id);
    if (!session_id)
        throw AppError::not_found("corte");
    if (args.range)
        check_range(*args.range);
    CutSuggestion changed;
    change_session_clips(context, *session_id, [&](SessionClips& session) {
        const auto stored = find_cut(session, args.id);
        if (stored == session.cuts.end())
            throw AppError::not_found("corte");
        const TimeRange old = stored->cut.range;
        stored->cut.range = args.range.value_or(old);
        stored->cut.accepted = args.accepted.value_or(stored->cut.accepted);
        const TimeRange& now = stored->cut.range;
        const bool has_moved = now.start_ns != old.start_ns || now.end_ns != old.end_ns;
        stored->by_user = stored->by_user || has_moved || args.accepted;
        changed = stored->cut;
        session.judge_again({old, changed.range});
    });
    return changed;
}

std::vector<CutSuggestion> accept_cuts(AppContext& context, const CutsAcceptArgs& args)
{
    std::vector<CutSuggestion> changed;
    change_session_clips(context, args.session_id, [&](SessionClips& session) {
        changed.clear();
        std::vector<TimeRange> ranges;
        for (const std::string& id : args.ids) {
            const auto stored = find_cut(session, id);
            if (stored == session.cuts.end())
                continue;
            stored->cut.accepted = args.accepted;
            stored->by_user = true;
            changed.push_back(stored->cut);
            ranges.push_back(stored->cut.range);
        }
        session.judge_again(ranges);
    });
    return changed;
}

void delete_cut(AppContext& context, const IdArg& args)
{
    const auto session_id = session_of(context, args.id);
    if (!session_id)
        return;
    change_session_clips(context, *session_id, [&](SessionClips& session) {
        const auto stored = find_cut(session, args.id);
        if (stored == session.cuts.end())
            return;
        const TimeRange range = stored->cut.range;
        session.cuts.erase(stored);
        session.judge_again({range});
    });
}

}
