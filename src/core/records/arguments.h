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

struct SessionArg {
    std::string session_id;
};
RECORD(SessionArg, session_id)

struct EnabledArg {
    bool enabled = false;
};
RECORD(EnabledArg, enabled)

struct PieceArg {
    std::string piece_id;
};
RECORD(PieceArg, piece_id)

}
