#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace vellamor
{

// An open file, closed with its owner.
class FileHandle
{
public:
    FileHandle(const std::filesystem::path& path, int flags, unsigned mode = 0666);
    // Takes over a descriptor that a system call has just given, or throws what errno tells of.
    static FileHandle take(int descriptor, const std::string& system_call);
    FileHandle(FileHandle&& other) noexcept;
    FileHandle& operator=(FileHandle&& other) noexcept;
    ~FileHandle();

    int get() const { return descriptor; }

    // Nothing when it is no file but a folder, a pipe or a device.
    std::optional<std::uint64_t> size() const;
    void seek(std::uint64_t position) const;
    // Up to the size asked for; an empty answer is the end of the file.
    std::size_t read(char* target, std::size_t size) const;
    void write(std::string_view bytes) const;
    // Returns once the contents are on the storage device.
    void flush() const;

private:
    explicit FileHandle(int descriptor) : descriptor(descriptor) {}

    int descriptor;
};

std::string read_file(const FileHandle& file);
std::string read_file(const std::filesystem::path& path);
void read_in_pieces(const FileHandle& file, const std::function<void(std::string_view)>& use);

// A file that is written piece by piece under a name of its own, and goes again unless it is put in its
// place. Readers see the old contents or all of the new ones. Makes the folders that are missing.
class PendingFile
{
public:
    // Without a temporary name it gets one that no other has.
    explicit PendingFile(std::filesystem::path target, std::filesystem::path temporary = {},
                         unsigned mode = 0666);
    ~PendingFile();
    PendingFile(const PendingFile&) = delete;
    PendingFile& operator=(const PendingFile&) = delete;

    void write(std::string_view bytes) const { file.write(bytes); }

    void put_in_place();
    // Says whether the name was free. What is there already stays.
    bool put_in_place_if_free();

private:
    void keep_name() const;

    const std::filesystem::path target;
    std::filesystem::path temporary;
    FileHandle file;
};

void write_file_atomic(const std::filesystem::path& path, std::string_view bytes, unsigned mode = 0666);
// Those that a kill has left in the folder. Only for one in which nobody writes.
void remove_pending_files(const std::filesystem::path& folder);

// The name without its end where both together are longer than a file system takes.
std::string fitting_file_name(std::string_view stem, std::string_view ending);
// Replaces nothing: where there is a "Guion.md", the new one becomes "Guion (2).md". Returns its path.
std::filesystem::path write_new_file(const std::filesystem::path& folder, std::string_view stem,
                                     std::string_view ending, std::string_view bytes);

}
