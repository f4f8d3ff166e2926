#include "core/files.h"

#include "core/error.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <atomic>
#include <utility>
#include <vector>

namespace vellamor
{

FileHandle::FileHandle(const std::filesystem::path& path, int flags, unsigned mode)
    : FileHandle(take(open(path.c_str(), flags | O_CLOEXEC, mode), "open"))
{
}

FileHandle FileHandle::take(int descriptor, const std::string& system_call)
{
    if (descriptor < 0)
        throw last_system_error(system_call);
    return FileHandle(descriptor);
}

FileHandle::FileHandle(FileHandle&& other) noexcept : descriptor(std::exchange(other.descriptor, -1)) {}

FileHandle& FileHandle::operator=(FileHandle&& other) noexcept
{
    std::swap(descriptor, other.descriptor);
    return *this;
}

FileHandle::~FileHandle()
{
    if (descriptor >= 0)
        close(descriptor);
}

std::size_t FileHandle::read(char* target, std::size_t size) const
{
    while (true) {
        const ssize_t count = ::read(descriptor, target, size);
        if (count >= 0)
            return static_cast<std::size_t>(count);
        if (errno != EINTR)
            throw last_system_error("read");
    }
}

void FileHandle::write(std::string_view bytes) const
{
    while (!bytes.empty()) {
        const ssize_t count = ::write(descriptor, bytes.data(), bytes.size());
        if (count > 0)
            bytes.remove_prefix(static_cast<std::size_t>(count));
        else if (count == 0 || errno != EINTR)
            throw last_system_error("write");
    }
}

void FileHandle::flush() const
{
    if (fsync(descriptor) != 0)
        throw last_system_error("fsync");
}

void read_in_pieces(const std::filesystem::path& path, const std::function<void(std::string_view)>& use)
{
    const FileHandle file(path, O_RDONLY);
    std::vector<char> buffer(1 << 20);
    while (const std::size_t count = file.read(buffer.data(), buffer.size()))
        use({buffer.data(), count});
}

std::string read_file(const std::filesystem::path& path)
{
    std::string contents;
    read_in_pieces(path, [&](std::string_view piece) { contents += piece; });
    return contents;
}

void write_file_atomic(const std::filesystem::path& path, std::string_view bytes)
{
    if (!path.has_filename())
        throw AppError::invalid_input("Ruta sin carpeta.");
    const std::filesystem::path folder = path.has_parent_path() ? path.parent_path() : ".";
    std::filesystem::create_directories(folder);

    // Two writes of one target may overlap, so the process id alone doesn't make the name unique.
    static std::atomic<unsigned> counter = 0;
    const std::filesystem::path temporary =
        folder / fmt::format(".{}.tmp-{}-{}", path.filename().string(), getpid(), ++counter);
    try {
        const FileHandle file(temporary, O_WRONLY | O_CREAT | O_TRUNC);
        file.write(bytes);
        file.flush();
        std::filesystem::rename(temporary, path);
    } catch (...) {
        std::error_code ignored;
        std::filesystem::remove(temporary, ignored);
        throw;
    }
    // The new name itself must survive a power cut too.
    FileHandle(folder, O_RDONLY | O_DIRECTORY).flush();
}

}
