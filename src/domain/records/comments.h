#pragma once

#include "core/describe.h"

namespace vellamor
{

// What whoever reviews a script notes beside it.
struct ScriptComment {
    std::string id;
    std::string script_id;
    // Nothing when it is about the whole script.
    std::optional<std::string> block_id;
    std::string body;
    bool resolved = false;
    std::string created_at;
    std::string updated_at;
};
RECORD(ScriptComment, id, script_id, block_id, body, resolved, created_at, updated_at)
DOCUMENT(ScriptComment)

}
