/*
 * Splits Spanish UTF-8 text into words, sentences and statements, counts syllables and looks
 * phrases up by whole words. SentenceReader decodes the text, walks once from mark to mark and
 * yields places counted in characters. sentences() and statements() run it with different rules
 * for small letters and hand its places, in order, to TextParts, which cuts the same pieces out of
 * the original bytes. PhraseSearch compares a folded text with a folded phrase and leads each hit
 * back to the text as given.
 */
#include "domain/spanish/prose.h"

#include "core/text.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <set>

namespace vellamor::prose
{

namespace
{

constexpr std::size_t MOST_DIGITS = 6;

// A stop behind one of these ends no sentence.
constexpr std::u32string_view ABBREVIATIONS[] = {
    U"dr",   U"dra",   U"sr",  U"sra", U"srta", U"d",  U"dña", U"prof", U"profa", U"ej",
    U"p",    U"vs",    U"al",  U"fig", U"figs", U"n",  U"núm", U"num",  U"pág",   U"pag",
    U"págs", U"aprox", U"máx", U"mín", U"tel",  U"ud", U"uds", U"art",  U"cap",   U"ed",
    U"vol",  U"cf",    U"i",   U"e",   U"st",   U"mr", U"mrs"};
// Behind one of these it does where another sentence begins: "100 ml. No lo guardes", "5 mg. 3 veces al día".
constexpr std::u32string_view SHORT_UNITS[] = {U"mg", U"ml", U"kg", U"g", U"mcg", U"cm", U"mm", U"min", U"h"};
// Kept apart from the abbreviations because its stop may end a sentence before a capital, yet not
// before a digit or a small letter, not even for statements().
constexpr std::u32string_view AND_SO_ON = U"etc";
// Things that a letter tells apart, which is nobody's initial: "No dejes la vitamina D. Luego, agua."
constexpr std::u32string_view KINDS[] = {U"vitamina", U"vitaminas", U"hepatitis", U"grupo",
                                         U"tipo",     U"gripe",     U"factor",    U"vitamin"};

// One character becomes exactly one, so a lowered word is as long as the written one. ends_at()
// and stop_may_end() count back by that length.
char32_t lower(char32_t character)
{
    return static_cast<char32_t>(u_tolower(static_cast<UChar32>(character)));
}

char32_t fold(char32_t character)
{
    // Both rows must have the same length and order, since the place found in one is read from the
    // other: "É" is made small, found at place 1 and becomes "e".
    constexpr std::u32string_view ACCENTED = U"áéíóúü";
    constexpr std::u32string_view PLAIN = U"aeiouu";
    const char32_t small = lower(character);
    const std::size_t accented = ACCENTED.find(small);
    return accented == ACCENTED.npos ? small : PLAIN[accented];
}

// The one letter that becomes two characters when it is made small.
constexpr char32_t DOTTED_I = U'İ';
// Behind the vowel that has them.
constexpr char32_t ACUTE = 0x301;
constexpr char32_t DIAERESIS = 0x308;

// Text that was copied from a page or a document has them inside its words: places where a word may be
// divided, and accents that stand behind their letter.
bool is_part_of_letter(char32_t character)
{
    return character >= 0x80 && (text::is_mark(character) || text::is_invisible(character));
}

// Without the places where a word may be divided, and with one kind of blank.
std::u32string fold(std::u32string_view characters, std::vector<std::size_t>* origins = nullptr)
{
    std::u32string folded;
    folded.reserve(characters.size());
    // Turns true at the first character that is dropped or doubled, and only if origins are asked
    // for. Until then folded and original places are equal, so nothing is recorded; the places
    // passed so far are filled in at that moment.
    bool is_shifted = false;
    for (std::size_t place = 0; place < characters.size(); ++place) {
        const char32_t character = characters[place];
        const bool is_plain = character < 0x80;
        const bool is_left_out =
            !is_plain && (character == ACUTE || character == DIAERESIS || text::is_invisible(character));
        if (origins && !is_shifted && (is_left_out || character == DOTTED_I)) {
            is_shifted = true;
            for (std::size_t before = 0; before < place; ++before)
                origins->push_back(before);
        }
        if (is_left_out)
            continue;
        // Both characters that come out lead back to the same original: "İs" is folded to three
        // characters with the origins 0, 0 and 1.
        if (character == DOTTED_I) {
            folded += U"i\u0307";
            if (origins)
                origins->push_back(place);
        } else {
            // Blanks beyond ASCII, such as the no-break space, become a plain one. A tab or a line
            // break stays as it is, so a phrase with a blank isn't found across a line's end.
            folded += !is_plain && text::is_white_space(character) ? U' ' : fold(character);
        }
        if (is_shifted)
            origins->push_back(place);
    }
    return folded;
}

bool is_small(char32_t character)
{
    return u_isULowercase(static_cast<UChar32>(character));
}

bool is_vowel(char32_t character)
{
    return std::u32string_view(U"aeiouáéíóúü").find(character) != std::u32string_view::npos;
}

// Tells whether two vowels side by side belong to two syllables. Two strong ones do, as in
// "poeta", and so does a weak one with an acute accent beside another, as in "día". "ü" isn't
// among the stressed, which leaves "üi" in "pingüino" together.
bool is_hiatus(char32_t first, char32_t second)
{
    const auto is_one_of = [](char32_t character, std::u32string_view letters) {
        return letters.find(character) != std::u32string_view::npos;
    };
    constexpr std::u32string_view STRONG = U"aeoáéó";
    constexpr std::u32string_view STRESSED = U"íú";
    return (is_one_of(first, STRONG) && is_one_of(second, STRONG)) || is_one_of(first, STRESSED) ||
           is_one_of(second, STRESSED);
}

// Leaves the vowels that are heard and writes those that "y" stands for as such.
std::u32string as_spoken(std::u32string_view word)
{
    std::u32string spoken;
    for (std::size_t place = 0; place < word.size(); ++place) {
        // Neighbours are read from the written word and not from `spoken`, where a silent "u" is
        // already gone. Zero stands for no neighbour and is no vowel.
        const char32_t before = place > 0 ? word[place - 1] : U'\0';
        const char32_t after = place + 1 < word.size() ? word[place + 1] : U'\0';
        const bool is_silent =
            word[place] == U'u' &&
            (before == U'q' ||
             (before == U'g' && std::u32string_view(U"eiéí").find(after) != std::u32string_view::npos));
        if (is_silent)
            continue;
        // "buey" becomes "buei" and "y" alone becomes "i". Before a vowel, as in "yodo", or at the
        // start of a longer word it stays.
        const bool is_y_as_vowel = word[place] == U'y' && !is_vowel(after) && (place > 0 || word.size() == 1);
        spoken += is_y_as_vowel ? U'i' : word[place];
    }
    return spoken;
}

// What stands higher than its line: the number of a note, or an exponent.
bool is_raised_digit(char32_t character)
{
    return std::u32string_view(U"⁰¹²³⁴⁵⁶⁷⁸⁹").find(character) != std::u32string_view::npos;
}

// What begins with a small letter behind a stop.
enum class SmallBeginning { GOES_ON, IS_NEW };

// Walks through the text once. `start` is where the open piece begins: a mark that ends nothing
// leaves it alone, so the piece grows on to the next mark. The result is moved out at the end, so
// a reader serves for one call of read().
class SentenceReader
{
public:
    SentenceReader(std::string_view text, SmallBeginning small)
        : characters(text::to_characters(text)), small(small)
    {
    }

