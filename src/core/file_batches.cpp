#include "core/file_batches.h"

#include "core/context.h"
#include "core/finally.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/taken_name.h"
#include "core/time.h"

#include <fcntl.h>
#include <fmt/chrono.h>
#include <spdlog/spdlog.h>

namespace vellamor
{

namespace
{

// Begins the names of files until they are whole and have their row, whose id is the rest.
constexpr std::string_view ARRIVING = ".recibiendo-";

void enter(Transaction& transaction, std::string_view table, const BatchFile& file,
           const NewBatchFile& wanted)
{
    // The name was free: what was entered under it is gone.
    transaction.execute(fmt::format("DELETE FROM {} WHERE path = ?", table), file.path);
    std::vector<Cell> row = {{"id", Json(file.id)},
                             {"batch_id", Json(file.batch_id)},
                             {"file_name", Json(file.file_name)},
                             {"path", Json(file.path)},
                             {"size_bytes", Json(file.size_bytes)},
                             {"sha256", Json(file.sha256)},
                             {"created_at", Json(file.created_at)}};
    row.insert(row.end(), wanted.own_columns.begin(), wanted.own_columns.end());
    transaction.insert_or_update(table, row);
    if (wanted.also)
        wanted.also(transaction, file);
}

}

BatchFolder::BatchFolder(AppContext& context, const BatchRules& rules, const std::filesystem::path& project,
                         const std::filesystem::path& name)
    : id(new_id()), path(context.folders.authorize_path(project / rules.folder / name)), context(context),
      rules(rules), project(project)
{
    std::filesystem::create_directories(path);
}

BatchFile BatchFolder::add(const NewBatchFile& file, const ReceivedFile& received) const
{
    return add(file, received.sha256, [&](const FileHandle& target) {
        read_in_pieces(FileHandle(received.path, O_RDONLY),
                       [&](std::string_view piece) { target.write(piece); });
    });
}

BatchFile BatchFolder::add(const NewBatchFile& file, std::string_view bytes) const
{
    return add(file, sha256(bytes), [&](const FileHandle& target) { target.write(bytes); });
}

BatchFile BatchFolder::add(const NewBatchFile& wanted, const std::string& sha256, const Write& write) const
{
    BatchFile file = {.id = new_id(), .batch_id = id, .sha256 = sha256, .created_at = now_rfc3339()};
    const std::filesystem::path folder = context.folders.authorize_path(path);
    std::filesystem::create_directories(folder);
    const auto arrival =
        context.folders.authorize_path(project / rules.folder) / fmt::format("{}{}", ARRIVING, file.id);
    const Finally tidy_up([&] {
        std::error_code ignored;
        std::filesystem::remove(arrival, ignored);
    });
    {
        const FileHandle target(arrival, O_WRONLY | O_CREAT | O_EXCL);
        write(target);
        target.flush();
    }
    if (sha256_file(FileHandle(arrival, O_RDONLY)) != sha256)
        throw AppError(ErrorCode::INTEGRITY,
                       "El archivo escrito en disco no coincide con el recibido y se ha descartado.")
            .as_retryable();
    file.size_bytes = std::filesystem::file_size(arrival);

    const TakenName name(folder, wanted.title, wanted.mark, {wanted.ending});
    const std::filesystem::path place = name.file(wanted.ending);
    file.path = place;
    file.file_name = place.filename();
    context.database.write([&](Transaction& transaction) { enter(transaction, rules.table, file, wanted); });
    try {
        if (!put_in_place_if_free(arrival, place))
            throw AppError::conflict("Otro programa acaba de guardar un archivo con el mismo nombre.")
                .as_retryable();
    } catch (...) {
        context.database.execute(fmt::format("DELETE FROM {} WHERE id = ?", rules.table), file.id);
        throw;
    }
    return file;
}

std::string batch_name(std::uint32_t revision)
{
    return fmt::format("{:%Y-%m-%d %H.%M.%S} r{}", fmt::localtime(std::time(nullptr)), revision);
}

void finish_arrivals(AppContext& context, const BatchRules& rules, const std::filesystem::path& project)
{
    std::error_code unreachable;
    std::vector<std::filesystem::path> left_behind;
    for (const auto& entry : std::filesystem::directory_iterator(project / rules.folder, unreachable))
        if (entry.path().filename().string().starts_with(ARRIVING))
            left_behind.push_back(entry.path());
    for (const auto& arrival : left_behind)
        try {
            const std::string id = arrival.filename().string().substr(ARRIVING.size());
            const auto place = context.database.query_first<std::string>(
                fmt::format("SELECT path FROM {} WHERE id = ?", rules.table), id);
            if (place)
                put_in_place_if_free(arrival, context.folders.authorize_path(*place));
            std::filesystem::remove(arrival);
        } catch (const std::exception& failure) {
            spdlog::warn("un archivo a medio recibir se queda hasta el próximo inicio: {}", failure.what());
        }
}

}
