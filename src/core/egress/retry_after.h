#pragma once

#include "core/egress/response.h"

#include <chrono>

namespace vellamor
{

// How long a service wants to be left alone.
std::optional<std::chrono::seconds> pause_asked_for(const EgressResponse& response);

}
