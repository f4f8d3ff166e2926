#include "brand/files.h"

#include "core/fonts.h"
#include "core/taken_name.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>

namespace vellamor::brand
{

namespace
{

// Ends the names of files that come or go.
constexpr std::string_view ARRIVING = ".recibiendo";
constexpr std::size_t ID_LENGTH = 36;

void tidy(AppContext& context, const std::filesystem::path& folder, std::string_view table)
{
    std::error_code unreachable;
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder, unreachable))
        files.push_back(entry.path());
    for (const std::filesystem::path& file : files) {
        const std::string name = file.filename();
        const bool is_arriving = file.extension() == ARRIVING;
        const bool is_drawn = name.find(".logotipo-") != name.npos;
        // What somebody else has put there stays.
        if (name.size() <= ID_LENGTH || name[ID_LENGTH] != '.' ||
            std::ranges::count(name.substr(0, ID_LENGTH), '-') != 4)
            continue;
        const bool is_known =
            context.database
                .query_first<std::string>(fmt::format("SELECT id FROM {} WHERE id = ?", table),
                                          name.substr(0, ID_LENGTH))
                .has_value();
        if (is_arriving && is_known)
            put_in_place_if_free(file, folder / file.stem());
        if (is_arriving || (is_drawn && !is_known))
            std::filesystem::remove(file, unreachable);
    }
}

}

std::string id_of(std::string_view sha256)
{
    return fmt::format("{}-{}-8{}-a{}-{}", sha256.substr(0, 8), sha256.substr(8, 4), sha256.substr(12, 3),
                       sha256.substr(15, 3), sha256.substr(18, 12));
}

std::filesystem::path fonts_folder(const AppContext& context)
{
    return brand_fonts_folder(context.paths);
}

std::filesystem::path web_fonts_folder(const AppContext& context)
{
    return context.paths.root / "marca" / "fuentes-web";
}

std::filesystem::path logos_folder(const AppContext& context)
{
    return context.paths.root / "marca" / "logotipos";
}

ArrivingFile::ArrivingFile(AppContext& context, const std::filesystem::path& wanted, std::string_view bytes)
    : path(context.folders.authorize_path(wanted)), arrival(path.string() + std::string(ARRIVING))
{
    std::filesystem::create_directories(path.parent_path());
    try {
        const FileHandle file(arrival, O_WRONLY | O_CREAT | O_TRUNC);
        file.write(bytes);
        file.flush();
    } catch (...) {
        std::error_code ignored;
        std::filesystem::remove(arrival, ignored);
        throw;
    }
}

ArrivingFile::~ArrivingFile()
{
    std::error_code ignored;
    if (!arrival.empty())
        std::filesystem::remove(arrival, ignored);
}

void ArrivingFile::put_in_place()
{
    std::filesystem::rename(arrival, path);
    arrival.clear();
    flush_name(path);
}

// It leaves under the name of an arriving file: if the program ends before remove() or the destructor,
// tidy_files deletes it or, as long as its row is there, gives it back its name.
DepartingFile::DepartingFile(AppContext& context, const std::filesystem::path& wanted)
    : path(context.folders.authorize_path(wanted)), departure(path.string() + std::string(ARRIVING))
{
    std::error_code already_gone;
    std::filesystem::rename(path, departure, already_gone);
}

DepartingFile::~DepartingFile()
{
    std::error_code gone;
    std::filesystem::rename(departure, path, gone);
}

void DepartingFile::remove()
{
    std::error_code ignored;
    std::filesystem::remove(departure, ignored);
}

void tidy_files(AppContext& context)
{
    try {
        tidy(context, fonts_folder(context), "brand_fonts");
        tidy(context, web_fonts_folder(context), "brand_fonts");
        tidy(context, logos_folder(context), "brand_logos");
        std::error_code none_yet;
        std::vector<std::filesystem::path> in_work;
        for (const auto& entry : std::filesystem::directory_iterator(context.paths.root / "marca", none_yet))
            if (entry.path().filename().string().starts_with(FRAME_IN_WORK))
                in_work.push_back(entry.path());
        for (const std::filesystem::path& folder : in_work)
            std::filesystem::remove_all(folder);
    } catch (const std::exception& failure) {
        spdlog::warn("quedan archivos a medio recibir de la marca: {}", failure.what());
    }
}

}
