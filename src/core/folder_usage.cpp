#include "core/folder_usage.h"

#include "core/id.h"
#include "core/paths.h"

#include <algorithm>

namespace vellamor
{

void each_file(const std::filesystem::path& folder,
               const std::function<void(const std::filesystem::path&, std::int64_t)>& use)
{
    std::vector<std::filesystem::path> folders = {folder};
    while (!folders.empty()) {
        const std::filesystem::path current = std::move(folders.back());
        folders.pop_back();
        std::error_code failure;
        std::filesystem::directory_iterator entry(current, failure);
        for (; !failure && entry != std::filesystem::directory_iterator(); entry.increment(failure)) {
            std::error_code unreadable;
            const auto type = entry->symlink_status(unreadable).type();
            if (type == std::filesystem::file_type::directory)
                folders.push_back(entry->path());
            if (type != std::filesystem::file_type::regular)
                continue;
            if (const auto size = entry->file_size(unreadable); !unreadable)
                use(entry->path(), static_cast<std::int64_t>(size));
        }
    }
}

FolderUsage measure_folder(const std::filesystem::path& folder)
{
    FolderUsage usage;
    each_file(folder, [&](const std::filesystem::path&, std::int64_t bytes) {
        usage.bytes += bytes;
        ++usage.files;
    });
    return usage;
}

bool leads_elsewhere(const std::filesystem::path& folder, const std::filesystem::path& base)
{
    return normalize_path(folder) != normalize_path(base) / folder.lexically_relative(base);
}

FolderUsage empty_folder(const std::filesystem::path& folder, const std::vector<std::filesystem::path>& kept)
{
    FolderUsage usage = measure_folder(folder);
    for (const std::filesystem::path& place : kept)
        if (is_within(place, folder)) {
            const FolderUsage left = measure_folder(place);
            usage.bytes -= left.bytes;
            usage.files -= left.files;
        }
    std::vector<std::filesystem::path> entries;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (std::ranges::none_of(kept, [&](const auto& place) { return is_within(place, entry.path()); }))
            entries.push_back(entry.path());
        else if (std::ranges::find(kept, entry.path()) == kept.end())
            empty_folder(entry.path(), kept);
    // Deleting can take minutes. Under other names, the old entries are in nobody's way meanwhile.
    for (std::filesystem::path& entry : entries) {
        const std::filesystem::path aside = folder / (".eliminado-" + new_id());
        std::error_code no_matter;
        std::filesystem::rename(entry, aside, no_matter);
        if (!no_matter)
            entry = aside;
    }
    for (const std::filesystem::path& entry : entries)
        std::filesystem::remove_all(entry);
    return usage;
}

}
