#pragma once

#include "core/context.h"

namespace vellamor::brand
{

// Of what is kept by its contents: importing a file again finds the record that it had, even after that was
// deleted.
std::string id_of(std::string_view sha256);

std::filesystem::path fonts_folder(const AppContext& context);
// Of those that are only kept.
std::filesystem::path web_fonts_folder(const AppContext& context);
std::filesystem::path logos_folder(const AppContext& context);

// A file on its way into one of these folders, whose name begins with the id of its row. It is written first,
// entered then, and gets its name last, so that a kill leaves no half file and none without a row.
//
//     ArrivingFile file(context, path, bytes);
//     context.database.write([&](Transaction& transaction) { … });
//     file.put_in_place();
class ArrivingFile
{
public:
    ArrivingFile(AppContext& context, const std::filesystem::path& path, std::string_view bytes);
    ~ArrivingFile();
    ArrivingFile(ArrivingFile&& other) noexcept = default;

    void put_in_place();

private:
    std::filesystem::path path;
    std::filesystem::path arrival;
};

// The way out: the file has no name any more while its row is deleted, and gets it back if that fails.
class DepartingFile
{
public:
    DepartingFile(AppContext& context, const std::filesystem::path& path);
    ~DepartingFile();
    DepartingFile(const DepartingFile&) = delete;
    DepartingFile& operator=(const DepartingFile&) = delete;

    void remove();

private:
    const std::filesystem::path path;
    const std::filesystem::path departure;
};

// Begins the names of the folders in which frames of videos are drawn, beside those above.
inline constexpr std::string_view FRAME_IN_WORK = ".trabajo-";

// What a kill has left behind there. Only to be called while nothing comes.
void tidy_files(AppContext& context);

}