    std::vector<Place> read()
    {
        constexpr std::u32string_view ENDS = U"\n.?!…";
        constexpr std::u32string_view CLOSING = U"!\"').?]»…”’";
        std::size_t position = 0;
        while ((position = characters.find_first_of(ENDS, position)) != characters.npos) {
            const std::size_t mark = position;
            if (characters[mark] == U'\n') {
                add(mark);
                start = position = mark + 1;
                continue;
            }
            // Marks in a row count as one, judged by the first: for "..." the search goes on
            // behind the third stop.
            position = std::min(characters.find_first_not_of(CLOSING, mark + 1), characters.size());
            std::size_t end = behind_references(mark, position);
            while (is_emoji_at(end))
                ++end;
            if (ends_at(mark, end)) {
                add(end);
                start = position = end;
            }
        }
        add(characters.size());
        return std::move(found);
    }

private:
    // Inside an address or a code something goes on at once: "watch?v=", "HOSPITAL.CAT", "3.B".
    bool goes_on_at(std::size_t place) const
    {
        return place < characters.size() && !text::is_white_space(characters[place]) &&
               (characters[place] < 0x80 || text::is_word_character(characters[place]));
    }

    // "Lávate.👍 Sécate"
    bool is_emoji_at(std::size_t place) const
    {
        // What opens the next sentence must not be swallowed by this one. Any other character
        // beyond ASCII that is neither blank nor part of a word passes for an emoji.
        constexpr std::u32string_view OPENING = U"¿¡«“‘–—";
        return place < characters.size() && !text::is_white_space(characters[place]) && !goes_on_at(place) &&
               OPENING.find(characters[place]) == OPENING.npos;
    }

