/*
 * Holds lists of Spanish phrases and judges with them what a text does: refute, announce, warn,
 * send for help or tell a quantity. The judgements rest on a few ways of comparing: a phrase
 * anywhere in the text, a phrase at its opening, a whole word, or a pattern with stars. Most take
 * plain text, in which words are parted by single spaces, and some take off small leading words
 * before they compare the opening. The lists are written to match that plain text, without
 * accents.
 */
#include "domain/spanish/spoken/phrases.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

constexpr std::string_view condition_words[] = {"si",     "solo",    "salvo",    "cuando",
                                                "aunque", "excepto", "mientras", "unicamente"};
constexpr std::string_view limits[] = {"algun",  "alguno",  "alguna", "pocos", "pocas",  "muchos",
                                       "muchas", "mayoria", "veces",  "raro",  "maximo", "minimo"};
// The article "un" isn't among them; with it, nearly any text that has a risk word would tell a
// quantity.
constexpr std::string_view number_words[] = {
    "uno",    "dos",     "tres",     "cuatro",    "cinco", "seis",  "siete", "ocho",   "nueve", "diez",
    "veinte", "treinta", "cuarenta", "cincuenta", "cien",  "mitad", "doble", "triple", "tercio"};
// "Doble", "triple" and "mitad" are number words too, so any of them alone fulfils both halves of
// tells_quantity: "el doble" needs no digit.
constexpr std::string_view risk_words[] = {"por ciento",   "de cada",    "veces",      "riesgo",
                                           "probabilidad", "mortalidad", "incidencia", "prevalencia",
                                           "doble",        "triple",     "mitad"};
constexpr std::string_view nuance_openings[] = {
    "pero",    "sin embargo", "aunque",      "salvo",       "excepto",    "siempre que",      "solo si",
    "solo en", "a menos que", "no obstante", "eso si",      "ahora bien", "con la excepcion", "ojo",
    "cuidado", "esto no",     "eso no",      "no en todos", "no siempre", "la excepcion"};
// Openings that lean on something said before: "ese efecto" or "lo segundo" can't be understood
// alone.
constexpr std::string_view reference_openings[] = {
    "esto",       "eso",         "este efecto",   "ese efecto", "esta",
    "esa",        "en ese caso", "en esos casos", "en ellos",   "en ellas",
    "ademas",     "tambien",     "lo mismo",      "y",          "o",
    "es decir",   "dicho",       "como decia",    "lo segundo", "el segundo",
    "la segunda", "otro",        "otra",          "lo otro",    "tampoco"};
constexpr std::string_view conclusion_openings[] = {
    "por tanto",      "por lo tanto",     "por eso",         "por ello",
    "asi que",        "en conclusion",    "en resumen",      "en definitiva",
    "de ahi que",     "por consiguiente", "en consecuencia", "entonces",
    "como resultado", "por esta razon",   "por ese motivo",  "conclusion"};
// They are compared from the first word on, so "es mentira" needs an entry beside "mentira":
// refutes doesn't take "es" off. "Pues no" and "eso decian" begin with words that it does take
// off, but it looks for the whole phrase first.
constexpr std::string_view refutations[] = {
    "mentira",    "es mentira",   "y es mentira", "falso",          "es falso",          "y es falso",
    "es un mito", "es un bulo",   "bulo",         "al contrario",   "todo lo contrario", "justo al reves",
    "pues no",    "eso decian",   "eso creiamos", "que va",         "nada de eso",       "de eso nada",
    "para nada",  "no es verdad", "no es cierto", "y no es verdad", "ni mucho menos",    "ni hablar",
    "error",      "mito"};
constexpr std::string_view denial_openings[] = {"no", "y no",    "tampoco", "nunca",
                                                "ni", "nada de", "justo",   "pues es"};
constexpr std::string_view reported_speech[] = {"dice que",    "se dice",      "dicen que",  "dicen",
                                                "lo dicen",    "cree que",     "creen que",  "piensa que",
                                                "piensan que", "se creia",     "se pensaba", "se decia",
                                                "he leido",    "me preguntan", "me dicen",   "me dijo"};
// Only announces reads this list and the next one: scopes must open the text, announcements may
// stand anywhere in it.
constexpr std::string_view scopes[] = {"si", "en los", "en las", "para los", "para las", "cuando", "con"};
constexpr std::string_view announcements[] = {"esto", "una cosa", "otra cosa", "lo siguiente"};
constexpr std::string_view relative_effects[] = {
    "riesgo relativo", "reduce un",   "reduce el riesgo", "reduccion relativa", "el doble",     "el triple",
    "veces mas",       "veces menos", "por ciento menos", "por ciento mas",     "menos riesgo", "mas riesgo",
    "hazard",          "odds"};
// Phrases that give the size of an effect in people or points, not in proportion. From 2 de cada
// 100 to 1 de cada 100 is half the risk, but one percentage point.
constexpr std::string_view absolute_data[] = {"riesgo absoluto",
                                              "reduccion absoluta",
                                              "terminos absolutos",
                                              "de cada",
                                              "puntos porcentuales",
                                              "intervalo de confianza",
                                              "nnt",
                                              "numero necesario",
                                              "en total",
                                              "pasa de",
                                              "pasa del"};

