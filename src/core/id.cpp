#include "core/id.h"

#include "core/error.h"
#include "core/hash.h"
#include "core/text.h"

#include <openssl/rand.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <mutex>

namespace vellamor
{

namespace
{

template <std::size_t size>
std::array<unsigned char, size> random_bytes()
{
    std::array<unsigned char, size> bytes;
    if (RAND_bytes(bytes.data(), size) != 1)
        throw AppError::internal("no hay números aleatorios");
    return bytes;
}

// Milliseconds since 1970 above twelve bits of a counter.
std::uint64_t next_tick()
{
    static std::mutex mutex;
    static std::uint64_t last = 0;
    const auto now = std::chrono::duration_cast<std::chrono::milliseconds>(
        std::chrono::system_clock::now().time_since_epoch());
    const std::lock_guard lock(mutex);
    last = std::max(last + 1, static_cast<std::uint64_t>(now.count()) << 12);
    return last;
}

}

std::string new_id()
{
    auto bytes = random_bytes<16>();
    const std::uint64_t tick = next_tick();
    for (int index = 0; index < 6; ++index)
        bytes[index] = static_cast<unsigned char>(tick >> (52 - 8 * index));
    bytes[6] = static_cast<unsigned char>(0x70 | ((tick >> 8) & 0x0f));
    bytes[7] = static_cast<unsigned char>(tick);
    bytes[8] = static_cast<unsigned char>(0x80 | (bytes[8] & 0x3f));
    std::string text = to_hex(bytes);
    for (const std::size_t at : {20, 16, 12, 8})
        text.insert(at, "-");
    return text;
}

std::string random_hex(std::size_t bytes)
{
    std::string text;
    while (text.size() < bytes * 2)
        text += to_hex(random_bytes<16>());
    text.resize(bytes * 2);
    return text;
}

const std::string& as_path_part(const std::string& id)
{
    if (!text::is_plain_name(id, "-_"))
        throw AppError::invalid_input("El identificador no es válido.");
    return id;
}

}
