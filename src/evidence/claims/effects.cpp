#include "evidence/claims/effects.h"

#include "core/text.h"
#include "domain/claims/phrases.h"

#include <algorithm>
#include <optional>

namespace vellamor::evidence
{

namespace
{

using claims::Phrases;

// In these lists a blank at the end stands for a whole word; the others tell how one begins.
constexpr std::string_view LESS[] = {
    "reduc",    "reduj",    "disminu",  "descien", "descend", "baja ",    "bajan ",  "bajar ",   "bajo un ",
    "acort",    "previen",  "preven",   "proteg",  "protej",  "evit",     "alivi",   "calma",    "quita ",
    "quitan ",  "quitar ",  "frena",    "libra ",  "ahorra",  "elimin",   "decreas", "declin",   "diminish",
    "lowers ",  "lowered ", "lower ",   "fewer ",  "less ",   "fell ",    "fall by", "falls by", "shorten",
    "shorter ", "prevent",  "protect",  "halved ", "relie",   "eased ",   "eases ",  "attenuat", "menor ",
    "menores ", "menos ",   "suppress", "inhibit", "drop",    "descenso", "bajo ",   "bajaron "};
constexpr std::string_view MORE[] = {
    "aument",  "increment", "sube ",     "suben ",  "subir ",  "subio ",   "eleva",    "mayor ",
    "alarga",  "prolong",   "provoc",    "causa ",  "causan ", "causar ",  "produce ", "producen ",
    "duplica", "triplica",  "multiplic", "mas ",    "caused ", "causes ",  "cause ",   "induce",
    "increas", "rais",      "rose ",     "higher ", "more ",   "greater ", "doubl",    "tripl",
    "longer ", "empeor",    "worse",     "impair",  "dan ",    "da ",      "dana ",    "danan "};
// Better, worse and useful: of a complaint there is less, of what people want there is more.
constexpr std::string_view BETTER[] = {"mejor",    "improv",  "better ",  "cura ",  "curan ",
                                       "curar ",   "cure ",   "cured ",   "cures ", "eficaz",
                                       "eficaces", "efectiv", "effectiv", "sirve",  "funciona",
                                       "ayuda ",   "ayudan ", "fortalec", "benefi", "cuida "};
constexpr std::string_view WORSE[] = {"empeor", "worse", "impair", "dana ", "danan ", "perjudic"};
constexpr std::string_view FAILS[] = {"ineficaz", "inutil", "ineffective", "useless"};
// They say something only behind a "no".
constexpr std::string_view ANY_EFFECT[] = {"efecto",     "effect ",    "effects ",    "affect",
                                           "diferencia", "difference", "differ ",     "differed ",
                                           "influy",     "asocia",     "associated ", "evidence "};
constexpr std::string_view SAME[] = {"similar", "comparable ", "parecid", "unchanged ", "did not change"};
constexpr std::string_view WANTED[] = {
    "vida",    "vivir",    "life",   "surviv",   "superviv", "live",      "calidad",  "quality", "sleep",
    "sueno",   "dorm",     "duerm",  "memor",    "cogni",    "fuerza",    "strength", "densid",  "densit",
    "equilib", "balance",  "funci",  "function", "animo",    "mood",      "vision",   "vista",   "defensas",
    "immun",   "hueso",    "bone",   "movil",    "mobil",    "bienestar", "wellb",    "salud",   "health",
    "capacid", "capacity", "reflej", "concentr", "control",  "sensitiv",  "sensib",   "remis"};
constexpr std::string_view NEGATIONS[] = {"no ",    "ni ",      "tampoco ", "nunca ",   "not ",
                                          "nor ",   "neither ", "sin ",     "without ", "failed ",
                                          "ningun", "apenas ",  "cannot ",  "never "};
constexpr std::string_view NO_NEGATIONS[] = {"no solo ", "not only ", "no more than ", "no obstante "};
constexpr std::string_view CLAUSES[] = {"but ",     "pero ",     "although ", "aunque ",
                                        "whereas ", "mientras ", "while ",    "despite "};
// Of what causes it there is less: "comer con menos sal", "smoking cessation".
constexpr std::string_view WITHOUT[] = {
    "dejar de ", "deja de ", "falta de ",   "deficien", "sin ",     "cessation",  "quitting ", "absence ",
    "lack ",     "restric",  "low ",        "invers",   "reducir ", "reduction ", "reducing ", "bajar ",
    "menos ",    "less ",    "comer menos", "lower ",   "fewer ",   "poco ",      "poca "};
// Behind these begins another part of the sentence.
constexpr std::string_view ENDS[] = {
    "with ",   "among ", "at ",     "by ",    "compared ", "versus ",   "vs ",   "than ",
    "over ",   "after ", "during ", "when ",  "from ",     "con ",      "tras ", "durante ",
    "cuando ", "que ",   "frente ", "hasta ", "desde ",    "respecto ", "in ",   "en ",
    "and ",    "y ",     "por ",    "was ",   "were ",     "gracias ",  "si ",   "mas ",
    "mejor ",  "as ",    "to ",     "un ",    "relative "};
// What is told behind them is what they speak of: "an increase in cancer", "eficaz contra la gripe".
constexpr std::string_view LEADS[] = {"in ",       "of ",    "de ",   "del ",    "en ",      "a ",
                                      "al ",       "for ",   "para ", "contra ", "against ", "from ",
                                      "frente a ", "entre ", "with ", "la ",     "los "};
constexpr std::string_view NOUNS[] = {
    "increase ", "decrease ", "reduction",  "improvement", "decline ", "rise ",      "difference",
    "effect ",   "effects ",  "effective ", "efficac",     "aumento ", "reduccion",  "disminucion",
    "descenso ", "mejora ",   "mejoria ",   "diferencia",  "efecto",   "eficaz ",    "eficaces ",
    "sirve",     "funciona",  "proteg",     "protect",     "ayuda ",   "ayudan ",    "associated ",
    "asocia",    "evidence ", "benefi",     "efectiv",     "relief ",  "prevention "};
constexpr std::string_view PASSIVE[] = {"was",           "were", "been",   "is",       "are",  "be",
                                        "significantly", "fue",  "fueron", "markedly", "also", "being"};
constexpr std::string_view HEDGES[] = {
    "may ",     "might ",   "could ",      "suggest", "appear", "possib",  "potential", "preliminar",
    "unclear ", "podria",   "parece",      "sugier",  "posib",  "quiza",   "tal vez ",  "puede que ",
    "hypothes", "apunta a", "exploratori", "piloto ", "pilot ", "indicios"};

class Reader
{
public:
    explicit Reader(std::string_view sentence) : text(claims::folded(sentence) + " ")
    {
        std::size_t end = 0;
        std::size_t clause = 0;
        for (const std::string_view word : text::words(text)) {
            const auto start = static_cast<std::size_t>(word.data() - text.data());
            const std::string_view between = std::string_view(text).substr(end, start - end);
            words.push_back(word);
            if (between.find_first_of(",;:.()") != between.npos || begins(words.size() - 1, CLAUSES))
                ++clause;
            clauses.push_back(clause);
            end = start + word.size();
        }
    }

