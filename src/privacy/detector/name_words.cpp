#include "privacy/detector/name_words.h"

#include "core/text.h"
#include "privacy/detector/surroundings.h"
#include "privacy/detector/word_lists.h"
#include "privacy/detector/words.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <array>
#include <bitset>
#include <unordered_map>

namespace vellamor::privacy
{

namespace
{

using Shape = NameWord::Shape;
using Link = NameWord::Link;

std::unordered_map<std::string_view, KnownWord> read_lists()
{
    std::unordered_map<std::string_view, KnownWord> known;
    for (const auto& [name, words] : word_list_files()) {
        if (name == "public_people" || name == "clues" || name == "kinds" || name == "ordinary" ||
            name == "phone_words")
            continue;
        for (const std::string_view word : text::split_white_space(words)) {
            KnownWord& entry = known[word];
            entry.is_given_name |= name == "given_names";
            entry.is_surname |= name == "surnames";
            entry.is_everyday |= name == "everyday_names";
            entry.is_no_name |= name == "no_names";
        }
    }
    return known;
}

KnownWord look_up(std::string_view word)
{
    static const auto known = read_lists();
    // Most words are in none of the lists.
    constexpr std::size_t PLACES = 1 << 17;
    const auto place_of = [](std::string_view word) { return std::hash<std::string_view>()(word) % PLACES; };
    static const std::bitset<PLACES> may_be_known = [&] {
        std::bitset<PLACES> places;
        for (const auto& [name, entry] : known)
            places.set(place_of(name));
        return places;
    }();
    if (!may_be_known.test(place_of(word)))
        return {};
    const auto entry = known.find(word);
    return entry == known.end() ? KnownWord() : entry->second;
}

bool is_ordinary(std::string_view word)
{
    static const auto words = [] {
        const auto file = std::ranges::find(word_list_files(), "ordinary", &WordListFile::name);
        const auto all = text::split(file->words, '\n');
        return std::unordered_set<std::string_view>(all.begin(), all.end());
    }();
    return words.contains(word);
}

// Most given names come in pairs, of which the list has one: "Casimiro", "Casimira".
bool is_other_of_pair(std::string_view word)
{
    if (word.size() < 5 || (!word.ends_with('a') && !word.ends_with('o')))
        return false;
    std::string other(word);
    other.back() = word.ends_with('a') ? 'o' : 'a';
    const KnownWord known = look_up(other);
    return known.is_given_name && !known.is_everyday;
}

// "Abdelhamid", "Abderrahman" and many more.
bool is_servant_name(std::string_view word)
{
    return word.size() > 5 &&
           (word.starts_with("abdel") || word.starts_with("abder") || word.starts_with("abdes"));
}

// What surnames end with and other words hardly do.
bool has_surname_ending(std::string_view word)
{
    static constexpr std::string_view endings[] = {
        "guez",   "quez",  "ndez",  "nchez",   "inez",       "enez",       "onez",  "erez",
        "rrez",   "opez",  "etxea", "oechea",  "etxeberria", "echeverria", "andia", "goitia",
        "iturri", "mendi", "zabal", "arriaga", "escu",       "enko",       "chuk",  "ovich"};
    return std::ranges::any_of(endings, [&](std::string_view ending) {
        return word.size() > ending.size() + 1 && word.ends_with(ending);
    });
}

// "Epicondilitis", "Neuropatía", "Coprocultivo", "Amoxicilina": what begins a clinician's sentence.
bool is_clinical_term(std::string_view word)
{
    static constexpr std::string_view endings[] = {
        "itis",   "osis",   "patia",   "algia",   "emia",      "ectomia", "ostomia", "plastia",
        "scopia", "grafia", "grama",   "cultivo", "metria",    "terapia", "cilina",  "micina",
        "prazol", "sartan", "statina", "azepam",  "floxacino", "parina",  "plejia",  "plegia",
        "ologo",  "ologa",  "ologia",  "fungico", "biotico",   "iatra",   "termia",  "scopio"};
    return std::ranges::any_of(endings, [&](std::string_view ending) {
        return word.size() > ending.size() + 2 && word.ends_with(ending);
    });
}

// Where a character ends, and the character.
struct Character {
    char32_t value = 0;
    std::size_t end = 0;
};

Character character_at(std::string_view text, std::size_t position)
{
    if (position >= text.size())
        return {0, position};
    const auto first = static_cast<unsigned char>(text[position]);
    if (first < 0x80)
        return {first, position + 1};
    auto end = static_cast<std::int64_t>(position);
    UChar32 value = 0;
    U8_NEXT(text.data(), end, static_cast<std::int64_t>(text.size()), value);
    return {value < 0 ? U'\uFFFD' : static_cast<char32_t>(value), static_cast<std::size_t>(end)};
}

bool is_letter(char32_t character)
{
    if (character < 0x80)
        return ('a' <= (character | 0x20) && (character | 0x20) <= 'z');
    return u_isalpha(static_cast<UChar32>(character));
}

bool is_upper(char32_t character)
{
    return character < 0x80 ? 'A' <= character && character <= 'Z'
                            : u_isupper(static_cast<UChar32>(character));
}

// A run of letters with what may stand within it: "O'Brien", "Fernández-Castillo", "Puig·domènech", "M.ª".
struct Letters {
    std::size_t end = 0;
    std::size_t count = 0;
    std::size_t capitals = 0;
    bool is_capitalised = false;
};

Letters letters_at(std::string_view text, std::size_t position)
{
    static constexpr std::u32string_view INNER = U"'’-·\u2010\u2011";
    Letters letters;
    letters.is_capitalised = is_upper(character_at(text, position).value);
    if (text.substr(position).starts_with("M.ª"))
        return {position + std::string_view("M.ª").size(), 2, 1, true};
    while (true) {
        const Character next = character_at(text, position);
        if (is_letter(next.value)) {
            ++letters.count;
            letters.capitals += is_upper(next.value);
            letters.end = position = next.end;
        } else if (letters.count > 0 && INNER.find(next.value) != std::u32string_view::npos &&
                   is_letter(character_at(text, next.end).value)) {
            position = next.end;
        } else {
            return letters;
        }
    }
}

// "de", "De", "DE"
bool is_particle(std::string_view word)
{
    static const WordList particles(
        "de del la las los van von der den da das do dos di el al ben bin ould vda viuda");
    return word.size() <= 5 && particles.contains(word);
}

bool is_and(std::string_view word)
{
    return word == "y" || word == "i" || word == "Y" || word == "I";
}

// Behind these a full stop ends no sentence.
bool is_abbreviation(std::string_view text, const NameWord& word)
{
    static const WordList abbreviations(R"(
        fco fca mª ant jse fdez glez hdez rguez mtnez mtez dguez jmnez gcia sdez fndez gnzlez)");
    return word.shape == Shape::INITIAL ||
           (word.span.size() <= 6 && abbreviations.contains(word.span.of(text)));
}

// Follows what stands between two words.
class Gap
{
public:
    Link link() const { return words > 0 && result == Link::LINE ? Link::NONE : result; }

