#pragma once

#include "domain/records/privacy.h"
#include "domain/records/sessions.h"
#include "domain/timeline/framing.h"
#include "domain/timeline/reading.h"

// What a piece shows of something that was seen in its recording, and what lies over it.
namespace vellamor::timeline
{

// The uppermost picture at a point of the frame.
std::optional<Found<MediaItem>> picture_at(const EditDecisionList& edl, std::int64_t time, double x,
                                           double y);

// Where something stood in a recorded picture. It moves evenly from one point to the next.
struct SeenPath {
    std::string track_id;
    TimeRange range;
    std::vector<FrameTrackPoint> points;
};

NormRect rect_at(const SeenPath& path, std::int64_t time);

// In the time of the piece.
struct ShownTimes {
    std::vector<TimeRange> all;
    // Those in which no mask covers it.
    std::vector<TimeRange> open;
};

// Every format frames the pictures anew, and the same piece may leave in each. So what another picture covers
// in one of them counts as shown when the next one lets it be seen.
class ShownPictures
{
public:
    ShownPictures(const EditDecisionList& edl, const RecordingSession& session);

    ShownTimes times_of(const SeenPath& path) const;

private:
    // How a picture stands in the frame of a format.
    struct Look {
        Framing framing;
        // What it covers for certain.
        std::vector<NormRect> covered;
    };

    struct Picture {
        TimeRange time;
        TimeRange source;
        std::string track_id;
        // In the list's own frame first.
        std::vector<Look> looks;
    };

    struct Mask {
        TimeRange time;
        MaskItem item;
        double width = 0;
        double height = 0;
        // All that it hides at some time.
        NormRect reach;
        // Beside the list's frame it hides what only other formats show.
        bool is_beside_across = false;
        bool is_beside_down = false;
    };
    enum class Sight { NONE, COVERED, OPEN };

    void add_times(const SeenPath& path, std::size_t picture, ShownTimes& times) const;
    Sight sight_of(const NormRect& rect, std::size_t picture, std::int64_t time,
                   const std::vector<const Mask*>& masks) const;
    NormRect hidden_by(const Mask& mask, const Picture& picture, std::int64_t time) const;

    // The uppermost last.
    std::vector<Picture> pictures;
    std::vector<Mask> masks;
    std::int64_t shortest = 0;
};

}