    std::vector<SaidEffect> read()
    {
        const bool hedged = is_hedged(text);
        bool is_denied = false;
        for (std::size_t at = 0; at < words.size(); ++at) {
            if (at > 0 && clauses[at] != clauses[at - 1])
                is_denied = false;
            // "did not reduce pain and improved sleep"
            if (is_denied && at > 0 && (words[at - 1] == "and" || words[at - 1] == "y") && told_at(at))
                is_denied = false;
            if (begins(at, NEGATIONS) && !begins(at, NO_NEGATIONS)) {
                is_denied = true;
                continue;
            }
            auto told = told_at(at);
            if (is_denied && !told && begins(at, ANY_EFFECT))
                told = Effect::NONE;
            if (begins(at, SAME) || begins(at, FAILS))
                told = Effect::NONE;
            if (!told || is_subject(at))
                continue;
            std::string outcome = outcome_at(at);
            if (outcome.empty())
                continue;
            Effect effect = is_denied ? Effect::NONE : *told;
            if (effect != Effect::NONE && tells_quality(at) && is_wanted(outcome))
                effect = turned(effect);
            if (effect != Effect::NONE && has_less_of_cause(at))
                effect = turned(effect);
            said.push_back({effect, std::move(outcome), hedged});
        }
        return std::move(said);
    }

private:
    static Effect turned(Effect effect) { return effect == Effect::MORE ? Effect::LESS : Effect::MORE; }

