#pragma once

#include "core/describe.h"

namespace vellamor
{

// One line of the click log of a recording. Physical positions are pixels of the recorded screen.
struct ClickEvent {
    std::uint32_t schema_version = 1;
    std::string session_id;
    std::string track_id;
    std::int64_t at_ns = 0;
    std::string wallclock;
    std::uint8_t button = 0;
    double x_physical = 0;
    double y_physical = 0;
    double x_logical = 0;
    double y_logical = 0;
    double scale_factor = 1;
    std::uint32_t monitor = 0;
    std::string source;
};
RECORD(ClickEvent, schema_version, session_id, track_id, at_ns, wallclock, button, x_physical, y_physical,
       x_logical, y_logical, scale_factor, monitor, source)

}
