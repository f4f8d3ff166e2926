#include "privacy/detector/words.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

char32_t plain_latin(char32_t character)
{
    static constexpr struct {
        std::u32string_view letters;
        char32_t folded;
    } table[] = {{U"ÀÁÂÄàáâä", U'a'}, {U"Çç", U'c'},       {U"ÈÉÊËèéêë", U'e'}, {U"ÌÍÎÏìíîï", U'i'},
                 {U"Ññ", U'n'},       {U"ÒÓÔÖòóôö", U'o'}, {U"ÙÚÛÜùúûü", U'u'}};

    if (U'A' <= character && character <= U'Z')
        return character - U'A' + U'a';
    for (const auto& [letters, folded] : table)
        if (letters.find(character) != std::u32string_view::npos)
            return folded;
    return character;
}

}

std::string plain_latin(std::string_view text)
{
    if (std::ranges::all_of(text, [](char byte) { return (byte & 0x80) == 0; })) {
        std::string folded(text);
        for (char& byte : folded)
            byte += 'A' <= byte && byte <= 'Z' ? 'a' - 'A' : 0;
        return folded;
    }
    std::u32string characters = text::to_characters(text);
    for (char32_t& character : characters)
        character = plain_latin(character);
    return text::from_characters(characters);
}

WordList::WordList(std::string_view list)
{
    for (const std::string_view word : text::split_white_space(list))
        words.emplace(word);
}

}