    // "Mejoró.12 Luego", "Mejoró.¹,² Luego", "Mejoró.[3] Luego": the numbers belong to what they stand
    // behind.
    std::size_t behind_references(std::size_t mark, std::size_t end) const
    {
        constexpr std::u32string_view BETWEEN = U",-–[]()";
        if (mark > 0 && text::is_digit(characters[mark - 1]))
            return end;
        std::size_t behind = end;
        bool has_digits = false;
        while (behind < characters.size() &&
               (text::is_digit(characters[behind]) || is_raised_digit(characters[behind]) ||
                BETWEEN.find(characters[behind]) != BETWEEN.npos))
            has_digits |= text::is_word_character(characters[behind++]);
        // Commas and brackets alone are no reference. In "Mejoró.12,13 Bajó" the mark is at 6 and
        // this returns 12, the place of the blank. In "Mejoró.12a" a letter goes on at once, and
        // the old end is kept.
        return has_digits && !goes_on_at(behind) ? behind : end;
    }

    bool ends_at(std::size_t mark, std::size_t end) const
    {
        constexpr std::u32string_view GOING_ON = U",;:";
        if (goes_on_at(end))
            return false;
        const auto next = std::find_if_not(characters.begin() + static_cast<std::ptrdiff_t>(end),
                                           characters.end(), text::is_white_space);
        // "Es sano, ¿eh? , pero engorda."
        if (characters[mark] == U'!' || characters[mark] == U'?')
            return next == characters.end() || GOING_ON.find(*next) == GOING_ON.npos;
        const std::u32string word = characters[mark] == U'.' ? word_before(mark) : U"";
        if (characters[mark] == U'.' && !stop_may_end(mark, word))
            return false;
        if (next == characters.end())
            return true;
        const bool is_unit = is_one_of(word, SHORT_UNITS);
        // "5 mg. 3 veces" goes on, but "Mejoró. 3 días" is divided.
        if (text::is_digit(*next))
            return !is_unit && word != AND_SO_ON;
        // A capital or an opening mark begins a sentence. A small letter does so only for
        // statements(), and not behind the second half of "EE. UU.", where `mark - word.size()` is
        // the place of "UU".
        return !is_small(*next) || (small == SmallBeginning::IS_NEW && word != AND_SO_ON &&
                                    !is_doubled_initial(mark - word.size()));
    }

    template <std::size_t count>
    static bool is_one_of(const std::u32string& word, const std::u32string_view (&words)[count])
    {
        return std::ranges::find(words, word) != std::end(words);
    }

    // In small letters.
    std::u32string word_before(std::size_t end) const
    {
        // Stops at `start`, so that nothing of the piece before is taken for part of this word.
        std::size_t first = end;
        while (first > start && text::is_letter(characters[first - 1]))
            --first;
        std::u32string word = characters.substr(first, end - first);
        std::ranges::transform(word, word.begin(), lower);
        return word;
    }

    bool stop_may_end(std::size_t stop, const std::u32string& word) const
    {
        const std::size_t first = stop - word.size();
        // This goes before the test for initials, which would keep "vitamina D." open. `first - 1`
        // steps over the one character between the two words.
        if (word.size() == 1 && first > start && is_one_of(word_before(first - 1), KINDS))
            return true;
        const bool is_initial = word.size() == 1 && text::is_upper_case(characters[first]);
        // Meant for the first stop of "EE. UU.": two places behind it the second pair begins. The
        // second stop has no such pair behind it, so the sentence may end there.
        const bool is_doubled = is_doubled_initial(first) && is_doubled_initial(stop + 2);
        // "e.g."
        const bool is_example = word == U"g" && first > start + 1 && characters[first - 1] == U'.' &&
                                lower(characters[first - 2]) == U'e';
        return !is_initial && !is_doubled && !is_example && !numbers_item(stop) &&
               !is_one_of(word, ABBREVIATIONS);
    }

