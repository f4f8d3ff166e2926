#pragma once

#include "core/records/uploads.h"

#include <any>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>

namespace vellamor
{

class Router;

inline constexpr std::uint32_t MOST_CHUNK_BYTES = 1 << 20;

// What differs between the components that receive files.
struct UploadRules {
    // Below the data folder; nothing else lies there.
    std::string_view folder;
    std::size_t most_open = 0;
    std::chrono::seconds longest_pause{};
    // What the user can do when too many are open.
    std::string_view when_busy;
};

// A file that has arrived whole. It goes with its owner, who copies it to where it belongs.
class ReceivedFile
{
public:
    ReceivedFile(std::filesystem::path path, std::any details)
        : path(std::move(path)), details(std::move(details))
    {
    }

    ~ReceivedFile();
    ReceivedFile(const ReceivedFile&) = delete;
    ReceivedFile& operator=(const ReceivedFile&) = delete;

    const std::filesystem::path path;
    std::string sha256;
    std::uint64_t size = 0;
    // What was said of it when the upload began.
    const std::any details;
};

// Files come from the page in chunks, one after another, and count once their hash is confirmed.
//
//     const UploadTicket ticket = uploads.begin(MOST_IMAGE_BYTES, ImageOrigin{…});
//     …
//     const auto file = uploads.finish(args);
//     // Null when it was sent for something else.
//     const auto* origin = std::any_cast<ImageOrigin>(&file->details);
class Uploads
{
public:
    using Clock = std::function<std::chrono::steady_clock::time_point()>;

    // Removes what an earlier run has left half received.
    Uploads(const std::filesystem::path& data_folder, UploadRules rules,
            Clock now = std::chrono::steady_clock::now);

    UploadTicket begin(std::uint64_t most_bytes, std::any details);
    // Returns how much has arrived by now. A chunk that can't be written ends the upload.
    std::uint64_t add(const UploadChunkArgs& chunk);
    void abort(const std::string& id);
    // Ends the upload, whether or not this is the file that was sent.
    std::unique_ptr<ReceivedFile> finish(const UploadCommitArgs& args);

private:
    struct Upload {
        std::filesystem::path file;
        std::uint64_t most_bytes = 0;
        std::any details;
        std::uint64_t received = 0;
        std::uint32_t next_index = 0;
        // While a chunk is being written.
        bool is_writing = false;
        std::chrono::steady_clock::time_point last_used;
    };

    void remove_idle();
    Upload& expected(const std::string& id);

    const UploadRules rules;
    const std::filesystem::path folder;
    const Clock now;
    std::mutex mutex;
    std::map<std::string, Upload> open;
};

// AREA.upload_chunk and AREA.upload_abort, for the page's sendFile().
void register_uploads(Router& router, std::string_view area, const std::shared_ptr<Uploads>& uploads);

}
