#include "privacy/detector/read_text.h"

#include "core/text.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

namespace vellamor::privacy
{

namespace
{

// Draws a key around the digit before it: "6️⃣0️⃣0️⃣".
constexpr char32_t KEYCAP = 0x20E3;

struct Named {
    std::string_view name;
    char32_t character;
};

// "aacute" is the letter and its accent.
std::u32string named_character(std::string_view name)
{
    static constexpr Named SIGNS[] = {{"nbsp", 0xA0},   {"shy", 0xAD},    {"amp", U'&'},   {"commat", U'@'},
                                      {"period", U'.'}, {"lowbar", U'_'}, {"plus", U'+'},  {"hyphen", U'-'},
                                      {"sol", U'/'},    {"colon", U':'},  {"comma", U','}, {"lpar", U'('},
                                      {"rpar", U')'},   {"quot", U'"'},   {"apos", U'\''}, {"lt", U'<'},
                                      {"gt", U'>'},     {"laquo", U'«'},  {"raquo", U'»'}, {"ordf", U'ª'},
                                      {"ordm", U'º'},   {"middot", U'·'}, {"ndash", U'–'}};
    static constexpr Named ACCENTS[] = {{"acute", 0x301}, {"grave", 0x300}, {"uml", 0x308},  {"tilde", 0x303},
                                        {"circ", 0x302},  {"cedil", 0x327}, {"caron", 0x30C}};
    for (const auto& [sign, character] : SIGNS)
        if (name == sign)
            return {character};
    for (const auto& [accent, character] : ACCENTS)
        if (name.size() == accent.size() + 1 && name.ends_with(accent))
            return {static_cast<char32_t>(name[0]), character};
    return {};
}

// "64" and "x40" are "@".
std::u32string numbered_character(std::string_view number)
{
    const bool is_hexadecimal = number.starts_with('x') || number.starts_with('X');
    number.remove_prefix(is_hexadecimal);
    std::uint32_t code = 0;
    const auto [end, error] =
        std::from_chars(number.data(), number.data() + number.size(), code, is_hexadecimal ? 16 : 10);
    if (error != std::errc() || end != number.data() + number.size() || !U_IS_UNICODE_CHAR(code))
        return {};
    return {static_cast<char32_t>(code)};
}

// What "&…;" stands for in a web page. Empty when it is nothing of the kind; else the text goes on at the
// end.
std::u32string referenced(std::string_view text, std::size_t start, std::size_t& end)
{
    constexpr std::size_t LONGEST = 10;
    const std::string_view reference = text.substr(start + 1, LONGEST);
    const std::string_view name = reference.substr(0, reference.find(';'));
    if (name.empty() || name.size() == reference.size())
        return {};
    std::u32string characters = name[0] == '#' ? numbered_character(name.substr(1)) : named_character(name);
    if (!characters.empty())
        end = start + 1 + name.size() + 1;
    return characters;
}

// "Ａ", "𝗔" and "ﬁ" are plain letters in another dress. Empty when the character has none.
std::u32string undressed(char32_t character)
{
    const auto code = static_cast<UChar32>(character);
    const int dress = u_getIntPropertyValue(code, UCHAR_DECOMPOSITION_TYPE);
    const bool is_ligature = 0xFB00 <= character && character <= 0xFB06;
    if (dress != U_DT_WIDE && dress != U_DT_FONT && !is_ligature)
        return {};
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* const forms = icu::Normalizer2::getNFKCInstance(status);
    icu::UnicodeString plain;
    if (U_FAILURE(status) || !forms->getDecomposition(code, plain))
        return {};
    std::string bytes;
    return text::to_characters(plain.toUTF8String(bytes));
}

// How many bytes only make what follows bold or the like.
std::size_t size_of_emphasis(std::string_view text)
{
    static const Pattern emphasis(
        R"( ^ (?: \*\*+ | </? (?: b | i | u | em | strong | mark | span | font ) (?: \s [^<>]* )? > ) )");
    constexpr std::size_t LONGEST = 120;
    const auto found = emphasis.find(text.substr(0, LONGEST));
    return found ? found->front().size() : 0;
}

// Most of a text is read as it is.
bool stands_for_itself(char byte)
{
    return (byte & 0x80) == 0 && byte != '&' && byte != '*' && byte != '<' && byte != '#' && byte != '_';
}

}

ReadText::ReadText(std::string_view source)
{
    text.reserve(source.size());
    origins.reserve(source.size());
    bool is_tag = false;
    char32_t last = 0;
    const auto add = [&](char32_t character, std::string_view bytes, const Span& origin) {
        // "#MaríaLópez", "consulta_MaríaLópez.mp4"
        is_tag = character == U'#' || character == U'_' || (is_tag && text::is_word_character(character));
        if (is_tag && text::is_upper_case(character) && text::is_letter(last) && !text::is_upper_case(last)) {
            text += ' ';
            origins.push_back(origin);
        }
        text += bytes;
        origins.insert(origins.end(), bytes.size(), origin);
        last = character;
    };
    for (std::size_t start = 0, end = 0; start < source.size(); start = end) {
        while (!is_tag && end < source.size() && stands_for_itself(source[end])) {
            origins.push_back({end, end + 1});
            ++end;
        }
        if (end > start) {
            text += source.substr(start, end - start);
            last = static_cast<unsigned char>(source[end - 1]);
            continue;
        }
        UChar32 code = 0;
        U8_NEXT_OR_FFFD(source.data(), end, source.size(), code);
        const auto character = static_cast<char32_t>(code);
        if (text::is_invisible(character) || character == KEYCAP) {
            if (!origins.empty())
                origins.back().end = end;
            continue;
        }
        if (character == U'*' || character == U'<')
            if (const std::size_t size = size_of_emphasis(source.substr(start))) {
                end = start + size;
                continue;
            }
        const std::u32string read = character == U'&'  ? referenced(source, start, end)
                                    : character > 0x7F ? undressed(character)
                                                       : std::u32string();
        if (read.empty())
            add(character, source.substr(start, end - start), {start, end});
        for (const char32_t plain : read)
            if (!text::is_invisible(plain))
                add(plain, text::from_characters({&plain, 1}), {start, end});
    }
}

}
