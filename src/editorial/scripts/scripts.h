#pragma once

#include "core/store/store.h"
#include "domain/records/scripts.h"

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// What the page's editor, or whoever keeps his text in a script, has made of it. An archived script is only
// taken when it comes back from the archive; an approved one whose content has changed is a draft again.
Script save_script(AppContext& context, Transaction& transaction, Script script);

// Only an archived one, with all that belongs to it. Says whether there was one.
bool delete_script(AppContext& context, Transaction& transaction, const std::string& id);

void register_scripts(Router& router);

}
