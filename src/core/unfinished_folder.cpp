#include "core/unfinished_folder.h"

#include "core/context.h"
#include "core/settings.h"

#include <spdlog/spdlog.h>
#include <sys/stat.h>

#include <atomic>

namespace vellamor
{

namespace
{

const std::string SETTING(UNFINISHED_FOLDERS);
using Folders = std::vector<std::string>;

void change(Transaction& transaction, const std::function<void(Folders&)>& change)
{
    Folders folders;
    try {
        folders = settings::get_or_default(transaction, SETTING, Folders());
    } catch (const JsonError&) {
        // Begun anew: without it nothing could be made any more.
    }
    change(folders);
    settings::set(transaction, SETTING, folders);
}

void forget(Transaction& transaction, const std::filesystem::path& path)
{
    change(transaction, [&](Folders& folders) { std::erase(folders, path.string()); });
}

// Where a disk was unplugged, there is no folder any more, or an empty one of another disk.
std::optional<std::uint64_t> disk_of(const std::filesystem::path& folder)
{
    struct stat status = {};
    return stat(folder.c_str(), &status) == 0 ? std::optional<std::uint64_t>(status.st_dev) : std::nullopt;
}

// Of a folder that isn't there: whether it may be on a disk that is away. Nobody else takes a hidden name,
// but a new folder with any other would go in its place.
bool may_come_back(const std::filesystem::path& path, const std::filesystem::path& data_folder)
{
    std::error_code unreachable;
    return path.filename().string().starts_with('.')
               ? !is_within(path, data_folder)
               : !std::filesystem::exists(path.parent_path(), unreachable);
}

std::atomic<unsigned> count_under_way = 0;
std::atomic<unsigned> count_begun = 0;

}

UnfinishedFolder::UnderWay::UnderWay()
{
    ++count_under_way;
    ++count_begun;
}

UnfinishedFolder::UnderWay::~UnderWay()
{
    --count_under_way;
}

UnfinishedFolder::UnfinishedFolder(AppContext& context, std::filesystem::path path)
    : path(std::move(path)), context(context), disk(disk_of(this->path.parent_path()))
{
    context.database.write([&](Transaction& transaction) {
        change(transaction, [&](Folders& folders) { folders.push_back(this->path.string()); });
    });
}

UnfinishedFolder::UnfinishedFolder(AppContext& context, Transaction& transaction, std::filesystem::path path)
    : path(std::move(path)), context(context), disk(disk_of(this->path.parent_path())), is_kept(true)
{
    change(transaction, [&](Folders& folders) { folders.push_back(this->path.string()); });
    transaction.after_commit([this] { is_kept = false; });
}

UnfinishedFolder::~UnfinishedFolder()
{
    if (is_kept)
        return;
    try {
        if (std::filesystem::remove_all(path) == 0 && disk_of(path.parent_path()) != disk) {
            spdlog::warn("el disco de una carpeta a medio hacer ya no está; se borrará cuando vuelva");
            return;
        }
        context.database.write([&](Transaction& transaction) { forget(transaction, path); });
    } catch (const std::exception& failure) {
        spdlog::error("una carpeta a medio hacer se queda hasta el próximo inicio: {}", failure.what());
    }
}

void UnfinishedFolder::keep(Transaction& transaction)
{
    forget(transaction, path);
    transaction.after_commit([this] { is_kept = true; });
}

void remove_unfinished_folders(AppContext& context)
{
    const unsigned begun = count_begun;
    if (count_under_way > 0)
        return;
    const auto folders = settings::get_or_default(context.database, SETTING, Folders());
    // Among those that were read could be one that is kept by now.
    if (folders.empty() || count_begun != begun)
        return;
    Folders gone;
    for (const std::string& folder : folders) {
        const std::filesystem::path path = folder;
        std::error_code failed;
        const bool was_there = std::filesystem::remove_all(path, failed) > 0;
        if (!failed && (was_there || !may_come_back(path, context.paths.root)))
            gone.push_back(folder);
    }
    if (!gone.empty())
        context.database.write([&](Transaction& transaction) {
            for (const std::string& folder : gone)
                forget(transaction, folder);
        });
}

}
