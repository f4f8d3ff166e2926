#include "library/matching.h"

#include "core/text.h"

#include <algorithm>

namespace vellamor::library
{

namespace
{

// From À to ÿ, where Spanish has the letters that aren't plain ones, each is two bytes that begin with this.
constexpr char LATIN = '\xC3';
// What they are compared as, for small ones and capitals in one order. A point stands for those that stay.
constexpr std::string_view PLAIN = "aaa.a...eeeeiiii..ooo.o..uuuu...";

constexpr std::size_t place_of(char second)
{
    return static_cast<unsigned char>(second) % PLAIN.size();
}

// Whether it holds no other characters than these and plain letters and digits.
bool is_latin(std::string_view run)
{
    constexpr std::size_t TIMES_OR_DIVIDED = 0x17;
    for (std::size_t at = 0; at < run.size(); ++at) {
        if (text::is_plain_letter_or_digit(run[at]))
            continue;
        if (run[at] != LATIN || ++at == run.size() || text::is_plain_letter_or_digit(run[at]) ||
            place_of(run[at]) == TIMES_OR_DIVIDED)
            return false;
    }
    return true;
}

void add_word(std::string& normal, std::string_view word)
{
    constexpr char SMALL = 0x20;
    constexpr char SHARP_S = '\x9F';
    if (!normal.empty())
        normal += ' ';
    for (std::size_t at = 0; at < word.size(); ++at) {
        const char byte = word[at];
        if (byte >= 'A' && byte <= 'Z') {
            normal += static_cast<char>(byte | SMALL);
        } else if (byte != LATIN) {
            normal += byte;
        } else if (const char second = word[++at]; PLAIN[place_of(second)] != '.') {
            normal += PLAIN[place_of(second)];
        } else {
            normal += LATIN;
            normal += second == SHARP_S ? second : static_cast<char>(second | SMALL);
        }
    }
}

}

std::string lower_words(std::string_view text)
{
    std::string normal;
    normal.reserve(text.size());
    // Where there are other characters than Spanish has, the tables of all scripts are asked, which takes
    // time.
    const auto belongs = [](char byte) {
        return text::is_plain_letter_or_digit(byte) || static_cast<unsigned char>(byte) >= 0x80;
    };
    for (auto start = text.begin(); start != text.end();) {
        start = std::find_if(start, text.end(), belongs);
        const auto end = std::find_if_not(start, text.end(), belongs);
        const std::string_view run(start, end);
        start = end;
        if (run.empty())
            continue;
        if (is_latin(run)) {
            add_word(normal, run);
        } else {
            const std::string small = text::lower(run);
            for (const std::string_view word : text::words(small))
                add_word(normal, word);
        }
    }
    return normal;
}

std::string single_blanks(std::string_view text)
{
    return text::join(text::split_white_space(text), " ");
}

}