    // As in "EE. UU." and "CC. AA.".
    bool is_doubled_initial(std::size_t place) const
    {
        // The bound comes first, since a caller may ask for a place behind the text's end.
        return place + 2 < characters.size() && text::is_upper_case(characters[place]) &&
               characters[place + 1] == characters[place] && characters[place + 2] == U'.';
    }

    // "1. Lávate las manos": the number of a list's item begins it.
    bool numbers_item(std::size_t stop) const
    {
        // Stops between the digits count too: "3.1" has a length of three. In "En 2024. Luego" the
        // piece begins with a letter, so its number isn't taken for an item's.
        constexpr std::size_t LONGEST_NUMBER = 5;
        const auto begin = characters.begin() + static_cast<std::ptrdiff_t>(start);
        const auto end = characters.begin() + static_cast<std::ptrdiff_t>(stop);
        const auto first = std::find_if_not(begin, end, text::is_white_space);
        const auto length = static_cast<std::size_t>(end - first);
        return (length == 1 && text::is_letter(*first)) ||
               (length > 0 && length <= LONGEST_NUMBER && std::all_of(first, end, [](char32_t character) {
                    return text::is_digit(character) || character == U'.';
                }));
    }

    void add(std::size_t end)
    {
        std::size_t first = start;
        while (first < end && text::is_white_space(characters[first]))
            ++first;
        while (end > first && text::is_white_space(characters[end - 1]))
            --end;
        const std::u32string_view piece = std::u32string_view(characters).substr(first, end - first);
        if (std::ranges::any_of(piece, text::is_word_character))
            found.push_back({first, end});
    }

    const std::u32string characters;
    const SmallBeginning small;
    std::size_t start = 0;
    std::vector<Place> found;
};

// The parts of a text at places that follow each other.
class TextParts
{
public:
    explicit TextParts(std::string_view text) : rest(text) {}

    // Places must come in rising order without overlap, because skip() subtracts unsigned numbers
    // and can't go back. The part is a view, so the text must outlive it.
    std::string_view next(const Place& place)
    {
        skip(place.start);
        const std::string_view part = text::first_characters(rest, place.end - place.start);
        skip(place.end);
        return part;
    }

private:
    void skip(std::size_t to)
    {
        rest.remove_prefix(text::first_characters(rest, to - at).size());
        at = to;
    }

    std::string_view rest;
    std::size_t at = 0;
};

// Without the number of a list's item.
std::string_view without_number(std::string_view sentence)
{
    // The sentence must not begin with a blank, or `end - 1` would lie before it;
    // SentenceReader::add() has trimmed it.
    const std::size_t end = sentence.find_first_of(" \t");
    if (end == sentence.npos || sentence[end - 1] != '.')
        return sentence;
    const std::u32string number = text::to_characters(sentence.substr(0, end - 1));
    // "a. Entra." loses its letter, while "p. 12" keeps it as an abbreviation and "J. García" as a
    // capital.
    const bool is_letter = number.size() == 1 && is_small(number[0]) &&
                           std::ranges::find(ABBREVIATIONS, number) == std::end(ABBREVIATIONS);
    const bool is_number = number.find_first_not_of(U"0123456789.") == number.npos;
    return is_letter || is_number ? text::trim(sentence.substr(end)) : sentence;
}

}

std::string lower_plain_vowels(std::string_view text)
{
    return text::from_characters(fold(text::to_characters(text)));
}

void clean_list(std::vector<std::string>& texts)
{
    // Holds the folded forms. Of "Árbol" and " arbol " the first stays, trimmed but in its own
    // spelling.
    std::set<std::string> seen;
    std::erase_if(texts, [&](std::string& text) {
        text = std::string(text::trim(text));
        return text.empty() || !seen.insert(lower_plain_vowels(text)).second;
    });
}

std::vector<std::string_view> words(std::string_view text)
{
    // Most letters need no table of all scripts.
    const auto is_plain = [](char byte) {
        return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z') || (byte >= '0' && byte <= '9');
    };
    std::vector<std::string_view> found;
    const auto length = static_cast<std::int32_t>(text.size());
    // Minus one means that no word is open. `end` lies behind its last letter, digit or mark, so
    // "2024." is given back without the stop.
    std::int32_t start = -1;
    std::int32_t end = 0;
    const auto finish = [&] {
        if (start >= 0)
            found.push_back(
                text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start)));
        start = -1;
    };
    for (std::int32_t position = 0; position < length;) {
        const std::int32_t before = position;
        UChar32 next = 0;
        U8_NEXT(text.data(), position, length, next);
        const auto character = static_cast<char32_t>(next);
        // Such a character neither joins the word yet nor closes it. In "3,5" the comma waits and
        // the 5 takes it in; in "3, mg" the blank closes the word as "3".
        const bool goes_on = start >= 0 && (character == '\'' ||
                                            ((character == '.' || character == ',') &&
                                             text::is_digit(static_cast<unsigned char>(text[before - 1]))));
        // U8_NEXT gives a negative number for broken UTF-8, which closes the word. A mark counts
        // only directly behind what the word already has, so it can't begin one.
        if (next >= 0 && (text::is_word_character(character) ||
                          (start >= 0 && end == before && is_part_of_letter(character)))) {
            if (start < 0)
                start = before;
            while (position < length && is_plain(text[position]))
                ++position;
            end = position;
        } else if (!goes_on) {
            finish();
        }
    }
    finish();
    return found;
}