    std::string_view rest(std::size_t at) const
    {
        return std::string_view(text).substr(static_cast<std::size_t>(words[at].data() - text.data()));
    }

    bool begins(std::size_t at, Phrases phrases) const
    {
        return at < words.size() && std::ranges::any_of(phrases, [&](std::string_view phrase) {
                   return rest(at).starts_with(phrase);
               });
    }

    std::optional<Effect> told_at(std::size_t at) const
    {
        constexpr std::string_view NO_AMOUNTS[] = {
            "menos de ",   "mas de ",     "less than ",    "more than ",       "lower than ",
            "lower limit", "mas o menos", "more or less",  "higher education", "mas rapido",
            "mas tarde",   "mas alla",    "more research", "mas facil",        "low dose"};
        if (begins(at, NO_AMOUNTS))
            return std::nullopt;
        if (tells_quality(at))
            return begins(at, WORSE) ? Effect::MORE : Effect::LESS;
        if (begins(at, LESS))
            return Effect::LESS;
        return begins(at, MORE) ? std::optional(Effect::MORE) : std::nullopt;
    }

    bool tells_quality(std::size_t at) const { return begins(at, BETTER) || begins(at, WORSE); }

    static bool is_wanted(std::string_view outcome)
    {
        return std::ranges::any_of(text::split(outcome, ' '), [](std::string_view word) {
            return std::ranges::any_of(WANTED,
                                       [&](std::string_view wanted) { return word.starts_with(wanted); });
        });
    }

    // "Reducir la sal baja la tensión": the first of them only says of what there is less.
    bool is_subject(std::size_t at) const
    {
        constexpr std::string_view CAUSES[] = {"reducir ", "reducing ", "reduction ", "bajar ",
                                               "menos ",   "less ",     "lower ",     "fewer ",
                                               "restric",  "aumentar ", "increasing "};
        if (!begins(at, CAUSES) || (at > 0 && clauses[at - 1] == clauses[at] && can_do(at - 1)))
            return false;
        for (std::size_t next = at + 1; next < words.size() && clauses[next] == clauses[at]; ++next)
            if (told_at(next) && !begins(next, ENDS))
                return true;
        return false;
    }

    // "puede reducir", "helps to reduce"
    bool can_do(std::size_t at) const
    {
        constexpr std::string_view HELPERS[] = {
            "puede", "pueden", "podria", "podrian",  "a",      "logra", "may",  "can",
            "could", "might",  "to",     "with",     "had",    "has",   "have", "significantly",
            "a",     "para",   "de",     "tuvieron", "tienen", "tiene", "not",  "no"};
        return std::ranges::find(HELPERS, words[at]) != std::end(HELPERS);
    }

    // Looks for it before the verb, where causes stand, and in "on the low-sodium diet".
    bool has_less_of_cause(std::size_t at) const
    {
        for (std::size_t before = 0; before < at; ++before)
            if (clauses[before] == clauses[at] && begins(before, WITHOUT) &&
                !begins(before, NEGATIONS_ALONE) && is_cause(before, at))
                return true;
        constexpr std::string_view POOR[] = {"low sodium", "low-sodium", "low salt",  "low-salt",
                                             "low fat",    "low-fat",    "low carb",  "low-carb",
                                             "sin sal",    "dejar de ",  "cessation", "restriction"};
        for (std::size_t behind = at + 1; behind < words.size() && clauses[behind] == clauses[at]; ++behind)
            if (begins(behind, POOR))
                return true;
        return false;
    }

