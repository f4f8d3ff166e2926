#include "library/matching.h"

#include "core/text.h"

namespace vellamor::library
{

static std::string without_accents(std::string_view word)
{
    constexpr std::u32string_view ACCENTED = U"àáâäèéêëìíîïòóôöùúûü";
    constexpr std::u32string_view PLAIN = U"aaaaeeeeiiiioooouuuu";
    std::u32string characters = text::to_characters(word);
    for (char32_t& character : characters)
        if (const std::size_t place = ACCENTED.find(character); place != ACCENTED.npos)
            character = PLAIN[place];
    return text::from_characters(characters);
}

std::string normalize(std::string_view text)
{
    const std::string small = text::lower(text);
    std::string normal;
    normal.reserve(small.size());
    for (const std::string_view word : text::words(small)) {
        if (!normal.empty())
            normal += ' ';
        if (text::is_plain_name(word, ""))
            normal += word;
        else
            normal += without_accents(word);
    }
    return normal;
}

std::string single_blanks(std::string_view text)
{
    return text::join(text::split_white_space(text), " ");
}

}
