#pragma once

#include "core/describe.h"

namespace vellamor
{

struct SessionArg {
    std::string session_id;
};
RECORD(SessionArg, session_id)

struct PieceArg {
    std::string piece_id;
};
RECORD(PieceArg, piece_id)

}
