#pragma once

#include "core/files.h"

#include <memory>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>

namespace vellamor
{

std::string to_hex(std::span<const unsigned char> bytes);

// SHA-256 of data that arrives in pieces, as 64 lower-case hexadecimal digits.
class Sha256
{
public:
    Sha256();
    ~Sha256();
    void add(std::string_view bytes);
    std::string digest();

private:
    struct State;
    std::unique_ptr<State> state;
};

std::string sha256(std::string_view bytes);
std::string sha384(std::string_view bytes);
// HMAC with SHA-256: only who has the key can make it.
std::string hmac_sha256(std::string_view key, std::string_view message);
// Ends with AppError::cancelled() as soon as a stop is asked for: a film can be large.
std::string sha256_file(const FileHandle& file, const std::stop_token& stop = {});

struct HashedCopy {
    std::int64_t size = 0;
    std::string sha256;
};

// Writes a new file with the contents of another, and makes the folders that are missing. Ends as above.
HashedCopy copy_hashed(const FileHandle& source, const std::filesystem::path& target,
                       const std::stop_token& stop = {});

}
