#pragma once

#include "core/store/database.h"
#include "domain/records/edls.h"
#include "domain/records/privacy.h"
#include "domain/timeline/findings.h"

#include <memory>

// Whether a piece lets something be seen that a search has found in its pictures, in those of its recording
// or of an exported film. Everybody who wants to know that asks here.
namespace vellamor
{

// In the time of the piece as it is now.
struct ShownDatum {
    std::string finding_id;
    // When it is shown, covered or not.
    std::vector<TimeRange> times;
    std::vector<TimeRange> open;
    // An exported film may have shown what no recorded picture does.
    bool is_known = true;

    bool is_open() const { return !is_known || !open.empty(); }
};
RECORD(ShownDatum, finding_id, times, open, is_known)

// Somebody has said that it is no patient's, or may be seen.
bool is_settled(const PrivacyFinding& finding);

// Where something stood in each picture in which it was read.
std::vector<FrameTrackPoint> frame_track(Queries& database, const std::string& finding_id);

// What recorded pictures show where a finding was seen: its path lies in theirs already, or in that of an
// exported film. Nothing where nobody can tell.
std::vector<timeline::SeenPath> in_recording(Queries& database, const PrivacyFinding& finding,
                                             const timeline::SeenPath& seen);

class ShownData
{
public:
    ShownData(Queries& database, const EditDecisionList& edl);
    ~ShownData();

    // Nothing for what was found in a text.
    std::optional<ShownDatum> find(const PrivacyFinding& finding);
    // Whether somebody has to cover it, or to say something about it.
    bool is_open(const PrivacyFinding& finding);

private:
    struct Exported;

    const Exported* exported_with(const PrivacyFinding& finding);

    Queries& database;
    const EditDecisionList& edl;
    std::optional<RecordingSession> session;
    std::optional<timeline::ShownPictures> pictures;
    std::map<std::string, std::unique_ptr<Exported>> exports;
};

struct ShownInPiece {
    std::vector<ShownDatum> data;
    // Recorded tracks that the piece shows, and that nobody has searched to their end.
    std::vector<std::string> unsearched;
};
RECORD(ShownInPiece, data, unsearched)

// All that was seen in the recording of a piece, and in its exported films.
ShownInPiece shown_data(Queries& database, const std::string& piece_id);

// The job that searches a recorded track, and what it is asked for by.
inline constexpr std::string_view PICTURE_SEARCH = "privacy.scan_frames";
std::string picture_search_of(std::string_view session_id, std::string_view track_id);
std::vector<std::string> unsearched_tracks(Queries& database, const EditDecisionList& edl);

}
