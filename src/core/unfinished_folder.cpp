#include "core/unfinished_folder.h"

#include "core/context.h"
#include "core/settings.h"

#include <spdlog/spdlog.h>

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

}

UnfinishedFolder::UnfinishedFolder(AppContext& context, std::filesystem::path path)
    : path(std::move(path)), context(context)
{
    context.database.write([&](Transaction& transaction) {
        change(transaction, [&](Folders& folders) { folders.push_back(this->path.string()); });
    });
}

UnfinishedFolder::UnfinishedFolder(AppContext& context, Transaction& transaction, std::filesystem::path path)
    : path(std::move(path)), context(context), is_kept(true)
{
    change(transaction, [&](Folders& folders) { folders.push_back(this->path.string()); });
    transaction.after_commit([this] { is_kept = false; });
}

UnfinishedFolder::~UnfinishedFolder()
{
    if (is_kept)
        return;
    try {
        std::filesystem::remove_all(path);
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

void remove_unfinished_folders(Database& database)
{
    const auto folders = settings::get_or_default(database, SETTING, Folders());
    if (folders.empty())
        return;
    Folders left;
    for (const std::string& folder : folders) {
        std::error_code failed;
        // On a drive that isn't there today it waits for another day.
        const bool is_reachable =
            std::filesystem::exists(std::filesystem::path(folder).parent_path(), failed);
        std::filesystem::remove_all(folder, failed);
        if (!is_reachable || failed)
            left.push_back(folder);
    }
    settings::set(database, SETTING, left);
}

}
