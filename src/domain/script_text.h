#pragma once

#include "domain/records/scripts.h"

// What others read or hear of a script. A title such as "No la tomes si:" says as much as the text below it.
namespace vellamor::scripts
{

// Whether the scene's title came with the text or from its author. Those that the program gives, such as
// "Cierre" and "Escena 2", tell readers nothing. The page tells them apart in the same way
// (ui/src/labels/scripts.ts; scene_titles.json holds both to it).
bool is_own_title(std::string_view scene_title);

// Without white space around it, and never empty.
struct ScriptPassage {
    std::string_view text;
    const Scene* scene = nullptr;
    // Nothing for the title of the scene.
    const ScriptBlock* block = nullptr;
};

// The script's own titles and its blocks without notes, in their order.
std::vector<ScriptPassage> passages(const Script& script);
std::vector<ScriptPassage> passages(Script&& script) = delete;

// The same with an empty line between them.
std::string text_with_titles(const Script& script);

}
