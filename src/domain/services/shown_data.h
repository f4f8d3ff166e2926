#pragma once

#include "domain/records/privacy.h"

namespace vellamor
{

// The component that exports videos offers it.
class ShownData
{
public:
    virtual ~ShownData() = default;

    // Whether another export of the piece would show again what one of its videos has shown.
    virtual bool is_still_shown(const PrivacyFinding& seen_in_export) = 0;
};

}
