#pragma once

#include "core/unfinished_folder.h"
#include "library/copies/manifest.h"

#include <stop_token>

namespace vellamor::library
{

// A file that comes back, with its place below the folder of its project.
struct ReturningFile {
    std::filesystem::path source;
    std::string rel;
    // Empty when nobody has noted it.
    std::string sha256;
};

struct RestoredFiles {
    std::uint32_t copied = 0;
    // Where another file has the name already. It stays.
    std::vector<std::string> conflicts;
};

// Brings back files that are missing. What a folder that is there lacks is added to it; one that is gone gets
// a new one among the projects, which only stays once it is stored what lies there.
class Returning
{
public:
    // The library that says where everything lay: the one in use, or one that will take its place.
    Returning(AppContext& context, Database& library, const std::stop_token& stop);
    ~Returning();

    RestoredFiles result;

    // The author's logos and fonts.
    void restore_brand(const std::vector<ReturningFile>& files);
    void restore_project(const std::string& id, const std::vector<ReturningFile>& files);

    // In the library: everything lies where it is now.
    void store_places(Transaction& transaction);
    // In the library in use, together with the above or with the taking of its place.
    void keep_folders(Transaction& transaction);

private:
    class PresentFolder;

    bool is_place_of(const std::string& project, const std::string& folder);
    bool is_known_recording(const std::string& project, const std::string& folder);
    std::filesystem::path new_folder(const std::string& id, const std::string& before);
    void bring_back(const ReturningFile& file, const PresentFolder& folder,
                    const std::filesystem::path& rest);
    void copy_file(const ReturningFile& file, const std::filesystem::path& place);

    AppContext& context;
    Database& library;
    const std::stop_token stop;
    std::vector<std::pair<std::string, std::string>> moves;
    std::vector<std::unique_ptr<UnfinishedFolder>> fresh;
};

// Whether the program may read and write there.
bool is_usable(const AppContext& context, const std::filesystem::path& folder);

}
