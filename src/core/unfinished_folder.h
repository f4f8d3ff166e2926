#pragma once

#include "core/store/database.h"

#include <filesystem>

namespace vellamor
{

class AppContext;

// A folder that is filled piece by piece, or a file that nothing names yet. It goes again unless it is kept
// or has got another name by then. What a kill leaves behind goes with the next start, and what lies on a
// disk that was unplugged once that is back.
class UnfinishedFolder
{
public:
    UnfinishedFolder(AppContext& context, std::filesystem::path path);
    // One that nothing names any more after the transaction. It stays if that isn't committed.
    UnfinishedFolder(AppContext& context, Transaction& transaction, std::filesystem::path path);
    ~UnfinishedFolder();
    UnfinishedFolder(const UnfinishedFolder&) = delete;
    UnfinishedFolder& operator=(const UnfinishedFolder&) = delete;

    // In the transaction that stores what the folder is for.
    void keep(Transaction& transaction);

    const std::filesystem::path path;

private:
    // Counts those of the whole program.
    struct UnderWay {
        UnderWay();
        ~UnderWay();
    };

    AppContext& context;
    const UnderWay under_way;
    // The disk on which it is made.
    const std::optional<std::uint64_t> disk;
    bool is_kept = false;
};

// The setting that names them. It is of no use on another computer.
inline constexpr std::string_view UNFINISHED_FOLDERS = "core.unfinished_folders";

// Those that were left behind. Does nothing while others are being filled.
void remove_unfinished_folders(AppContext& context);

}
