/*
 * Folds words to small unaccented letters and digits, and decides whether two words may pass for
 * the same one. similar_words counts the edits on the words as written, then folds both and asks
 * is_number and are_opposites, which can still refuse a pair that is close enough. The tables hold
 * folded words, so a lookup works for what plain_letters gives and misses "después" or "Aun".
 */
#include "domain/spanish/spoken/spoken_text.h"

#include "core/text.h"

#include <fmt/format.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <unordered_set>

namespace vellamor::spoken
{

namespace
{

// In characters for similar_words, where shorter words must be equal, and in bytes for the stem
// that are_opposites looks for.
constexpr std::size_t SHORTEST_SIMILAR = 5;
constexpr std::size_t LONG_WORD = 9;

const std::unordered_set<std::string_view> STOP_WORDS = {
    "a",       "al",    "algo",     "algun",  "alguna",   "algunas", "alguno",  "algunos", "ante",  "antes",
    "aqui",    "asi",   "aun",      "aunque", "cada",     "como",    "con",     "contra",  "cual",  "cuales",
    "cuando",  "de",    "del",      "desde",  "donde",    "dos",     "e",       "el",      "ella",  "ellas",
    "ellos",   "en",    "entre",    "era",    "eran",     "es",      "esa",     "esas",    "ese",   "eso",
    "esos",    "esta",  "estaba",   "estan",  "estas",    "este",    "esto",    "estos",   "fue",   "fueron",
    "ha",      "habia", "han",      "hasta",  "hay",      "he",      "la",      "las",     "le",    "les",
    "lo",      "los",   "mas",      "me",     "mi",       "mis",     "mucho",   "muy",     "nada",  "ni",
    "no",      "nos",   "nosotros", "o",      "os",       "otra",    "otras",   "otro",    "otros", "para",
    "pero",    "poco",  "por",      "porque", "pues",     "que",     "se",      "sea",     "ser",   "si",
    "sin",     "sobre", "son",      "su",     "sus",      "tambien", "tan",     "tanto",   "te",    "tiene",
    "tienen",  "todo",  "todos",    "tu",     "tus",      "un",      "una",     "unas",    "uno",   "unos",
    "va",      "vamos", "y",        "ya",     "yo",       "usted",   "ustedes", "hace",    "hacer", "puede",
    "pueden",  "vez",   "bien",     "ahora",  "entonces", "luego",   "despues", "tener",   "decir", "digo",
    "estamos", "estoy", "somos",    "soy",    "ver",      "bueno",   "vale",
};

// Those long enough to be taken for another word.
const std::unordered_set<std::string_view> NUMBER_WORDS = {
    "cuatro",      "cinco",       "siete",       "nueve",       "catorce",       "quince",
    "veinte",      "treinta",     "cuarenta",    "cincuenta",   "sesenta",       "setenta",
    "ochenta",     "noventa",     "ciento",      "cientos",     "millon",        "millones",
    "billon",      "billones",    "doble",       "triple",      "mitad",         "tercio",
    "tercios",     "cuarto",      "cuartos",     "quinto",      "quintos",       "primero",
    "primera",     "segundo",     "segunda",     "tercero",     "tercera",       "cuarta",
    "quinta",      "sexto",       "sexta",       "septimo",     "septima",       "octavo",
    "octava",      "noveno",      "novena",      "decimo",      "decima",        "docena",
    "decena",      "decenas",     "centena",     "centenas",    "millar",        "millares",
    "doscientos",  "doscientas",  "trescientos", "trescientas", "cuatrocientos", "cuatrocientas",
    "quinientos",  "quinientas",  "seiscientos", "seiscientas", "setecientos",   "setecientas",
    "ochocientos", "ochocientas", "novecientos", "novecientas",
};

// Beginnings that turn a word into another one of the same family, or into its contrary.
const std::vector<std::vector<std::string_view>> OPPOSITES = {
    {"hiper", "hipo"},
    {"sistol", "diastol"},
    {"intra", "extra", "inter", "exter"},
    {"anterior", "interior", "inferior"},
    {"macro", "micro"},
    {"aferen", "eferen"},
    {"aduc", "abduc"},
    {"ascend", "descend"},
    {"aument", "reduc"},
    {"aument", "disminu"},
    {"sube", "baj"},
    {"subi", "baj"},
    {"mejor", "empeor"},
    {"mejor", "peor"},
    {"mayor", "menor"},
    {"positiv", "negativ"},
    {"agud", "cronic"},
    {"izquierd", "derech"},
    {"benefici", "perjudic"},
    {"segur", "peligros"},
    {"manten", "dej"},
    {"mantien", "dej"},
    {"empez", "dej"},
};
// Too short to be the beginning of anything.
constexpr std::pair<std::string_view, std::string_view> OPPOSITE_WORDS[] = {
    {"mas", "menos"},     {"alto", "bajo"},     {"alta", "baja"}, {"altos", "bajos"},  {"altas", "bajas"},
    {"antes", "despues"}, {"siempre", "nunca"}, {"con", "sin"},   {"arriba", "abajo"},
};
constexpr std::string_view NEGATIONS[] = {"a", "an", "i", "im", "in", "ir"};

char32_t plain_letter(char32_t character)
{
    // A letter and its plain form share a position in the two lists, so both must grow at the same
    // place; the assertion tells a difference in length, not in order. Letters outside the list
    // are only made small, so "Ã" becomes "ã" and not "a".
    constexpr std::u32string_view ACCENTED = U"ÀÁÂÄàáâäÇçÈÉÊËèéêëÌÍÎÏìíîïÑñÒÓÔÖòóôöÙÚÛÜùúûü";
    constexpr std::u32string_view PLAIN = U"aaaaaaaacceeeeeeeeiiiiiiiinnoooooooouuuuuuuu";
    static_assert(ACCENTED.size() == PLAIN.size());
    const std::size_t position = ACCENTED.find(character);
    return position != ACCENTED.npos ? PLAIN[position]
                                     : static_cast<char32_t>(u_tolower(static_cast<UChar32>(character)));
}

}

std::string plain_letters(std::string_view text)
{
    // As most words are.
    if (std::ranges::all_of(text, [](char byte) { return static_cast<unsigned char>(byte) < 0x80; })) {
        // Below 0x80 a byte is a whole character in UTF-8, so nothing has to be decoded.
        std::string plain;
        for (const char character : text)
            if (text::is_plain_letter_or_digit(character))
                plain += character >= 'A' && character <= 'Z' ? static_cast<char>(character + ('a' - 'A'))
                                                              : character;
        return plain;
    }
    std::u32string folded;
    for (const char32_t character : text::to_characters(text))
        if (text::is_word_character(character))
            folded += plain_letter(character);
    return text::from_characters(folded);
}

std::vector<std::string> plain_words(std::string_view text)
{
    std::vector<std::string> words;
    // Splits before folding, since folding drops the blanks too. A lone "—" folds to nothing and
    // is left out, so there can be fewer words than the text has parts.
    for (const std::string_view word : text::split_white_space(text))
        if (std::string folded = plain_letters(word); !folded.empty())
            words.push_back(std::move(folded));
    return words;
}

std::string plain_sentence(std::string_view text)
{
    return fmt::format("{}", fmt::join(plain_words(text), " "));
}

std::string joined(const std::vector<std::string>& sentences)
{
    return text::join({sentences.begin(), sentences.end()}, " ");
}

std::string quote(std::string_view text)
{
    const std::string_view start = text::first_characters(text, 90);
    return fmt::format("«{}{}»", start, start.size() < text.size() ? "…" : "");
}

bool is_stop_word(std::string_view folded)
{
    // Length is in characters: "él" has three bytes but two letters and counts as short. An empty
    // word counts too.
    return text::length(folded) < 3 || STOP_WORDS.contains(folded);
}

// Expects a text that isn't empty. Bytes of the form 10xxxxxx continue a character in UTF-8, so
// "ñ", which is C3 B1, gives 2.
static std::size_t bytes_of_first(std::string_view text)
{
    std::size_t count = 1;
    while (count < text.size() && (static_cast<unsigned char>(text[count]) & 0xC0) == 0x80)
        ++count;
    return count;
}

// Tries each way to go on where the two differ: few, since nobody allows more than two differences.
bool within_edit_distance(std::string_view a, std::string_view b, std::size_t limit)
{
    while (!a.empty() && !b.empty()) {
        const std::size_t one = bytes_of_first(a);
        const std::size_t other = bytes_of_first(b);
        const std::string_view rest_of_a = a.substr(one);
        const std::string_view rest_of_b = b.substr(other);
        // Three ways to go on, each for one of the allowed differences: a character replaced, one
        // too many in a, or one too many in b. With none left the words are too far apart, which
        // also ends the recursion.
        if (a.substr(0, one) != b.substr(0, other))
            return limit > 0 && (within_edit_distance(rest_of_a, rest_of_b, limit - 1) ||
                                 within_edit_distance(rest_of_a, b, limit - 1) ||
                                 within_edit_distance(a, rest_of_b, limit - 1));
        a = rest_of_a;
        b = rest_of_b;
    }
    // One of the two is used up here, and each character left of the other is one more difference:
    // "" and "abc" need three.
    return text::length(a) + text::length(b) <= limit;
}

bool similar_words(std::string_view a, std::string_view b)
{
    if (a == b)
        return true;
    // "paciente" has eight characters, so "pacientes" may differ by one. "hipertensión" and
    // "hipotensión" have twelve and eleven, so their two differences pass here and it is
    // are_opposites that refuses them.
    const std::size_t shorter = std::min(text::length(a), text::length(b));
    if (shorter < SHORTEST_SIMILAR || !within_edit_distance(a, b, shorter < LONG_WORD ? 1 : 2))
        return false;
    const std::string folded_a = plain_letters(a);
    const std::string folded_b = plain_letters(b);
    // Equal folded words are accepted before the refusals, or "veintidós" and "veintidos" would be
    // refused as numbers.
    return folded_a == folded_b ||
           !(is_number(folded_a) || is_number(folded_b) || are_opposites(folded_a, folded_b));
}

bool is_number(std::string_view folded)
{
    // A digit anywhere is enough, as in "covid19". The two beginnings cover words such as
    // "dieciseis" and "veintidos", which the table leaves out.
    return folded.find_first_of("0123456789") != folded.npos || folded.starts_with("dieci") ||
           folded.starts_with("veinti") || NUMBER_WORDS.contains(folded);
}

bool are_opposites(std::string_view a, std::string_view b)
{
    const auto beginning = [](const std::vector<std::string_view>& family, std::string_view word) {
        return std::ranges::find_if(family, [&](std::string_view start) { return word.starts_with(start); });
    };
    for (const auto& family : OPPOSITES) {
        const auto of_a = beginning(family, a);
        const auto of_b = beginning(family, b);
        // Both words need a beginning from the same family, and not the same one. "reduc" and
        // "disminu" therefore stand in two families with "aument": in one, "reduce" and
        // "disminuye" would be contraries.
        if (of_a != family.end() && of_b != family.end() && of_a != of_b)
            return true;
    }
    for (const auto& [one, other] : OPPOSITE_WORDS)
        if ((a == one && b == other) || (a == other && b == one))
            return true;
    // The pair refers to a and b themselves. Taking the shorter off the end of the longer must
    // leave one of NEGATIONS: "independiente" less "dependiente" leaves "in". Equal words leave
    // nothing, which isn't among them.
    const auto [shorter, longer] =
        std::minmax(a, b, [](auto left, auto right) { return left.size() < right.size(); });
    // "ahora" has nothing to do with "hora".
    return shorter.size() >= SHORTEST_SIMILAR && longer.ends_with(shorter) &&
           std::ranges::find(NEGATIONS, longer.substr(0, longer.size() - shorter.size())) !=
               std::end(NEGATIONS);
}

bool ends_sentence(std::string_view text)
{
    constexpr std::u32string_view CLOSING = U" \")\u201D\u00BB";
    // Decoded first, since "»" and "…" take several bytes and have to be compared as one
    // character.
    const std::u32string characters = text::to_characters(text);
    // Closing quotes, brackets and blanks after the mark don't count: in "Fin.»" the full stop is
    // the last. A line break isn't in the list, so it leaves the sentence open.
    const std::size_t last = characters.find_last_not_of(CLOSING);
    if (last == characters.npos)
        return false;
    // Cut after the last mark, so that three dots before a closing quote are seen too. Two dots
    // still end the sentence, while "…" is no full stop and gets its no from the last line.
    if (characters[last] == U'.')
        return !std::u32string_view(characters).substr(0, last + 1).ends_with(U"...");
    return characters[last] == U'?' || characters[last] == U'!';
}

}