    void pass_word(std::string_view word)
    {
        const bool follows = result == Link::BLANK || result == Link::PARTICLE || result == Link::AND;
        if (follows && blanks > 0 && ++words <= 3 && is_particle(word))
            result = result == Link::AND ? Link::AND : Link::PARTICLE;
        else if (follows && blanks > 0 && is_and(word))
            result = Link::AND;
        else
            result = Link::NONE;
        blanks = 0;
    }

    void pass(char32_t character)
    {
        const bool is_bare = result == Link::BLANK;
        if (character == U'\n')
            result = is_bare ? Link::LINE : result == Link::PARTICLE ? result : Link::NONE;
        else if (character == U'\t' || character == U'|')
            result = is_bare || result == Link::CELL ? Link::CELL : Link::NONE;
        else if (character == U',')
            result = is_bare && blanks == 0 ? Link::COMMA : Link::NONE;
        else if (!text::is_white_space(character) && character != U'_' && character != U'^')
            // "RM_Lucas_Bermejo.pdf", "HERRADOR^LUIS" in the names of files and pictures
            result = Link::NONE;
        else if (++blanks > 2 && result != Link::NONE)
            result = Link::CELL;
    }

private:
    Link result = Link::BLANK;
    int blanks = 0;
    int words = 0;
};

// "carmen" is a name without its capital letter.
KnownWord small_name(std::string_view word)
{
    if (word.size() < 3)
        return {};
    const bool is_plain = std::ranges::all_of(word, [](char byte) { return 'a' <= byte && byte <= 'z'; });
    const KnownWord known = look_up(is_plain ? word : std::string_view(plain_latin(word)));
    return known.is_no_name || !known.is_name() ? KnownWord() : known;
}

// "paciente milagros carbonell", "rosario garcía": an everyday word is a name where somebody is spoken of or
// where a surname follows.
bool is_small_name_here(std::string_view text, const Span& word)
{
    static const Pattern somebody_comes(
        R"( (?i) \b (?: (?: paciente | señora? | sra? | doña | dña | don | soy | se\sllama(?: ba )?
            | llamad[oa] | me\sllamo | nombre(?: \ses )?
        | (?: llam | avis | cit | pas | deriv | ingres | atend | conoc | visit | oper | vist
            | ve ) \p{L}{0,5}+ \s a ) [.:]? \s $ )
        | \b (?: paciente | señora? | abuel[oa] | hij[oa] | madre | padre | herman[oa] | niñ[oa]
            | chic[oa] ) (?: \s [\p{L}\d]+ ){0,3} , \s $ )");
    static const Pattern goes_on(R"( ^ \s (?: (?: de | del | la | de\sla ) \s )? ( \p{Ll}{4,} ) )");
    const std::string_view rest = after(text, word.end, 32);
    const auto next = goes_on.find(rest);
    const KnownWord surname = next ? small_name((*next)[1].of(rest)) : KnownWord();
    if (surname.is_surname && surname.is_sure_name())
        return true;
    if (!somebody_comes.occurs_in(before(text, word.start, 32)))
        return false;
    // "Se llama soledad no deseada"
    static const Pattern is_told(
        R"( ^ (?: [,.;:)\n] | $ | \s (?: y | tiene | de\s\d | \d | que | es ) \b ) )");
    return surname.is_surname || is_told.occurs_in(rest) ||
           (next && !is_ordinary(plain_latin((*next)[1].of(rest))));
}

