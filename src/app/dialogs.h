#pragma once

#include "core/router.h"

#include <filesystem>

namespace vellamor::app
{

struct FileChoice {
    bool is_folder = false;
    // Of the files that are offered, without a dot. None offers all.
    std::vector<std::string> extensions = {};
};

// Lets the user choose, and gives nothing when he changes his mind.
using ChooseFile = std::function<std::optional<std::filesystem::path>(const FileChoice&)>;

// The methods that need the system's own dialogs, which only the program's window has. What the user chooses
// is authorized with it.
void register_dialogs(Router& router, ChooseFile choose);

}
