#include "core/uploads.h"

#include "core/base64.h"
#include "core/error.h"
#include "core/files.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/router.h"
#include "core/text.h"

#include <fcntl.h>
#include <fmt/format.h>

namespace vellamor
{

namespace
{

constexpr std::uint64_t MIB = 1 << 20;

void remove_file(const std::filesystem::path& file)
{
    std::error_code ignored;
    std::filesystem::remove(file, ignored);
}

AppError out_of_order()
{
    return AppError(ErrorCode::INTEGRITY, "Los tramos del archivo han llegado desordenados.").as_retryable();
}

std::string decoded(std::string_view data_b64)
{
    constexpr std::size_t MOST_SYMBOLS = MOST_CHUNK_BYTES * 4 / 3 + 8;
    const auto too_large = [] { return AppError::invalid_input("El tramo recibido es demasiado grande."); };
    if (data_b64.size() > MOST_SYMBOLS)
        throw too_large();
    std::string bytes = decode_content(data_b64, "El tramo recibido no es base64 válido.");
    if (bytes.size() > MOST_CHUNK_BYTES)
        throw too_large();
    return bytes;
}

}

ReceivedFile::~ReceivedFile()
{
    remove_file(path);
}

Uploads::Uploads(const std::filesystem::path& data_folder, UploadRules rules, Clock now)
    : rules(rules), folder(data_folder / rules.folder), now(std::move(now))
{
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
}

void Uploads::remove_idle()
{
    std::erase_if(open, [&](const auto& entry) {
        const Upload& upload = entry.second;
        const bool is_idle = !upload.is_writing && now() - upload.last_used > rules.longest_pause;
        if (is_idle)
            remove_file(upload.file);
        return is_idle;
    });
}

UploadTicket Uploads::begin(std::uint64_t most_bytes, std::any details)
{
    // The user may have cleared the cache.
    std::filesystem::create_directories(folder);
    const std::string id = new_id();
    const std::lock_guard lock(mutex);
    remove_idle();
    if (open.size() >= rules.most_open)
        throw AppError::conflict("Hay demasiadas transferencias de archivos abiertas.")
            .with_recovery(std::string(rules.when_busy))
            .as_retryable();
    open[id] = {.file = folder / fmt::format("{}.parte", id),
                .most_bytes = most_bytes,
                .details = std::move(details),
                .last_used = now()};
    return {.upload_id = id, .max_chunk_bytes = MOST_CHUNK_BYTES};
}

Uploads::Upload& Uploads::expected(const std::string& id)
{
    const auto found = open.find(id);
    if (found == open.end())
        throw AppError::not_found("transferencia");
    if (found->second.is_writing)
        throw out_of_order();
    return found->second;
}

std::uint64_t Uploads::add(const UploadChunkArgs& chunk)
{
    const std::string bytes = decoded(chunk.data_b64);
    std::filesystem::path file;
    {
        const std::lock_guard lock(mutex);
        Upload& upload = expected(chunk.upload_id);
        if (chunk.index != upload.next_index)
            throw out_of_order();
        if (upload.received + bytes.size() > upload.most_bytes)
            throw AppError::invalid_input(
                fmt::format("El archivo supera el tamaño máximo admitido ({} MB).", upload.most_bytes / MIB));
        upload.is_writing = true;
        file = upload.file;
    }
    try {
        // Only the first chunk makes the file: where a later one finds none, the rest is gone.
        FileHandle(file, O_WRONLY | O_APPEND | (chunk.index == 0 ? O_CREAT : 0), 0600).write(bytes);
    } catch (...) {
        // Part of the chunk may be there. Nobody could go on from that.
        abort(chunk.upload_id);
        throw;
    }
    const std::lock_guard lock(mutex);
    const auto found = open.find(chunk.upload_id);
    if (found == open.end()) {
        // Given up meanwhile.
        remove_file(file);
        throw AppError::not_found("transferencia");
    }
    Upload& upload = found->second;
    upload.is_writing = false;
    upload.last_used = now();
    ++upload.next_index;
    return upload.received += bytes.size();
}

void Uploads::abort(const std::string& id)
{
    const std::lock_guard lock(mutex);
    if (const auto upload = open.extract(id))
        remove_file(upload.mapped().file);
}

std::unique_ptr<ReceivedFile> Uploads::finish(const UploadCommitArgs& args)
{
    std::unique_ptr<ReceivedFile> file;
    {
        const std::lock_guard lock(mutex);
        Upload& upload = expected(args.upload_id);
        file = std::make_unique<ReceivedFile>(std::move(upload.file), std::move(upload.details));
        file->size = upload.received;
        open.erase(args.upload_id);
    }
    if (file->size == 0)
        throw AppError::invalid_input("El archivo recibido está vacío.");
    // What lies on the disk counts, not what was sent there.
    file->sha256 = sha256_file(FileHandle(file->path, O_RDONLY));
    if (text::lower(text::trim(args.sha256)) != file->sha256)
        throw AppError(ErrorCode::INTEGRITY,
                       "El archivo se ha alterado durante la transferencia y se ha descartado.")
            .with_detail(fmt::format("esperado {}, obtenido {}", args.sha256, file->sha256))
            .as_retryable();
    return file;
}

void register_uploads(Router& router, std::string_view area, const std::shared_ptr<Uploads>& uploads)
{
    router.add(fmt::format("{}.upload_chunk", area),
               [uploads](AppContext&, const UploadChunkArgs& args) { return uploads->add(args); });
    router.add(fmt::format("{}.upload_abort", area), [uploads](AppContext&, const UploadIdArg& args) {
        uploads->abort(args.upload_id);
        return true;
    });
}

}
