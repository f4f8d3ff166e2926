/*
 * Reads, cuts, searches and changes UTF-8 text with the help of ICU. Much of it walks through a
 * text with next_character(), which always moves on and turns bad bytes into U+FFFD, while
 * append() is the way back to bytes. Functions that cut a text return views into it, so the
 * caller's text must outlive them; those that change it return new strings. split(), has_phrase()
 * and is_plain_name() compare bytes and don't decode.
 */
#include "core/text.h"

#include "core/error.h"

#include <fmt/format.h>
#include <unicode/bytestream.h>
#include <unicode/casemap.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>

namespace vellamor::text
{

namespace
{

constexpr char32_t REPLACEMENT = 0xFFFD;

void require(UErrorCode status)
{
    // Warnings of ICU are negative codes and pass; errors are positive.
    if (U_FAILURE(status))
        throw AppError::internal(u_errorName(status));
}

// Moves the position past one character and returns it.
char32_t next_character(std::string_view text, std::size_t& position)
{
    // ICU counts in 32 bits with a sign, so a text has to stay below 2 GiB.
    const auto length = static_cast<std::int32_t>(text.size());
    auto at = static_cast<std::int32_t>(position);
    UChar32 character = 0;
    // Needs a position before the end. Moves at least one byte even over bad input, so the loops
    // built on it come to an end, and then sets a negative character.
    U8_NEXT(text.data(), at, length, character);
    position = static_cast<std::size_t>(at);
    return character < 0 ? REPLACEMENT : static_cast<char32_t>(character);
}

void append(std::string& text, char32_t character)
{
    char buffer[U8_MAX_LENGTH];
    std::int32_t length = 0;
    UBool failed = false;
    // Fails for what UTF-8 can't hold: surrogates such as U+D800, and values above U+10FFFF. The
    // three bytes below are REPLACEMENT in UTF-8.
    U8_APPEND(buffer, length, U8_MAX_LENGTH, static_cast<UChar32>(character), failed);
    if (failed)
        text += "\xEF\xBF\xBD";
    else
        text.append(buffer, length);
}

// Gives lower() and upper() their shared frame. The map writes through the sink straight into the
// result, which may come out longer or shorter than the source.
template <class Map>
std::string map_case(std::string_view text, Map map)
{
    std::string result;
    icu::StringByteSink<std::string> sink(&result);
    UErrorCode status = U_ZERO_ERROR;
    map(icu::StringPiece(text.data(), static_cast<std::int32_t>(text.size())), sink, status);
    require(status);
    return result;
}

}

// Of plain characters it is known without a look into the tables of all scripts.
bool is_white_space(char32_t character)
{
    if (character < 0x80)
        return character == U' ' || (character >= U'\t' && character <= U'\r');
    return u_isUWhiteSpace(static_cast<UChar32>(character));
}

bool is_letter(char32_t character)
{
    if (character < 0x80)
        return is_plain_letter_or_digit(static_cast<char>(character)) && !is_digit(character);
    return u_isUAlphabetic(static_cast<UChar32>(character));
}

bool is_upper_case(char32_t character)
{
    return u_isUUppercase(static_cast<UChar32>(character));
}

bool is_word_character(char32_t character)
{
    if (character < 0x80)
        return is_plain_letter_or_digit(static_cast<char>(character));
    // The mask takes in all kinds of numbers, such as "²" and "Ⅷ". A detached accent like U+0301
    // is neither letter nor number, so it parts a word.
    return is_letter(character) || (U_GET_GC_MASK(static_cast<UChar32>(character)) & U_GC_N_MASK) != 0;
}

bool is_mark(char32_t character)
{
    return character >= 0x80 && (U_GET_GC_MASK(static_cast<UChar32>(character)) & U_GC_M_MASK) != 0;
}

char32_t raised(char32_t character)
{
    // Both strings must keep the same order and length, as a place in one is used in the other.
    // The hyphen at 11 and the minus at 12 both lead to "⁻".
    constexpr std::u32string_view PLAIN = U"0123456789+-−=()n";
    constexpr std::u32string_view RAISED = U"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ⁿ";
    const std::size_t place = PLAIN.find(character);
    return place == PLAIN.npos ? character : RAISED[place];
}

bool is_plain_name(std::string_view text, std::string_view marks)
{
    // Marks are compared byte by byte, so they should be ASCII: of a longer character each byte
    // would be let through by itself.
    return !text.empty() && std::ranges::all_of(text, [&](char character) {
        return is_plain_letter_or_digit(character) || marks.find(character) != marks.npos;
    });
}

std::u32string to_characters(std::string_view text)
{
    std::u32string characters;
    characters.reserve(text.size());
    for (std::size_t position = 0; position < text.size();)
        characters += next_character(text, position);
    return characters;
}

std::string from_characters(std::u32string_view characters)
{
    std::string text;
    for (const char32_t character : characters)
        append(text, character);
    return text;
}

std::string valid_utf8(std::string_view bytes)
{
    std::string text;
    text.reserve(bytes.size());
    for (std::size_t position = 0; position < bytes.size();)
        append(text, next_character(bytes, position));
    return text;
}

// Counts code points: "año" has 4 bytes and length 3, or 4 when its tilde is a character of its
// own.
std::size_t length(std::string_view text)
{
    std::size_t count = 0;
    for (std::size_t position = 0; position < text.size(); ++count)
        next_character(text, position);
    return count;
}

std::string_view first_characters(std::string_view text, std::size_t count)
{
    std::size_t position = 0;
    // A count beyond the end gives the whole text. The cut falls between characters, never inside
    // one.
    while (count-- > 0 && position < text.size())
        next_character(text, position);
    return text.substr(0, position);
}

char32_t first_character(std::string_view text)
{
    std::size_t position = 0;
    // A text that begins with a zero byte gives the same answer as an empty one.
    return text.empty() ? U'\0' : next_character(text, position);
}

std::vector<std::string_view> runs_of(std::string_view text, const std::function<bool(char32_t)>& belongs)
{
    std::vector<std::string_view> runs;
    // While this is npos no run is open. With "a, b" and is_word_character the comma at 1 closes
    // the run "a"; the "b" at 3 is still open when the text ends, and is added after the loop.
    std::size_t start = std::string_view::npos;
    for (std::size_t position = 0; position < text.size();) {
        const std::size_t here = position;
        if (belongs(next_character(text, position))) {
            if (start == std::string_view::npos)
                start = here;
        } else if (start != std::string_view::npos) {
            runs.push_back(text.substr(start, here - start));
            start = std::string_view::npos;
        }
    }
    if (start != std::string_view::npos)
        runs.push_back(text.substr(start));
    return runs;
}

std::string_view trim(std::string_view text)
{
    std::size_t start = 0;
    // The reading position goes ahead, and start follows only over white space. With " a" start
    // stops at 1, though the "a" has been read too.
    for (std::size_t next = 0; start < text.size() && is_white_space(next_character(text, next));)
        start = next;
    text.remove_prefix(start);
    // From the end, so that nobody reads a whole book for the blank behind it.
    auto end = static_cast<std::int32_t>(text.size());
    // Here end follows over white space in the same way. Bad bytes give a negative character and
    // stay in the text.
    for (std::int32_t before = end; end > 0; end = before) {
        UChar32 character = 0;
        U8_PREV(text.data(), 0, before, character);
        if (character < 0 || !is_white_space(static_cast<char32_t>(character)))
            break;
    }
    return text.substr(0, static_cast<std::size_t>(end));
}

std::vector<std::string_view> split_white_space(std::string_view text)
{
    return runs_of(text, [](char32_t character) { return !is_white_space(character); });
}

std::vector<std::string_view> split(std::string_view text, char separator)
{
    std::vector<std::string_view> parts;
    // An ASCII separator never occurs inside a longer UTF-8 character, so bytes will do. Empty
    // parts are kept: "a,,b" gives three, and an empty text gives one.
    for (std::size_t end = text.find(separator); end != std::string_view::npos; end = text.find(separator)) {
        parts.push_back(text.substr(0, end));
        text.remove_prefix(end + 1);
    }
    parts.push_back(text);
    return parts;
}

std::string join(const std::vector<std::string_view>& parts, std::string_view separator)
{
    return fmt::format("{}", fmt::join(parts, separator));
}

bool has_phrase(std::string_view text, std::string_view phrase)
{
    // An empty phrase would be found at every place.
    if (phrase.empty())
        return false;
    // A hit within a word doesn't end the search: "cat" in "concat cat" fails at 3, behind an "n",
    // and succeeds at 7.
    for (std::size_t at = text.find(phrase); at != text.npos; at = text.find(phrase, at + 1)) {
        const std::size_t end = at + phrase.size();
        if ((at == 0 || text[at - 1] == ' ') && (end == text.size() || text[end] == ' '))
            return true;
    }
    return false;
}

std::vector<std::string_view> words(std::string_view text)
{
    return runs_of(text, is_word_character);
}

std::string lower(std::string_view text)
{
    return map_case(text, [](icu::StringPiece source, icu::ByteSink& sink, UErrorCode& status) {
        // The empty locale stands for rules of no particular language, so "I" becomes "i" on a
        // Turkish system too.
        icu::CaseMap::utf8ToLower("", 0, source, sink, nullptr, status);
    });
}

std::string upper(std::string_view text)
{
    return map_case(text, [](icu::StringPiece source, icu::ByteSink& sink, UErrorCode& status) {
        // One letter may become several: "ß" turns into "SS".
        icu::CaseMap::utf8ToUpper("", 0, source, sink, nullptr, status);
    });
}

std::string without_marks(std::string_view text)
{
    UErrorCode status = U_ZERO_ERROR;
    // The instance belongs to ICU and must not be deleted.
    const icu::Normalizer2* decomposition = icu::Normalizer2::getNFDInstance(status);
    require(status);
    std::string decomposed;
    icu::StringByteSink<std::string> sink(&decomposed);
    // Parts "ñ" into "n" and U+0303, so that the loop can drop the latter. Letters that have no
    // such parts, like "ø", stay as they are.
    decomposition->normalizeUTF8(0, {text.data(), static_cast<std::int32_t>(text.size())}, sink, nullptr,
                                 status);
    require(status);

    // What makes "≠" of "=" is no accent.
    constexpr char32_t STROKE = 0x338;
    std::string result;
    for (std::size_t position = 0; position < decomposed.size();) {
        const std::size_t start = position;
        const char32_t character = next_character(decomposed, position);
        if (!is_mark(character) || character == STROKE)
            result.append(decomposed, start, position - start);
    }
    return result;
}

bool is_invisible(char32_t character)
{
    const auto code = static_cast<UChar32>(character);
    // Soft hyphens and joiners are format characters. Variation selectors count as marks in
    // Unicode, so they need a question of their own.
    return character >= 0x80 &&
           (u_charType(code) == U_FORMAT_CHAR || u_hasBinaryProperty(code, UCHAR_VARIATION_SELECTOR));
}

std::string visible(std::string_view text)
{
    std::u32string characters = to_characters(text);
    std::erase_if(characters, is_invisible);
    return from_characters(characters);
}

}
