/*
 * Finds the words with which a text promises too much, in two groups: bait and absolutes. Some
 * bait is sought in the whole text at once; the rest goes sentence by sentence. A sentence that
 * only asks or is refuted is passed over, the others lose what follows a denial, and what remains
 * is compared with the lists. Exceptions are looked up in the sentence as it was written, since
 * the shortened one may have lost them.
 */
#include "editorial/language/promises.h"

#include "core/text.h"
#include "domain/spanish/certain_phrases.h"
#include "domain/spanish/claims/detection.h"
#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "editorial/language/denied.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// These promise whatever stands around them.
constexpr std::string_view CLICKBAIT[] = {
    "no vas a creer",         "no te lo vas a creer", "los médicos no quieren", "los médicos odian",
    "lo que nadie te cuenta", "lo que no te cuentan", "te cambiará la vida",    "esto lo cambia todo"};
// These do so unless they are asked about or denied.
constexpr std::string_view WONDERS[] = {"increíble",  "el secreto", "milagro",      "milagroso",
                                        "milagrosa",  "definitivo", "definitiva",   "impactante",
                                        "alucinante", "este truco", "el truco para"};
// "Un diente definitivo" is one of the second ones.
constexpr std::string_view NO_WONDERS[] = {"diente definitivo", "dientes definitivos"};
// A sentence with one of these counts unless it has a phrase of NO_PROMISES or tells a share. "100
// %" is here, and tells_share leaves it alone because it takes only percentages below 100.
constexpr std::string_view PROMISES[] = {
    "garantiza", "garantizan", "garantizado", "garantizada",    "sin riesgo",    "sin riesgos",   "cura",
    "curan",     "curar",      "curará",      "curarán",        "curarás",       "elimina",       "eliminan",
    "eliminar",  "100 %",      "100%",        "demostrado que", "demuestra que", "demuestran que"};
// An illness that heals, and what a body gets rid of.
constexpr std::string_view NO_PROMISES[] = {"se cura",   "se curan",     "se puede curar",
                                            "el cuerpo", "el riñón",     "los riñones",
                                            "el hígado", "el organismo", "la enzima"};
// They promise too much of an effect. Of people and habits they say what everybody knows.
constexpr std::string_view GENERALITIES[] = {"siempre", "nunca", "todos", "todas", "todo", "nadie"};
// One of these has to stand in the same sentence before a word of GENERALITIES counts.
constexpr std::string_view EFFECTS[] = {"funciona", "funcionan", "sirve",  "sirven",  "falla",    "fallan",
                                        "protege",  "protegen",  "evita",  "evitan",  "previene", "previenen",
                                        "quita",    "quitan",    "alivia", "alivian", "mejora",   "mejoran"};

// "¿Sabías que…?" and "por qué…" take for true what follows.
bool only_asks(std::string_view sentence)
{
    // Written without accents, as they are compared with the plain form of the sentence. "¿Sabías
    // que los antibióticos curan la gripe?" therefore doesn't pass as a mere question.
    constexpr std::string_view GIVEN[] = {"sabias que", "sabes que", "por que", "sabes por que"};
    return spoken::asks(sentence) && !spoken::opening_phrase(spoken::plain_sentence(sentence), GIVEN);
}

// Each part of a sentence up to where it denies: "Ningún antibiótico cura la gripe" promises nothing.
std::string without_denials(std::string_view sentence)
{
    constexpr std::string_view DENIALS[] = {"no",      "ni",      "tampoco", "ningún",
                                            "ninguna", "ninguno", "jamás",   "nada"};
    // "La vitamina C no cura el resfriado" leaves "La vitamina C , ", so "cura" is gone. In "No es
    // caro, cura la tos" only the first part is emptied, and the promise in the second stays.
    std::string kept;
    std::size_t start = 0;
    while (start < sentence.size()) {
        // Without a further sign the part reaches to the end of the sentence, and start then goes
        // past it, which ends the loop.
        const std::size_t end = std::min(sentence.find_first_of(",;:", start), sentence.size());
        const std::string_view part = sentence.substr(start, end - start);
        std::size_t length = part.size();
        for (const std::string_view word : text::words(part))
            if (spoken::is_one_of(text::lower(word), DENIALS)) {
                // The distance between the two pointers is the place of the word in bytes. It
                // holds only as long as the words are views into the part and not copies.
                length = static_cast<std::size_t>(word.data() - part.data());
                break;
            }
        // The comma keeps the parts separate, so that the end of one and the beginning of the next
        // don't stand side by side as one phrase.
        kept += fmt::format("{}, ", part.substr(0, length));
        start = end + 1;
    }
    return kept;
}

// "Cura a nueve de cada diez" tells how often it does.
bool tells_share(std::string_view sentence)
{
    constexpr std::string_view MANY[] = {"mayoría", "muchos", "muchas", "de cada"};
    return !phrases_in(sentence, MANY).empty() ||
           std::ranges::any_of(read_amounts(sentence), [](const Amount& amount) {
               // "Cura al 90 %" tells a share; "cura al 100 %" doesn't and remains a promise.
               return amount.kind == AmountKind::PERCENTAGE && amount.number < 100;
           });
}

}

std::vector<std::string> phrases_in(std::string_view text, std::span<const std::string_view> phrases)
{
    // Prepared once for the text and then asked for each phrase. A phrase that occurs several
    // times is still listed once.
    const prose::PhraseSearch search(text);
    std::vector<std::string> found;
    for (const std::string_view phrase : phrases)
        if (!search.find(phrase).empty())
            found.emplace_back(phrase);
    return found;
}

Promises promises_of(std::string_view text)
{
    // These are taken from the whole text before any sentence is passed over, so they count in a
    // question or a denial too.
    Promises found{.bait = phrases_in(text, CLICKBAIT), .absolutes = {}};
    // Only at the very beginning and in this spelling. "Urgente" needs its colon, because without
    // one it may be an ordinary adjective.
    if (text.starts_with("URGENTE") || text.starts_with("Urgente:"))
        found.bait.emplace_back("urgente");
    // Keeps each phrase once, in the order in which it was first found, although several sentences
    // may have it.
    const auto add = [](std::vector<std::string>& all, const std::vector<std::string>& more) {
        for (const std::string& phrase : more)
            if (std::ranges::find(all, phrase) == all.end())
                all.push_back(phrase);
    };
    const auto sentences = prose::sentences(text);
    for (std::size_t index = 0; index < sentences.size(); ++index) {
        const std::string& sentence = sentences[index].text;
        // The whole list goes along with the index, since a refutation can stand in another
        // sentence: "Dicen que el limón cura el cáncer. No."
        if (only_asks(sentence) || is_taken_back(sentences, index))
            continue;
        const std::string stated = without_denials(sentence);
        // One exception in the sentence sets aside all of its wonders.
        if (phrases_in(sentence, NO_WONDERS).empty())
            add(found.bait, certain_phrases(stated, WONDERS));
        // Comes after the wonders on purpose of the result: advice can still be bait, but its
        // "siempre" or "nunca" is no absolute, as in "Tómalo siempre que tu médico lo indique".
        if (claims::classify_sentence(sentence) == ClaimKind::RECOMMENDATION)
            continue;
        // "La gripe se cura sola" has "cura" from the list, but "se cura" excuses it.
        if (phrases_in(sentence, NO_PROMISES).empty() && !tells_share(sentence))
            add(found.absolutes, certain_phrases(stated, PROMISES));
        if (!phrases_in(stated, EFFECTS).empty())
            add(found.absolutes, certain_phrases(stated, GENERALITIES));
    }
    return found;
}

}
