/*
 * Picks out of the given phrases those that a text says at least once without reserve. Each place
 * of a phrase is first checked for a "no" before it, then for a doubt, condition or limit that
 * overlaps it. Places count characters and not bytes, so the text is decoded before anything is
 * cut off at them.
 */
#include "domain/spanish/certain_phrases.h"

#include "core/text.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/reserves.h"

#include <algorithm>
#include <optional>

namespace vellamor
{

namespace
{

using Phrases = std::span<const std::string_view>;

// Of whom it is so, and under whose eyes.
constexpr std::string_view LIMITS[] = {
    "en pacientes con", "en personas con",  "en mayores de", "en menores de",
    "bajo supervision", "con indicacion",   "en adultos",    "en niños",
    "en embarazadas",   "en algunos casos", "tras",          "durante"};
// "Casi todos" and "todas las noches" promise nothing.
constexpr std::string_view NOT_ABSOLUTE[] = {
    "de siempre",        "para siempre",      "siempre más o menos", "casi todos",        "casi todas",
    "casi todo",         "casi siempre",      "casi nunca",          "todos los días",    "todos los meses",
    "todos los años",    "todos los veranos", "todas las noches",    "todas las mañanas", "todas las tardes",
    "todas las semanas", "todas las horas"};

// What may stand between a "no" and what it denies: "no lo cura", "no siempre garantiza".
constexpr std::string_view BETWEEN[] = {"lo", "la", "los", "las", "le",     "les",
                                        "se", "me", "te",  "nos", "siempre"};

// Goes back word by word as long as it meets words of BETWEEN. In "no siempre lo cura" it passes
// "lo" and "siempre" before "cura" and stops at "no". Each round takes off a word, so it ends at
// the latest at the start of the text.
bool is_denied(std::u32string_view before)
{
    while (true) {
        while (!before.empty() && text::is_white_space(before.back()))
            before.remove_suffix(1);
        std::size_t start = before.size();
        while (start > 0 && text::is_word_character(before[start - 1]))
            --start;
        const std::string word = prose::lower_plain_vowels(text::from_characters(before.substr(start)));
        // A punctuation mark or the start of the text leaves the word empty, which ends the
        // search: in "no, cura" the comma keeps the "no" from denying anything.
        if (std::ranges::find(BETWEEN, word) == std::end(BETWEEN))
            return word == "no";
        before = before.substr(0, start);
    }
}

}

std::vector<std::string> certain_phrases(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    const std::u32string characters = text::to_characters(text);
    // Filled when the first place that isn't denied needs it, and then used again for the other
    // phrases.
    std::optional<std::vector<prose::Place>> reserves;
    const auto is_reserved = [&](const prose::Place& place) {
        if (!reserves) {
            reserves.emplace();
            for (const Phrases known : {reserves::doubts(reserves::Doubt::MOSTLY), reserves::CONDITIONS,
                                        Phrases(LIMITS), Phrases(NOT_ABSOLUTE)})
                for (const std::string_view phrase : known)
                    std::ranges::copy(search.find(phrase), std::back_inserter(*reserves));
        }
        // Both must share a character; to touch is not enough. "siempre" at 5 to 12 lies within
        // "casi siempre" at 0 to 12 and is reserved.
        return std::ranges::any_of(*reserves, [&](const prose::Place& reserve) {
            return reserve.start < place.end && place.start < reserve.end;
        });
    };
    std::vector<std::string> certain;
    // One free place is enough, even if the others are denied. Phrases come back as they were
    // given, in the same order.
    for (const std::string_view phrase : phrases)
        if (std::ranges::any_of(search.find(phrase), [&](const prose::Place& place) {
                return !is_denied(std::u32string_view(characters).substr(0, place.start)) &&
                       !is_reserved(place);
            }))
            certain.emplace_back(phrase);
    return certain;
}

}