std::vector<Sentence> sentences(std::string_view text)
{
    std::vector<Sentence> found;
    TextParts parts(text);
    for (const Place& place : SentenceReader(text, SmallBeginning::GOES_ON).read())
        found.push_back({std::string(parts.next(place)), place});
    return found;
}

// The views point into `text`, which must outlive them. The item's number goes before letters are
// counted, so "1. A." is left with one and dropped.
std::vector<std::string_view> statements(std::string_view text)
{
    constexpr std::size_t FEWEST_LETTERS = 2;
    std::vector<std::string_view> found;
    TextParts parts(text);
    for (const Place& place : SentenceReader(text, SmallBeginning::IS_NEW).read()) {
        const std::string_view statement = without_number(parts.next(place));
        std::size_t letters = 0;
        for (const std::string_view word : text::words(statement))
            letters += text::length(word);
        if (letters >= FEWEST_LETTERS)
            found.push_back(statement);
    }
    return found;
}

std::size_t syllables(std::string_view word)
{
    std::u32string letters;
    for (const char32_t character : text::to_characters(word))
        if (text::is_word_character(character))
            letters += lower(character);
    if (letters.empty())
        return 0;
    // A word with a digit is measured by its digits alone: "B12" gives 2.
    if (const auto digits = static_cast<std::size_t>(std::ranges::count_if(letters, text::is_digit));
        digits > 0)
        return std::min(digits, MOST_DIGITS);

    // Counts a vowel if none stands before it or if a hiatus parts the two. "poeta" gives o, e and
    // a, thus 3; in "canción" the "ó" joins the "i", thus 2.
    std::size_t count = 0;
    char32_t before = U'\0';
    for (const char32_t character : as_spoken(letters)) {
        if (is_vowel(character) && (!is_vowel(before) || is_hiatus(before, character)))
            ++count;
        before = character;
    }
    return std::max<std::size_t>(count, 1);
}

// fold() fills `origins` while `folded` is initialised, so the class must declare `characters`
// first, then `origins`, then `folded`.
PhraseSearch::PhraseSearch(std::string_view text)
    : characters(text::to_characters(text)), folded(fold(characters, &origins))
{
}

std::vector<Place> PhraseSearch::find(std::string_view phrase) const
{
    const std::u32string wanted = fold(text::to_characters(text::trim(phrase)));
    std::vector<Place> places;
    // An empty phrase would match between two blanks, and the search would stay there for ever.
    if (wanted.empty())
        return places;
    const auto original = [&](std::size_t place) { return origins.empty() ? place : origins[place]; };
    for (std::size_t place = 0; (place = folded.find(wanted, place)) != folded.npos;) {
        const std::size_t end = place + wanted.size();
        const bool is_whole = (place == 0 || !text::is_word_character(folded[place - 1])) &&
                              (end == folded.size() || !text::is_word_character(folded[end]));
        // The last character is led back and not `end`, which may have no entry. With a soft
        // hyphen inside "es seguro", `end` is 9, the last letter comes from 9 and the place ends
        // at 10.
        if (is_whole)
            places.push_back({original(place), original(end - 1) + 1});
        // Going on behind a whole hit keeps places from overlapping.
        place = is_whole ? end : place + 1;
    }
    return places;
}

std::string PhraseSearch::excerpt(const Place& place) const
{
    return text::from_characters(
        std::u32string_view(characters).substr(place.start, place.end - place.start));
}

}
