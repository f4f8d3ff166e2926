#include "core/files.h"

#include "core/error.h"
#include "core/taken_name.h"
#include "core/text.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <utility>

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

std::optional<std::uint64_t> FileHandle::size() const
{
    struct stat status = {};
    if (fstat(descriptor, &status) != 0)
        throw last_system_error("fstat");
    return S_ISREG(status.st_mode) ? std::optional<std::uint64_t>(status.st_size) : std::nullopt;
}

void FileHandle::seek(std::uint64_t position) const
{
    if (lseek(descriptor, static_cast<off_t>(position), SEEK_SET) < 0)
        throw last_system_error("lseek");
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

void read_in_pieces(const FileHandle& file, const std::function<void(std::string_view)>& use)
{
    // A recording has thousands of small files: a larger one would take longer to clear than they to read.
    std::array<char, 64 << 10> buffer;
    while (const std::size_t count = file.read(buffer.data(), buffer.size()))
        use({buffer.data(), count});
}

std::string read_file(const FileHandle& file)
{
    std::string contents;
    read_in_pieces(file, [&](std::string_view piece) { contents += piece; });
    return contents;
}

std::string read_file(const std::filesystem::path& path)
{
    return read_file(FileHandle(path, O_RDONLY));
}

namespace
{

constexpr std::string_view PENDING = ".vellamor.tmp-";

std::filesystem::path folder_of(const std::filesystem::path& path)
{
    return path.has_parent_path() ? path.parent_path() : ".";
}

std::filesystem::path make_folder_for(const std::filesystem::path& target, std::filesystem::path temporary)
{
    if (!target.has_filename())
        throw AppError::invalid_input("Ruta sin carpeta.");
    std::filesystem::create_directories(folder_of(target));
    if (!temporary.empty())
        return temporary;
    // Two writes of one target may overlap, so the process id alone doesn't make the name unique.
    static std::atomic<unsigned> counter = 0;
    return folder_of(target) / fmt::format("{}{}-{}", PENDING, getpid(), ++counter);
}

}

void remove_pending_files(const std::filesystem::path& folder)
{
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(folder, ignored))
        if (entry.path().filename().string().starts_with(PENDING))
            std::filesystem::remove(entry.path(), ignored);
}

PendingFile::PendingFile(std::filesystem::path target, std::filesystem::path temporary, unsigned mode)
    : target(std::move(target)), temporary(make_folder_for(this->target, std::move(temporary))),
      file(this->temporary, O_WRONLY | O_CREAT | O_TRUNC, mode)
{
}

PendingFile::~PendingFile()
{
    std::error_code ignored;
    if (!temporary.empty())
        std::filesystem::remove(temporary, ignored);
}

void PendingFile::put_in_place()
{
    file.flush();
    std::filesystem::rename(temporary, target);
    temporary.clear();
    keep_name();
}

bool PendingFile::put_in_place_if_free()
{
    if (!vellamor::put_in_place_if_free(temporary, target))
        return false;
    temporary.clear();
    return true;
}

void PendingFile::keep_name() const
{
    flush_name(target);
}

void write_file_atomic(const std::filesystem::path& path, std::string_view bytes, unsigned mode)
{
    PendingFile file(path, {}, mode);
    file.write(bytes);
    file.put_in_place();
}

std::string fitting_file_name(std::string_view stem, std::string_view ending)
{
    constexpr std::size_t LONGEST_NAME = 255;
    const std::size_t room = LONGEST_NAME - std::min(ending.size(), LONGEST_NAME);
    std::size_t characters = stem.size();
    if (characters > room) {
        characters = room;
        while (text::first_characters(stem, characters).size() > room)
            --characters;
    }
    return fmt::format("{}{}", text::trim(text::first_characters(stem, characters)), ending);
}

std::filesystem::path write_new_file(const std::filesystem::path& folder, std::string_view stem,
                                     std::string_view ending, std::string_view bytes)
{
    while (true) {
        const TakenName name(folder, stem, "", {ending});
        PendingFile file(name.file(ending), name.hidden_file(ending));
        file.write(bytes);
        if (file.put_in_place_if_free())
            return name.file(ending);
    }
}

}
