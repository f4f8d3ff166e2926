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

// Shows the user a file in its folder. Says whether the desktop could.
using ShowFile = std::function<bool(const std::filesystem::path&)>;

// Puts a text on the clipboard as it stands: the page's own engine makes common blanks of those that keep a
// figure with its unit.
using CopyText = std::function<void(std::string)>;

// The methods that need the user's desktop, which only the program's window has. What the user chooses is
// authorized with it.
void register_dialogs(Router& router, ChooseFile choose, ShowFile show_file, CopyText copy);

}
