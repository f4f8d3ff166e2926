#include "analysis/clips/session_clips.h"

#include "analysis/clips/clip_evaluation.h"
#include "core/store/store.h"
#include "domain/records/events.h"
#include "domain/records/kinds.h"
#include "domain/sessions/transcripts.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

bool is_worked_with(const ClipCandidate& clip)
{
    return clip.status != CandidateStatus::REJECTED && clip.status != CandidateStatus::MERGED;
}

template <class T>
bool is_same(const T& a, const T& b)
{
    return to_json(a) == to_json(b);
}

bool are_same(const std::vector<StoredCut>& a, const std::vector<StoredCut>& b)
{
    return std::ranges::equal(a, b, [](const StoredCut& one, const StoredCut& other) {
        return one.by_user == other.by_user && is_same(one.cut, other.cut);
    });
}

// Another transcript has another id or was saved at another time.
std::string transcript_version(Queries& database, const std::string& session_id)
{
    return database
        .query_first<std::string>(
            "SELECT id || ' ' || updated_at FROM transcripts WHERE session_id = ? ORDER BY "
            "updated_at DESC, id DESC LIMIT 1",
            session_id)
        .value_or("");
}

}

SessionClips::SessionClips(AppContext& context, std::string id)
    : session_id(std::move(id)), transcript(sessions::latest_transcript(context, session_id)),
      cuts(stored_cuts(context, session_id)),
      clips(store::list_by<ClipCandidate>(context, "session_id", session_id))
{
}

void SessionClips::judge(ClipCandidate& clip) const
{
    if (!transcript)
        return;
    write_judgement(clip, judge_clip(transcript->segments, clip.range, accepted_ranges(cuts)));
    if (clip.proposed_by == "manual")
        clip.confidence = 1;
}

void SessionClips::judge_again(const std::function<bool(const ClipCandidate&)>& concerns)
{
    for (ClipCandidate& clip : clips) {
        if (!is_worked_with(clip) || !concerns(clip))
            continue;
        judge(clip);
        if (clip.status == CandidateStatus::ACCEPTED && !clip.editorial_safety.passed)
            clip.status = CandidateStatus::EDITED;
    }
}

void SessionClips::judge_again(const std::vector<TimeRange>& changed)
{
    judge_again([&](const ClipCandidate& clip) {
        return std::ranges::any_of(
            changed, [&](const TimeRange& range) { return ranges::overlap(range, clip.range); });
    });
}

void SessionClips::judge_all_again()
{
    judge_again([](const ClipCandidate&) { return true; });
}

ClipCandidate& SessionClips::clip(const std::string& id)
{
    const auto found = std::ranges::find(clips, id, &ClipCandidate::id);
    if (found == clips.end())
        throw AppError::not_found(store::kind_of<ClipCandidate>().called);
    return *found;
}

namespace
{

class Change
{
public:
    Change(AppContext& context, const std::string& session_id)
        : context(context), version(transcript_version(context, session_id)), changed(context, session_id),
          cuts(changed.cuts), clips(changed.clips)
    {
    }

    // Says whether it could still be written.
    bool write()
    {
        return context.database.write([&](Transaction& transaction) {
            if (!is_current(transaction))
                return false;
            if (!are_same(changed.cuts, cuts))
                write_cuts(transaction);
            write_clips(transaction);
            if (changed.write_too)
                changed.write_too(transaction);
            return true;
        });
    }

    SessionClips& to_change() { return changed; }

private:
    bool is_current(Transaction& transaction) const
    {
        const std::string& session_id = changed.session_id;
        return transcript_version(transaction, session_id) == version &&
               are_same(stored_cuts(transaction, session_id), cuts) &&
               is_same(store::list_by<ClipCandidate>(transaction, "session_id", session_id), clips);
    }

    void write_cuts(Transaction& transaction)
    {
        const auto find = [](const std::vector<StoredCut>& among, const std::string& id) {
            return std::ranges::find_if(among, [&](const StoredCut& stored) { return stored.cut.id == id; });
        };
        for (const StoredCut& stored : cuts)
            if (find(changed.cuts, stored.cut.id) == changed.cuts.end())
                transaction.execute("DELETE FROM analysis_cuts WHERE id = ?", stored.cut.id);
        for (const StoredCut& stored : changed.cuts)
            if (const auto old = find(cuts, stored.cut.id); old == cuts.end() || !are_same({*old}, {stored}))
                save_cut(transaction, changed.session_id, stored.cut, stored.by_user);
        transaction.after_commit([&events = context.events, id = changed.session_id] {
            entity_changed(events, EntityKind::CUT, id);
        });
    }

    void write_clips(Transaction& transaction)
    {
        const auto find = [](const std::vector<ClipCandidate>& among, const std::string& id) {
            return std::ranges::find(among, id, &ClipCandidate::id);
        };
        for (const ClipCandidate& clip : clips)
            if (find(changed.clips, clip.id) == changed.clips.end())
                store::remove<ClipCandidate>(context, transaction, clip.id);
        for (const ClipCandidate& clip : changed.clips)
            if (const auto old = find(clips, clip.id); old == clips.end() || !is_same(*old, clip))
                store::save(context, transaction, clip);
    }

    AppContext& context;
    const std::string version;
    SessionClips changed;
    const std::vector<StoredCut> cuts;
    const std::vector<ClipCandidate> clips;
};

}

void change_session_clips(AppContext& context, const std::string& session_id,
                          const std::function<void(SessionClips&)>& change)
{
    for (bool written = false; !written;) {
        Change attempt(context, session_id);
        change(attempt.to_change());
        written = attempt.write();
    }
}

}
