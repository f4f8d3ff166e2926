/*
 * Finds names for groups of new files, and moves finished files to their names. A name is free
 * when neither names_in_use nor the disk has it with one of the endings: the constructor counts up
 * until take() finds such a name, and the destructor gives it back. A file can grow under
 * hidden_file() until put_in_place_if_free() moves it to file(); remove_hidden_files() clears away
 * what kept a hidden name.
 */
#include "core/taken_name.h"

#include "core/error.h"
#include "core/files.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <set>

namespace vellamor
{

namespace
{

constexpr std::string_view HIDDEN = ".parcial";

std::mutex names_mutex;
std::set<std::filesystem::path> names_in_use;

bool is_there(const std::filesystem::path& path)
{
    // A link whose target is gone still occupies its name; exists(path) would follow it and say
    // no.
    return std::filesystem::exists(std::filesystem::symlink_status(path));
}

std::filesystem::path made_folder(const std::filesystem::path& folder)
{
    std::filesystem::create_directories(folder);
    // names_in_use compares spellings, so a folder reached through links or dots needs a single
    // one.
    return std::filesystem::canonical(folder);
}

}

TakenName::TakenName(const std::filesystem::path& folder, std::string_view title, std::string_view mark,
                     const std::vector<std::string_view>& endings)
    : folder(made_folder(folder))
{
    // What hidden_file() adds to the stem: with .mp4 as the longest ending, 1 + 8 + 4 = 13. That
    // many blanks go behind the mark while the title is fitted, and are cut off afterwards. There
    // must be at least one ending.
    const std::size_t room =
        1 + HIDDEN.size() + std::ranges::max(endings, {}, &std::string_view::size).size();
    unsigned number = 1;
    do {
        const std::string counter = number == 1 ? "" : fmt::format(" ({})", number);
        stem = fitting_file_name(title, fmt::format("{}{}{:{}}", mark, counter, "", room));
        stem.resize(stem.size() - room);
        ++number;
    } while (!take(endings));
}

TakenName::~TakenName()
{
    give_back();
}

bool TakenName::take(const std::vector<std::string_view>& endings)
{
    std::vector<std::filesystem::path> wanted;
    for (const std::string_view ending : endings)
        wanted.push_back(file(ending));
    {
        // Names are claimed before the look at the disk, so that two owners can't both find them
        // free. The lock ends with this block because give_back() takes the same mutex.
        const std::lock_guard lock(names_mutex);
        if (std::ranges::any_of(wanted, [](const auto& path) { return names_in_use.contains(path); }))
            return false;
        names_in_use.insert(wanted.begin(), wanted.end());
        taken = std::move(wanted);
    }
    const bool is_free = std::ranges::none_of(taken, is_there);
    if (!is_free)
        give_back();
    return is_free;
}

void TakenName::give_back()
{
    const std::lock_guard lock(names_mutex);
    for (const auto& path : taken)
        names_in_use.erase(path);
    taken.clear();
}

std::filesystem::path TakenName::file(std::string_view ending) const
{
    return folder / fmt::format("{}{}", stem, ending);
}

std::filesystem::path TakenName::hidden_file(std::string_view ending) const
{
    return folder / fmt::format(".{}{}{}", stem, HIDDEN, ending);
}

void flush_name(const std::filesystem::path& path)
{
    try {
        FileHandle(path.has_parent_path() ? path.parent_path() : ".", O_RDONLY | O_DIRECTORY).flush();
    } catch (const std::system_error&) {
        // Not every file system can promise that, nor every folder be read. The file is in its place.
    }
}

bool put_in_place_if_free(const std::filesystem::path& finished, const std::filesystem::path& place)
{
    // Content first, then the name: otherwise a power cut could leave the final name on an
    // unfinished file.
    FileHandle(finished, O_RDONLY).flush();
    if (renameat2(AT_FDCWD, finished.c_str(), AT_FDCWD, place.c_str(), RENAME_NOREPLACE) != 0) {
        // Some file systems only know links, whose names never replace one either; those of memory sticks
        // have neither.
        if (errno == EEXIST || is_there(place))
            return false;
        // For a moment the file has both names, so it is never without one.
        if (link(finished.c_str(), place.c_str()) == 0)
            unlink(finished.c_str());
        else if (errno == EEXIST)
            return false;
        else
            std::filesystem::rename(finished, place);
    }
    flush_name(place);
    return true;
}

void remove_hidden_files(const std::filesystem::path& folder)
{
    // Collected first, since it is unspecified whether a running iterator notices changes in its
    // folder.
    std::vector<std::filesystem::path> left_behind;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const std::string name = entry.path().filename();
        if (name.starts_with('.') && name.find(fmt::format("{}.", HIDDEN)) != name.npos)
            left_behind.push_back(entry.path());
    }
    for (const auto& path : left_behind)
        std::filesystem::remove(path);
}

}
