#pragma once

#include "core/context.h"
#include "domain/records/clips.h"
#include "domain/sessions/transcripts.h"

#include <span>

// The proposals to leave something out of a recording.
namespace vellamor::analysis
{

inline constexpr std::int64_t SHORTEST_CUT_SILENCE_MS = 900;

// Leaves a breath at both ends of each silence, but none where the recording begins or ends.
std::vector<CutSuggestion> silence_cuts(std::span<const TimeRange> silences, const std::string& detector,
                                        const std::optional<TimeRange>& recording = {});

std::vector<TimeRange> gaps_between_words(const TimecodedTranscript& transcript);

struct StoredCut {
    CutSuggestion cut;
    // What the user has made, moved or decided is left alone by a new detection.
    bool by_user = false;
};

// In the order of their starts.
std::vector<StoredCut> stored_cuts(Queries& database, const std::string& session_id);
std::vector<CutSuggestion> cuts_of(Queries& database, const std::string& session_id);

// In order, without overlaps.
std::vector<TimeRange> accepted_ranges(const std::vector<StoredCut>& cuts);

// What the user has made, moved or decided stays his from then on.
void save_cut(Transaction& transaction, const std::string& session_id, const CutSuggestion& cut,
              bool by_user);

// Puts these in the place of what was detected before. One that is found again keeps its id and whether it
// was accepted, and the user's own are left alone. Returns how many the recording has now.
std::uint32_t store_detected_cuts(AppContext& context, const std::string& session_id,
                                  std::vector<CutSuggestion> found);

}
