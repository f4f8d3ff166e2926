#pragma once

#include "core/describe.h"

namespace vellamor
{

// How wide and high a picture is.
struct Frame {
    std::uint32_t width = 0;
    std::uint32_t height = 0;

    bool is_landscape() const { return height < width; }

    std::uint32_t shorter_side() const { return height < width ? height : width; }
};

struct TimeRange {
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
};
RECORD(TimeRange, start_ns, end_ns)

// A rectangle of a picture, in fractions of its width and height.
struct NormRect {
    double x = 0;
    double y = 0;
    double w = 0;
    double h = 0;
};
RECORD(NormRect, x, y, w, h)

}
