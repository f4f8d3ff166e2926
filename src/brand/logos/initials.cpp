#include "brand/logos/initials.h"

#include "core/error.h"
#include "core/text.h"

#include <algorithm>

namespace vellamor::brand
{

namespace
{

// What people put before and between their names.
constexpr std::string_view NO_NAMES[] = {"dr",  "dra", "prof", "profa", "d",  "dña", "de",
                                         "del", "la",  "las",  "los",   "el", "y",   "e"};

}

std::string initials_of(std::string_view name)
{
    constexpr int MOST = 2;
    std::string initials;
    int count = 0;
    for (const std::string_view word : text::words(name)) {
        if (std::ranges::find(NO_NAMES, text::lower(word)) != std::end(NO_NAMES))
            continue;
        initials += text::upper(text::first_characters(word, 1));
        if (++count == MOST)
            break;
    }
    return initials;
}

std::string checked_initials(std::string_view initials)
{
    const std::u32string characters = text::to_characters(text::trim(initials));
    if (characters.empty() || characters.size() > 3)
        throw AppError::invalid_input("El monograma necesita entre una y tres letras o cifras.");
    if (!std::ranges::all_of(characters, [](char32_t character) {
            return text::is_word_character(character) || character == U'&' || character == U'+';
        }))
        throw AppError::invalid_input("El monograma solo admite letras, cifras y los signos & y +.");
    return text::from_characters(characters);
}

}