// "julio" is a month, "marina" an army's and "rosa" a colour, but behind a name they are surnames or second
// names.
bool is_rather_word(std::string_view folded)
{
    static const WordList words(R"(julio tomas marina ariel salva armando angel martin santos domingo
        rabia gala mia maximo lea dana iban moda diana ida pepino iman tome aura
        rosa azul luz mar sol segundo perfecto justo norma miren abril gracia dulce linda alma clara celeste
        coral perla aurora esperanza gloria victoria dolores segunda prima primo visita flaca flaco ale paz)");
    return words.contains(folded);
}

bool begins_small_name(std::string_view text, const Span& word, const KnownWord& known)
{
    static const Pattern title(R"( (?i) \b (?: señora? | sra? | srta | familia ) \.? \s $ )");
    if (!known.is_given_name) {
        if (!known.is_surname || !known.is_sure_name())
            return false;
        // "gonzalez norma", as lists have it
        static const Pattern next(R"( ^ \s ( \p{Ll}{4,} ) )");
        const std::string_view rest = after(text, word.end, 24);
        const auto given = next.find(rest);
        const KnownWord second = given ? small_name((*given)[1].of(rest)) : KnownWord();
        return (second.is_given_name && second.is_sure_name()) ||
               title.occurs_in(before(text, word.start, 12));
    }
    return (known.is_sure_name() && !is_rather_word(word.of(text))) || is_small_name_here(text, word);
}

