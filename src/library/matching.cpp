#include "library/matching.h"

#include "core/text.h"

namespace vellamor::library
{

std::string normalize(std::string_view text)
{
    constexpr std::u32string_view ACCENTED = U"àáâäèéêëìíîïòóôöùúûü";
    constexpr std::u32string_view PLAIN = U"aaaaeeeeiiiioooouuuu";
    std::u32string characters = text::to_characters(text::lower(text));
    for (char32_t& character : characters)
        if (const std::size_t place = ACCENTED.find(character); place != ACCENTED.npos)
            character = PLAIN[place];
    const std::string folded = text::from_characters(characters);
    return text::join(text::words(folded), " ");
}

std::string single_blanks(std::string_view text)
{
    return text::join(text::split_white_space(text), " ");
}

}
