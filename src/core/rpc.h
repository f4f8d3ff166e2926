#pragma once

#include "core/error.h"

namespace vellamor
{

// What the page sends to call a method, and what it gets back, through the window as over HTTP.
struct RpcRequest {
    std::string cmd;
    Json args;
};
RECORD(RpcRequest, cmd, DEFAULTED(args))

// Takes the result as JSON text.
inline std::string success_reply(std::string_view result)
{
    return R"({"ok":true,"data":)" + std::string(result) + "}";
}

std::string error_reply(const AppError& error);

}