// The star may also stand for nothing, and it can follow a single letter: "l*" takes "lo", "la"
// and "los". Without a star the word must be equal, so "pregunta" doesn't take "preguntas".
bool is_word(std::string_view word, std::string_view pattern)
{
    return pattern.ends_with('*') ? word.starts_with(pattern.substr(0, pattern.size() - 1)) : word == pattern;
}

// A star at a word's end stands for any ending: "no tome*" is "no tomes", "no tome" and "no toméis".
bool contains_pattern(std::string_view plain, Phrases patterns)
{
    const auto words = text::split(plain, ' ');
    return std::ranges::any_of(patterns, [&](std::string_view pattern) {
        // The words of a pattern must follow each other without a gap. The search hands is_word
        // the text's word first and the pattern's second, and its result is empty if nothing was
        // found.
        return !std::ranges::search(words, text::split(pattern, ' '), is_word).empty();
    });
}

}

// What other files can use of the lists above. Those for risk words, scopes and announcements are
// read only by functions in this file.
const Phrases CONDITION_WORDS = condition_words;
const Phrases LIMITS = limits;
const Phrases NUMBER_WORDS = number_words;
const Phrases NUANCE_OPENINGS = nuance_openings;
const Phrases REFERENCE_OPENINGS = reference_openings;
const Phrases CONCLUSION_OPENINGS = conclusion_openings;
const Phrases REFUTATIONS = refutations;
const Phrases DENIAL_OPENINGS = denial_openings;
const Phrases REPORTED_SPEECH = reported_speech;
const Phrases RELATIVE_EFFECTS = relative_effects;
const Phrases ABSOLUTE_DATA = absolute_data;

// Counts how many of the phrases occur, not how often: a phrase said twice adds one.
std::size_t count_phrases(std::string_view plain, Phrases phrases)
{
    return static_cast<std::size_t>(std::ranges::count_if(
        phrases, [&](std::string_view phrase) { return text::has_phrase(plain, phrase); }));
}

bool contains_phrase(std::string_view plain, Phrases phrases)
{
    return std::ranges::any_of(phrases,
                               [&](std::string_view phrase) { return text::has_phrase(plain, phrase); });
}

// The first match in the order of the list wins, so a long phrase would have to stand before a
// shorter one that begins it. Callers use the size of the result to take the phrase off.
std::optional<std::string_view> opening_phrase(std::string_view plain, Phrases phrases)
{
    // A space or the end must follow, so "no" opens "no tome" but not "nota". The size is compared
    // first, which keeps the index within the text.
    for (const std::string_view phrase : phrases)
        if (plain.starts_with(phrase) && (plain.size() == phrase.size() || plain[phrase.size()] == ' '))
            return phrase;
    return {};
}

// Compares as it stands, without folding anything: the caller must bring the word into the form
// that the list has.
bool is_one_of(std::string_view folded, Phrases phrases)
{
    return std::ranges::find(phrases, folded) != phrases.end();
}

bool is_question_word(std::string_view word)
{
    // These keep their accents, which tell "qué" from "que"; the word is therefore only put into
    // lower case, not made plain.
    constexpr std::string_view ASKING[] = {"qué",  "cuándo", "cuánto",  "cuánta", "cuántos", "cuántas",
                                           "cómo", "quién",  "quiénes", "dónde",  "cuál",    "cuáles"};
    const auto letters = text::words(word);
    return !letters.empty() && is_one_of(text::lower(letters.front()), ASKING);
}

bool has_digit(std::string_view text)
{
    return text.find_first_of("0123456789") != std::string_view::npos;
}

// Takes leading words off one by one until a refutation opens the rest: "pues eso es mentira"
// loses "pues", then "eso", and "es mentira" is found. It counts only if what stands before holds
// no negation.
bool refutes(std::string_view plain, std::string_view plain_before)
{
    // Fewer than five spaces, so at most five words. They are counted once, before any word is
    // taken off.
    constexpr std::ptrdiff_t SHORT = 5;
    constexpr std::string_view LEADING[] = {"pues", "pero", "bueno", "y", "eso", "esto"};
    const bool is_short = std::ranges::count(plain, ' ') < SHORT;
    while (!opening_phrase(plain, REFUTATIONS)) {
        const auto leading = opening_phrase(plain, LEADING);
        // If the leading word is all that's left, there is no space behind it to take off, and
        // removing one character more would go past the end. Otherwise each round shortens the
        // text, so the loop ends.
        if (!is_short || !leading || leading->size() == plain.size())
            return false;
        plain.remove_prefix(leading->size() + 1);
    }
    // A long text that opens with a refutation leaves the loop at once and is turned down here.
    return is_short && !contains_phrase(plain_before, NEGATIONS);
}

