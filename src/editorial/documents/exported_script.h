#pragma once

#include "core/store/store.h"
#include "domain/records/scripts.h"

namespace vellamor::editorial
{

// A script that left as Markdown (script_export.h) comes back as it was: with its kinds, notes, pauses and
// sources. Sources that aren't in the library any more stand among the notes. Nothing for any other document.
std::optional<Script> read_exported_script(Queries& database, std::string_view markdown);

}
