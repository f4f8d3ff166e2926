#pragma once

#include "core/context.h"
#include "core/records/uploads.h"
#include "core/uploads.h"

// The pictures that a project's decks may show, each with its licence.
namespace vellamor::slides
{

struct DeckImage {
    std::string id;
    std::string project_id;
    std::string path;
    std::string sha256;
    std::string mime;
    std::uint64_t size_bytes = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
    std::string created_at;
    // Whether its file is still there.
    bool present = false;
};
RECORD(DeckImage, id, project_id, path, sha256, mime, size_bytes, width, height, original_name, license,
       source_url, created_at, present)

struct ImageUploadBeginArgs {
    std::string deck_id;
    std::string original_name;
    std::string license;
    std::optional<std::string> source_url;
};
RECORD(ImageUploadBeginArgs, deck_id, original_name, license, source_url)

struct ProjectIdArg {
    std::string project_id;
};
RECORD(ProjectIdArg, project_id)

// Also of a project in the trash, which keeps what belongs to it.
std::filesystem::path folder_of_project(Queries& database, const std::string& project_id);

DeckImage import_image(AppContext& context, const ReceivedFile& file);
// The same picture for another project, which may have it already.
DeckImage copy_image(AppContext& context, const DeckImage& image, const std::string& project_id);
std::vector<DeckImage> list_images(AppContext& context, const ProjectIdArg& args);
// What a program left behind that was killed while it wrote a picture.
void remove_half_written_images(AppContext& context);
UploadTicket begin_image(AppContext& context, Uploads& uploads, const ImageUploadBeginArgs& args);

}
