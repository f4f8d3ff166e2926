#pragma once

#include "domain/records/shared_screen.h"

#include <stdexcept>

namespace vellamor::screen
{

struct SharingFailure : std::runtime_error {
    SharingFailure(SharingEnd reason, const std::string& detail) : std::runtime_error(detail), reason(reason)
    {
    }

    SharingEnd reason;
};

}
