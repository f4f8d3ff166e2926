#include "core/base64.h"

#include "core/error.h"
#include "core/text.h"

#include <array>
#include <cstdint>

namespace vellamor
{

namespace
{

constexpr std::uint8_t INVALID = 0xFF;

constexpr std::array<std::uint8_t, 256> VALUES = [] {
    std::array<std::uint8_t, 256> values{};
    values.fill(INVALID);
    std::uint8_t value = 0;
    for (const char symbol :
         std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"))
        values[static_cast<unsigned char>(symbol)] = value++;
    return values;
}();

}

std::string decode_content(std::string_view content_b64, std::string_view refusal)
{
    const auto refuse = [&](std::string reason) {
        throw AppError::invalid_input(std::string(refusal)).with_detail(std::move(reason));
    };
    std::string_view symbols = text::trim(content_b64);
    if (symbols.size() % 4 != 0)
        refuse("base64: length");
    for (int padding = 0; padding < 2 && symbols.ends_with('='); ++padding)
        symbols.remove_suffix(1);

    std::string bytes;
    bytes.reserve(symbols.size() * 3 / 4);
    std::uint32_t collected = 0;
    int bits = 0;
    for (const char symbol : symbols) {
        const std::uint8_t value = VALUES[static_cast<unsigned char>(symbol)];
        if (value == INVALID)
            refuse("base64: symbol");
        collected = (collected << 6 | value) & 0xFFFF;
        bits += 6;
        if (bits >= 8) {
            bits -= 8;
            bytes += static_cast<char>(collected >> bits & 0xFF);
        }
    }
    if ((collected & ((1U << bits) - 1)) != 0)
        refuse("base64: last symbol");
    return bytes;
}

}