// At most fifteen words, such as "para los mayores de 65", which opens with a scope.
bool announces(std::string_view plain)
{
    constexpr std::ptrdiff_t SHORT = 15;
    return std::ranges::count(plain, ' ') < SHORT &&
           (opening_phrase(plain, scopes) || contains_phrase(plain, announcements));
}

bool tells_whom_to_call(std::string_view plain)
{
    // Stems, to take several forms of a verb. "Marc" and "marq" are both needed, for "marca" and
    // "marque".
    constexpr std::string_view CALLING[] = {"llam", "marc", "marq", "avis"};
    constexpr std::string_view LEADING[] = {"al", "el"};
    const auto words = text::split(plain, ' ');
    // Looks for three words in a row: the verb, "al" or "el", and a number, as in "llama al 112".
    // Adding to the index, instead of subtracting from the unsigned size, keeps texts of fewer
    // than three words out of the loop.
    for (std::size_t at = 0; at + 2 < words.size(); ++at)
        if (std::ranges::any_of(CALLING,
                                [&](std::string_view stem) { return words[at].starts_with(stem); }) &&
            is_one_of(words[at + 1], LEADING) && is_number(words[at + 2]))
            return true;
    return false;
}

bool warns(std::string_view plain)
{
    // Some forms are listed apart because a star would take in too much: "evita" and "evital*"
    // leave out "evitar", which "evita*" would match. "Preguntar" counts only in company, as in
    // "preguntar antes" or "debe* preguntar". In "no l* tome*" the first star covers the pronoun,
    // for "no lo tomes" and "no la tome".
    constexpr std::string_view WARNINGS[] = {"urgencias",
                                             "ciento doce",
                                             "112",
                                             "hospital",
                                             "pide cita",
                                             "pida* cita",
                                             "pedid cita",
                                             "consulta",
                                             "consultal*",
                                             "consultarlo",
                                             "consulte*",
                                             "consultad*",
                                             "pregunta",
                                             "preguntal*",
                                             "pregunte*",
                                             "preguntad*",
                                             "preguntar antes",
                                             "debe* preguntar",
                                             "debeis preguntar",
                                             "sin preguntar*",
                                             "sin consultar*",
                                             "sin hablar con",
                                             "no empiec*",
                                             "no empeceis",
                                             "no te pases",
                                             "no os paseis",
                                             "no se pase*",
                                             "peligros*",
                                             "peligro",
                                             "cuidado",
                                             "ojo",
                                             "evita",
                                             "evital*",
                                             "evite*",
                                             "evitad*",
                                             "por tu cuenta",
                                             "por su cuenta",
                                             "por vuestra cuenta",
                                             "embarazada*",
                                             "eres alergic*",
                                             "es alergic*",
                                             "sois alergic*",
                                             "son alergic*",
                                             "no tome*",
                                             "no l* tome*",
                                             "no use*",
                                             "no l* use*",
                                             "no deje*",
                                             "no l* deje*",
                                             "no le* des",
                                             "no le* de",
                                             "no le* deis",
                                             "no le* den",
                                             "no debe*"};
    // No pattern is needed if the text opens with whom it concerns, "si eres", or names a number
    // to call.
    return contains_pattern(plain, WARNINGS) || concerns_some(plain) || tells_whom_to_call(plain);
}

// The condition must open the text, once small words are off: "pero no si tomas" loses "pero" and
// "no", then "si tomas" is found. Further back in a sentence it doesn't count.
bool concerns_some(std::string_view plain)
{
    constexpr std::string_view CONCERNED[] = {
        "si tienes",  "si tiene",  "si teneis",   "si tienen", "si tomas",  "si toma",
        "si tomais",  "si toman",  "si eres",     "si sois",   "si estas",  "si estais",
        "si padeces", "si padece", "si padeceis", "si has",    "si habeis", "si ha tenido"};
    constexpr std::string_view LEADING[] = {"y", "o", "ni", "pero", "no", "tampoco"};
    while (const auto leading = opening_phrase(plain, LEADING)) {
        // Nothing but leading words, as in "pero no": there is no rest to look at, and taking off
        // a space too would go past the end.
        if (leading->size() == plain.size())
            return false;
        plain.remove_prefix(leading->size() + 1);
    }
    return opening_phrase(plain, CONCERNED).has_value();
}

// Stricter than warns on places: "urgencias" and "hospital" are enough there, while here they need
// "a" or "al" before them, as for someone who is sent.
bool sends_for_help(std::string_view plain)
{
    constexpr std::string_view HELP[] = {"a urgencias", "al hospital", "112", "ciento doce", "ambulancia"};
    return contains_phrase(plain, HELP) || tells_whom_to_call(plain);
}

// Needs both a number and something that makes it a share or a risk. "Un 30 %" has a digit and the
// sign, "tres de cada diez" a number word and "de cada", but "3 pastillas" has only the digit.
// Digits and the percent sign are sought in the text as given, words in its plain form, so both
// arguments must come from the same text.
bool tells_quantity(std::string_view text, std::string_view plain)
{
    return (has_digit(text) || contains_phrase(plain, number_words)) &&
           (text.find('%') != std::string_view::npos || contains_phrase(plain, risk_words));
}

}
