#include "core/rpc.h"

#include "core/json.h"

namespace vellamor
{

std::string error_reply(const AppError& error)
{
    return R"({"ok":false,"error":)" + to_json(error) + "}";
}

}
