#include "domain/sessions/transcripts.h"

#include "core/store/store.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::sessions
{

std::optional<std::string> latest_transcript_id(Queries& database, const std::string& session_id)
{
    return database.query_first<std::string>(
        "SELECT id FROM transcripts WHERE session_id = ? ORDER BY updated_at DESC, id DESC LIMIT 1",
        session_id);
}

std::optional<TimecodedTranscript> latest_transcript(Queries& database, const std::string& session_id)
{
    const auto id = latest_transcript_id(database, session_id);
    return id ? store::find<TimecodedTranscript>(database, *id) : std::nullopt;
}

std::vector<TimeRange> accepted_cuts(Queries& database, const std::string& session_id)
{
    return ranges::merge(database.query<TimeRange>(
        "SELECT start_ns, end_ns FROM analysis_cuts WHERE session_id = ? AND accepted", session_id));
}

TimecodedTranscript without_cuts(TimecodedTranscript transcript, const std::vector<TimeRange>& removed)
{
    const auto is_removed = [&](const TimeRange& said) {
        return std::ranges::any_of(
            removed, [&](const TimeRange& cut) { return ranges::contains(cut, ranges::midpoint(said)); });
    };
    std::erase_if(transcript.segments, [&](TranscriptSegment& segment) {
        // An older one that was corrected may have no times for its words.
        if (segment.words.empty())
            return is_removed({segment.start_ns, segment.end_ns});
        const auto is_word_removed = [&](const Word& word) {
            return is_removed({word.start_ns, word.end_ns});
        };
        if (std::ranges::any_of(segment.words, is_word_removed)) {
            segment.text = spoken::text_of_rest(segment.words, std::not_fn(is_word_removed));
            std::erase_if(segment.words, is_word_removed);
        }
        return segment.words.empty();
    });
    return transcript;
}

std::vector<TranscriptSegment> told_in(Queries& database, const TimecodedTranscript& transcript)
{
    return spoken::told_sentences(
        without_cuts(transcript, accepted_cuts(database, transcript.session_id)).segments);
}

}
