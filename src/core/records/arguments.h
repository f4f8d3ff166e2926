#pragma once

#include "core/describe.h"

namespace vellamor
{

struct NoArgs {
};
RECORD(NoArgs)

struct IdArg {
    std::string id;
};
RECORD(IdArg, id)

struct EnabledArg {
    bool enabled = false;
};
RECORD(EnabledArg, enabled)

}
