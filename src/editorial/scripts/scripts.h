#pragma once

#include "core/context.h"
#include "core/store/store.h"
#include "domain/records/scripts.h"

namespace vellamor::editorial
{

// What the page's editor, or whoever keeps his text in a script, has made of it. An archived script is only
// taken when it comes back from the archive; an approved one whose content has changed is a draft again.
Script save_script(AppContext& context, Transaction& transaction, Script script);

// Only an archived one, with all that belongs to it. Says whether there was one.
bool delete_script(AppContext& context, Transaction& transaction, const std::string& id);

struct ScriptStatusArgs {
    std::string id;
    ScriptStatus status{};
};
RECORD(ScriptStatusArgs, id, status)

// One without words can't be approved.
Script set_script_status(AppContext& context, const ScriptStatusArgs& args);

struct ScriptDuplicateArgs {
    std::string id;
    std::optional<Audience> audience;
};
RECORD(ScriptDuplicateArgs, id, audience)

// For another audience it is a variant of the script, else a script of its own.
Script duplicate_script(AppContext& context, const ScriptDuplicateArgs& args);

}
