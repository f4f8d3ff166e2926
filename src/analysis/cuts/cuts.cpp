#include "analysis/cuts/cuts.h"

#include "analysis/clips/session_clips.h"
#include "core/id.h"
#include "core/json.h"
#include "core/time.h"
#include "domain/time_ranges.h"

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t BREATH = 200 * MILLISECOND;
constexpr std::int64_t SHORTEST_CUT = 200 * MILLISECOND;

struct CutRow {
    std::string id;
    std::string session_id;
    CutReason reason{};
    std::string detector;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
    bool accepted = false;
    bool user_modified = false;
    CutSuggestion data;
    std::string created_at;
    std::string updated_at;
};
RECORD(CutRow, id, session_id, reason, detector, start_ns, end_ns, accepted, user_modified, data, created_at,
       updated_at)

bool is_the_same(const CutSuggestion& a, const CutSuggestion& b)
{
    const std::int64_t longer = std::max({ranges::length(a.range), ranges::length(b.range), std::int64_t{1}});
    return a.reason == b.reason && ranges::length(ranges::shared(a.range, b.range)) * 2 >= longer;
}

}

std::vector<CutSuggestion> silence_cuts(std::span<const TimeRange> silences, const std::string& detector,
                                        const std::optional<TimeRange>& recording)
{
    std::vector<CutSuggestion> cuts;
    for (const TimeRange& silence : silences) {
        const std::int64_t length = silence.end_ns - silence.start_ns;
        TimeRange range = {silence.start_ns + BREATH, silence.end_ns - BREATH};
        // Before the first word and behind the last one, a breath would be a splinter.
        if (recording && std::abs(recording->start_ns - silence.start_ns) < BREATH)
            range.start_ns = recording->start_ns;
        if (recording && std::abs(recording->end_ns - silence.end_ns) < BREATH)
            range.end_ns = recording->end_ns;
        if (length < SHORTEST_CUT_SILENCE_MS * MILLISECOND || ranges::length(range) < SHORTEST_CUT)
            continue;
        const double seconds = static_cast<double>(length) / 1e9;
        cuts.push_back({.id = new_id(),
                        .range = range,
                        .reason = CutReason::SILENCE,
                        .text = {},
                        .detector = detector,
                        .confidence = std::clamp(0.6 + 0.1 * (seconds - 0.9), 0.6, 0.95)});
    }
    return cuts;
}

std::vector<TimeRange> gaps_between_words(const TimecodedTranscript& transcript)
{
    std::vector<TimeRange> gaps;
    std::optional<std::int64_t> last_end;
    for (const TranscriptSegment& segment : transcript.segments)
        for (const Word& word : segment.words) {
            if (last_end && *last_end < word.start_ns)
                gaps.push_back({*last_end, word.start_ns});
            last_end = std::max(last_end.value_or(word.end_ns), word.end_ns);
        }
    return gaps;
}

std::vector<StoredCut> stored_cuts(Queries& database, const std::string& session_id)
{
    std::vector<StoredCut> cuts;
    for (CutRow& row : database.query<CutRow>(
             "SELECT * FROM analysis_cuts WHERE session_id = ? ORDER BY start_ns, id", session_id))
        cuts.push_back({std::move(row.data), row.user_modified});
    return cuts;
}

std::vector<CutSuggestion> cuts_of(Queries& database, const std::string& session_id)
{
    std::vector<CutSuggestion> cuts;
    for (StoredCut& stored : stored_cuts(database, session_id))
        cuts.push_back(std::move(stored.cut));
    return cuts;
}

void save_cut(Transaction& transaction, const std::string& session_id, const CutSuggestion& cut, bool by_user)
{
    const std::string now = now_rfc3339();
    const bool was_changed =
        transaction.query_first<std::int64_t>("SELECT user_modified FROM analysis_cuts WHERE id = ?", cut.id)
            .value_or(0) != 0;
    transaction.insert_or_update("analysis_cuts", CutRow{.id = cut.id,
                                                         .session_id = session_id,
                                                         .reason = cut.reason,
                                                         .detector = cut.detector,
                                                         .start_ns = cut.range.start_ns,
                                                         .end_ns = cut.range.end_ns,
                                                         .accepted = cut.accepted,
                                                         .user_modified = by_user || was_changed,
                                                         .data = cut,
                                                         .created_at = now,
                                                         .updated_at = now});
}

std::vector<TimeRange> accepted_ranges(const std::vector<StoredCut>& cuts)
{
    std::vector<TimeRange> accepted;
    for (const StoredCut& stored : cuts)
        if (stored.cut.accepted)
            accepted.push_back(stored.cut.range);
    return ranges::merge(std::move(accepted));
}

std::uint32_t store_detected_cuts(AppContext& context, const std::string& session_id,
                                  std::vector<CutSuggestion> found)
{
    std::size_t count = 0;
    change_session_clips(context, session_id, [&](SessionClips& session) {
        std::vector<StoredCut> cuts;
        std::vector<CutSuggestion> detected;
        for (StoredCut& stored : session.cuts)
            if (stored.by_user)
                cuts.push_back(std::move(stored));
            else
                detected.push_back(std::move(stored.cut));
        const std::vector<StoredCut> own = cuts;
        for (CutSuggestion cut : found) {
            const auto old = std::ranges::find_if(
                detected, [&](const CutSuggestion& before) { return is_the_same(before, cut); });
            if (old != detected.end()) {
                cut.id = old->id;
                cut.accepted = old->accepted;
                detected.erase(old);
            }
            const bool is_decided = std::ranges::any_of(own, [&](const StoredCut& decided) {
                return decided.cut.reason == cut.reason && ranges::overlap(decided.cut.range, cut.range);
            });
            if (!is_decided)
                cuts.push_back({std::move(cut)});
        }
        count = cuts.size();
        session.cuts = std::move(cuts);
        session.judge_all_again();
    });
    return static_cast<std::uint32_t>(count);
}

}