// "irene valdeolivas": what follows a name and is no word is a surname that no list has.
KnownWord rare_small_name(std::string_view word)
{
    constexpr std::size_t SHORTEST = 5;
    if (word.size() < SHORTEST)
        return {};
    const std::string folded = plain_latin(word);
    return {.is_surname = !is_ordinary(folded) && !look_up(folded).is_no_name};
}

bool is_capital(char byte)
{
    return 'A' <= byte && byte <= 'Z';
}

// Speech that a program has written down has no capital letters. In a few words that tells nothing.
bool has_capitals(std::string_view text)
{
    constexpr std::ptrdiff_t LETTERS_OF_ONE = 250;
    if (std::ssize(text) < LETTERS_OF_ONE)
        return true;
    std::ptrdiff_t count = 0;
    // A headline in capitals is one.
    for (std::size_t at = 0; at < text.size(); ++at)
        count += is_capital(text[at]) && (at < 2 || (!is_capital(text[at - 1]) && !is_capital(text[at - 2])));
    return count * LETTERS_OF_ONE > std::ssize(text);
}

// "os dormís", "no le adivines": a verb, in whatever form.
bool follows_pronoun(std::string_view text, std::size_t place)
{
    static const Pattern pronoun(R"( \b (?i: me | te | se | nos | os | les? ) \h $ )");
    return pronoun.occurs_in(before(text, place, 5));
}

// In such a text, whatever is a given name or no word at all may be somebody: "la lela", "mi primo nolo".
KnownWord spoken_name(std::string_view word, const KnownWord& known)
{
    constexpr std::size_t SHORTEST = 4;
    const std::string folded = plain_latin(word);
    if (known.is_given_name)
        return is_rather_word(folded) ? KnownWord() : known;
    if (folded.size() < SHORTEST || is_ordinary(folded) || look_up(folded).is_no_name ||
        is_clinical_term(folded) || is_inflected(folded))
        return {};
    KnownWord name = known;
    name.is_given_name = true;
    return name;
}

}

bool is_inflected(std::string_view folded)
{
    static constexpr std::string_view endings[] = {
        "ad",    "ed",   "id",   "aba",   "aban",  "abas",  "aria", "eria", "iria", "ando", "endo",
        "mente", "aste", "iste", "aron",  "eron",  "amos",  "emos", "imos", "arse", "erse", "irse",
        "arlo",  "arla", "arle", "erlo",  "erla",  "erle",  "irlo", "irla", "irle", "adlo", "adla",
        "adle",  "edlo", "edla", "edle",  "idlo",  "idla",  "idle", "ela",  "elo",  "ele",  "eme",
        "ete",   "ate",  "nos",  "ese",   "arlos", "arlas", "ados", "adas", "idos", "idas", "ais",
        "eis",   "aran", "iera", "ieran", "ase",   "ote",   "azo",
    };
    return std::ranges::any_of(endings, [&](std::string_view ending) {
        return folded.size() > ending.size() + 2 && folded.ends_with(ending);
    });
}

// "Amparito", "Gabrielillo", "Pilarín"
bool is_fond_name(std::string_view folded)
{
    static constexpr std::string_view endings[] = {"ito", "ita", "illo", "illa", "in", "ina"};
    return std::ranges::any_of(endings, [&](std::string_view ending) {
        if (folded.size() < ending.size() + 3 || !folded.ends_with(ending))
            return false;
        const std::string stem(folded.substr(0, folded.size() - ending.size()));
        return std::ranges::any_of(std::array{"", "o", "a"}, [&](const char* vowel) {
            const KnownWord known = look_up(stem + vowel);
            return known.is_given_name && !known.is_everyday;
        });
    });
}

