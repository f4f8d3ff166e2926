#pragma once

#include "domain/records/edls.h"
#include "domain/subtitle_script/writing.h"

namespace vellamor::subtitle_script
{

// In fractions of the frame.
struct ClickPoint {
    std::int64_t at_ns = 0;
    double x = 0;
    double y = 0;
};

// Rings that spread from clicks. The radius is a part of the frame's shorter side.
std::string click_script(const std::vector<ClickPoint>& clicks, const Frame& frame, double radius,
                         std::string_view fill);

// The highlighted regions; nothing when there are none.
std::optional<std::string> region_script(const EditDecisionList& edl, const Frame& frame,
                                         std::string_view default_color);

}
