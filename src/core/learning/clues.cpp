#include "core/learning/clues.h"

#include "core/text.h"

#include <bit>

namespace vellamor::learning
{

Weights::Weights(std::string_view lines) : table(std::bit_ceil(lines.size() / 8 + 2))
{
    for (const std::string_view line : text::split(lines, '\n')) {
        const auto parts = text::split(line, ' ');
        if (parts.size() != 5)
            continue;
        const std::uint64_t hash =
            hash_of(parts[0][0], hash_of(parts[1]), hash_of(parts[2]), hash_of(parts[3]));
        table[place_of(hash)] = {hash_of_entry(hash), text::to_number<float>(parts[4]).value_or(0)};
    }
}

}