    bool is_cause(std::size_t before, std::size_t at) const
    {
        // Another effect that was told on the way there ends the cause.
        for (std::size_t between = before + 1; between < at; ++between)
            if (words[between] == "and" || words[between] == "y")
                return false;
        return is_subject(before) || !told_at(before);
    }

    static constexpr std::string_view NEGATIONS_ALONE[] = {"no "};

    // What follows the verb, or else what stands before it: "reduced falls", "falls were reduced".
    std::string outcome_at(std::size_t at) const
    {
        const bool is_passive = at > 0 && std::ranges::find(PASSIVE, words[at - 1]) != std::end(PASSIVE) &&
                                !begins(at, NOUNS) && !begins(at, QUANTITIES);
        std::string outcome = is_passive ? "" : words_behind(at);
        return outcome.empty() ? words_before(at) : outcome;
    }

    static constexpr std::string_view QUANTITIES[] = {"less ",    "more ",  "fewer ", "higher ", "lower ",
                                                      "greater ", "menos ", "mas ",   "mayor ",  "menor "};

    static bool says_something(std::string_view word)
    {
        constexpr std::string_view NOTHING[] = {
            "risk",      "riesgo",     "riesgos", "significant", "significantly", "the",
            "los",       "las",        "number",  "numero",      "rate",          "rates",
            "incidence", "incidencia", "del",     "sus",         "their",         "relative",
            "absolute",  "levels",     "niveles", "posibilidad", "probabilidad",  "likely",
            "common",    "frecuente",  "often",   "frecuentes",  "frequent",      "menudo",
            "between",   "groups",     "grupos",  "group",       "grupo",         "tasa",
            "faster",    "rapido",     "for",     "una",         "uno",           "unos",
            "unas",      "was",        "were",    "did",         "had",           "has",
            "all",       "both",       "there",   "hubo",        "this",          "that",
            "these",     "esta",       "este",    "estos",       "more",          "less",
            "menos",     "mas",        "mayor",   "menor",       "not",           "nor",
            "ser",       "son",        "muy",     "mucho",       "cantidad",      "and"};
        return word.size() >= 3 && !text::is_digit(word.front()) &&
               std::ranges::find(NOTHING, word) == std::end(NOTHING);
    }

    std::string words_behind(std::size_t at) const
    {
        constexpr std::size_t MOST = 8;
        std::string outcome;
        std::size_t next = at + 1;
        if (begins(at, NOUNS) && begins(next, LEADS))
            ++next;
        for (const std::size_t first = next; next < std::min(first + MOST, words.size()); ++next) {
            if (clauses[next] != clauses[at] || begins(next, ENDS) || begins(next, NEGATIONS))
                break;
            if (says_something(words[next]))
                outcome.append(words[next]).append(" ");
        }
        return outcome;
    }

    std::string words_before(std::size_t at) const
    {
        constexpr std::size_t MOST = 9;
        std::string outcome;
        for (std::size_t back = 1; back <= std::min(at, MOST); ++back) {
            const std::size_t before = at - back;
            if (clauses[before] != clauses[at] || (told_at(before) && !begins(before, NOUNS)))
                break;
            if (says_something(words[before]))
                outcome.append(words[before]).append(" ");
        }
        return outcome;
    }

    std::string text;
    std::vector<std::string_view> words;
    std::vector<std::size_t> clauses;
    std::vector<SaidEffect> said;
};

}

std::vector<SaidEffect> effects_in(std::string_view sentence)
{
    return Reader(sentence).read();
}

bool is_hedged(std::string_view folded_sentence)
{
    return claims::FoldedSentence(folded_sentence).has(HEDGES);
}

}