KnownWord known_word(std::string_view word)
{
    std::string folded = plain_latin(word);
    if (std::ranges::any_of(folded, [](char byte) { return (byte & 0x80) != 0; }) &&
        !look_up(folded).is_name())
        folded = text::without_marks(folded);
    KnownWord known = look_up(folded);
    known.is_ordinary = is_ordinary(folded);
    if (known.is_name() || known.is_no_name)
        return known;
    if (const std::size_t hyphen = folded.find('-'); hyphen != std::string::npos) {
        const KnownWord first = look_up(std::string_view(folded).substr(0, hyphen));
        return first.is_name() ? first : look_up(std::string_view(folded).substr(hyphen + 1));
    }
    if (is_clinical_term(folded)) {
        known.is_no_name = true;
        return known;
    }
    known.is_given_name = is_other_of_pair(folded) || is_servant_name(folded) || is_fond_name(folded);
    known.is_surname = has_surname_ending(folded);
    return known;
}

bool is_public_person(std::string_view name)
{
    static const auto people = [] {
        const auto file = std::ranges::find(word_list_files(), "public_people", &WordListFile::name);
        const auto names = text::split(file->words, '\n');
        return std::unordered_set<std::string_view>(names.begin(), names.end());
    }();
    return people.contains(text::join(text::split_white_space(plain_latin(name)), " "));
}

std::vector<NameWord> name_words(std::string_view text)
{
    std::vector<NameWord> words;
    Gap gap;
    const bool is_spoken = !has_capitals(text);
    // What is before the first word links it to nothing.
    gap.pass(U'.');
    std::size_t position = 0;
    while (position < text.size()) {
        const Character character = character_at(text, position);
        if (!is_letter(character.value)) {
            const bool is_part = character.value == U'.' && !words.empty() &&
                                 words.back().span.end == position && is_abbreviation(text, words.back());
            if (!is_part)
                gap.pass(character.value);
            position = character.end;
            continue;
        }
        const Letters letters = letters_at(text, position);
        const Span span{position, letters.end};
        position = letters.end;
        const std::string_view word = span.of(text);
        const bool touches_number =
            text::is_digit(byte_before(text, span.start)) || text::is_digit(byte_at(text, span.end));
        const bool follows = gap.link() != Link::NONE && gap.link() != Link::LINE &&
                             gap.link() != Link::CELL && gap.link() != Link::COMMA;
        if (!letters.is_capitalised && !touches_number) {
            KnownWord known = small_name(word);
            const bool goes_on = follows && words.back().shape == Shape::SMALL;
            if (goes_on && !known.is_name() && gap.link() != Link::AND && words.back().known.is_given_name)
                known = rare_small_name(word);
            bool is_name = (goes_on && known.is_name()) || begins_small_name(text, span, known);
            if (!is_name && is_spoken && !follows_pronoun(text, span.start)) {
                known = spoken_name(word, known);
                is_name = known.is_given_name;
            }
            if (is_name) {
                words.push_back({span, Shape::SMALL, gap.link(), known});
                gap = Gap();
                continue;
            }
        }
        if (!letters.is_capitalised || touches_number || (follows && (is_particle(word) || is_and(word)))) {
            gap.pass_word(word);
            continue;
        }
        const Shape shape = letters.count == 1                  ? Shape::INITIAL
                            : letters.capitals == letters.count ? Shape::CAPITALS
                                                                : Shape::CAPITALISED;
        // The number that everybody has in Chile is no Ruth.
        const bool is_label = word == "RUT";
        words.push_back({span, shape, gap.link(),
                         shape == Shape::INITIAL ? KnownWord()
                         : is_label              ? KnownWord{.is_no_name = true}
                                                 : known_word(word)});
        gap = Gap();
    }
    return words;
}

}
