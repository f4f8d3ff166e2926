#pragma once

#include "domain/records/edls.h"
#include "domain/records/frame.h"
#include "domain/records/sessions.h"

// Where a point of the recorded screen is seen in the piece.
namespace vellamor::media
{

struct Point {
    double x = 0;
    double y = 0;
};

// Nothing when the point is cut off. Both are fractions, of the recorded picture and of the piece's.
std::optional<Point> point_in_frame(const MediaItem& media, const Frame& source, const Frame& frame,
                                    const Point& point);

// What is seen of a rectangle; nothing when less than three fifths of its width or height are. The screen is
// that of the first screen track with a picture at the time.
std::optional<NormRect> rect_in_frame(const EditDecisionList& edl, std::int64_t time, const Frame& source,
                                      const NormRect& rect);

}
