#include "core/hash.h"

#include "core/error.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <array>

namespace vellamor
{

std::string to_hex(std::span<const unsigned char> bytes)
{
    static constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    for (const unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

struct Sha256::State {
    std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context{EVP_MD_CTX_new(), EVP_MD_CTX_free};
};

Sha256::Sha256() : state(std::make_unique<State>())
{
    if (EVP_DigestInit_ex(state->context.get(), EVP_sha256(), nullptr) != 1)
        throw AppError::internal("SHA-256 no disponible");
}

Sha256::~Sha256() = default;

void Sha256::add(std::string_view bytes)
{
    EVP_DigestUpdate(state->context.get(), bytes.data(), bytes.size());
}

std::string Sha256::digest()
{
    std::array<unsigned char, 32> bytes;
    EVP_DigestFinal_ex(state->context.get(), bytes.data(), nullptr);
    return to_hex(bytes);
}

std::string sha256(std::string_view bytes)
{
    Sha256 hash;
    hash.add(bytes);
    return hash.digest();
}

std::string sha384(std::string_view bytes)
{
    std::array<unsigned char, 48> digest;
    if (EVP_Digest(bytes.data(), bytes.size(), digest.data(), nullptr, EVP_sha384(), nullptr) != 1)
        throw AppError::internal("SHA-384 no disponible");
    return to_hex(digest);
}

std::string hmac_sha256(std::string_view key, std::string_view message)
{
    std::array<unsigned char, 32> code;
    if (!HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()),
              reinterpret_cast<const unsigned char*>(message.data()), message.size(), code.data(), nullptr))
        throw AppError::internal("HMAC-SHA-256 no disponible");
    return to_hex(code);
}

std::string sha256_file(const FileHandle& file, const std::stop_token& stop)
{
    Sha256 hash;
    read_in_pieces(file, [&](std::string_view piece) {
        if (stop.stop_requested())
            throw AppError::cancelled();
        hash.add(piece);
    });
    return hash.digest();
}

HashedCopy copy_hashed(const FileHandle& source, const std::filesystem::path& target,
                       const std::stop_token& stop)
{
    std::filesystem::create_directories(target.parent_path());
    const FileHandle copy(target, O_WRONLY | O_CREAT | O_EXCL);
    HashedCopy result;
    Sha256 hash;
    read_in_pieces(source, [&](std::string_view piece) {
        if (stop.stop_requested())
            throw AppError::cancelled();
        copy.write(piece);
        hash.add(piece);
        result.size += static_cast<std::int64_t>(piece.size());
    });
    result.sha256 = hash.digest();
    return result;
}

}
