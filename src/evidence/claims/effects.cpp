#include "evidence/claims/effects.h"

#include "core/text.h"
#include "domain/claims/phrases.h"
#include "domain/figures/units.h"

#include <algorithm>
#include <optional>

namespace vellamor::evidence
{

namespace
{

using claims::Phrases;

// In these lists a blank at the end stands for a whole word; the others tell how one begins.
constexpr std::string_view LESS[] = {
    "adelgaz", "weight loss", "lost weight", "pierde ",  "pierden ", "perder ", "perdida de ", "reduc",
    "reduj",   "disminu",     "descien",     "descend",  "baja ",    "bajan ",  "bajar ",      "bajo un ",
    "acort",   "previen",     "preven",      "proteg",   "protej",   "evit",    "alivi",       "calma",
    "quita ",  "quitan ",     "quitar ",     "frena",    "libra ",   "ahorra",  "elimin",      "decreas",
    "declin",  "diminish",    "lowers ",     "lowered ", "lower ",   "fewer ",  "less ",       "fell ",
    "fall by", "falls by",    "shorten",     "shorter ", "prevent",  "protect", "halved ",     "relie",
    "eased ",  "eases ",      "attenuat",    "menor ",   "menores ", "menos ",  "suppress",    "inhibit",
    "drop",    "descenso",    "bajo ",       "bajaron "};
constexpr std::string_view MORE[] = {
    "transmit",  "contagia",  "engord",  "gained ", "weight gain", "gana peso", "ganan ",    "aument",
    "increment", "sube ",     "suben ",  "subir ",  "subio ",      "eleva",     "mayor ",    "alarga",
    "prolong",   "provoc",    "causa ",  "causan ", "causar ",     "produce ",  "producen ", "duplica",
    "triplica",  "multiplic", "mas ",    "caused ", "causes ",     "cause ",    "induce",    "increas",
    "rais",      "rose ",     "higher ", "more ",   "greater ",    "doubl",     "tripl",     "longer ",
    "empeor",    "worse",     "impair",  "dana ",   "danan "};
// Better, worse and useful: of a complaint there is less, of what people want there is more.
constexpr std::string_view BETTER[] = {"mejor",    "improv",  "better ",  "cura ",  "curan ",
                                       "curar ",   "cure ",   "cured ",   "cures ", "eficaz",
                                       "eficaces", "efectiv", "effectiv", "sirve",  "funciona",
                                       "ayuda ",   "ayudan ", "fortalec", "benefi", "cuida "};
constexpr std::string_view WORSE[] = {"empeor", "worse", "impair", "dana ", "danan ", "perjudic"};
constexpr std::string_view FAILS[] = {"ineficaz", "inutil", "ineffective", "useless"};
// They say something only behind a "no".
constexpr std::string_view ANY_EFFECT[] = {
    "significant ", "significativ", "efecto",    "effect ", "effects ", "affect",      "diferencia",
    "difference",   "differ ",      "differed ", "influy",  "asocia",   "associated ", "evidence "};
constexpr std::string_view TIED[] = {"associated with ", "linked to "};
constexpr std::string_view SAME[] = {"similar", "comparable ", "parecid", "unchanged ", "did not change"};
constexpr std::string_view WANTED[] = {
    "vida",    "vivir",    "life",    "surviv",    "superviv", "live",   "calidad",  "quality", "sleep",
    "sueno",   "dorm",     "duerm",   "memor",     "cogni",    "fuerza", "strength", "densid",  "densit",
    "equilib", "balance",  "funci",   "function",  "animo",    "mood",   "vision",   "vista",   "defensas",
    "immun",   "movil",    "mobil",   "bienestar", "wellb",    "salud",  "health",   "capacid", "capacity",
    "reflej",  "concentr", "control", "sensitiv",  "sensib",   "remis"};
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
    "entre ",   "with ",   "among ", "at ",     "by ",    "compared ", "versus ",   "vs ",
    "than ",    "over ",   "after ", "during ", "when ",  "from ",     "con ",      "tras ",
    "durante ", "cuando ", "que ",   "frente ", "hasta ", "desde ",    "respecto ", "in ",
    "en ",      "and ",    "y ",     "por ",    "was ",   "were ",     "gracias ",  "si ",
    "mas ",     "mejor ",  "as ",    "to ",     "un ",    "relative "};
// What is told behind them is what they speak of: "an increase in cancer", "eficaz contra la gripe".
constexpr std::string_view LEADS[] = {"on ",       "sobre ", "in ",   "of ",   "de ",     "del ",     "en ",
                                      "a ",        "al ",    "for ",  "para ", "contra ", "against ", "from ",
                                      "frente a ", "entre ", "with ", "la ",   "los "};
constexpr std::string_view NOUNS[] = {
    "increase ", "decrease ", "reduction",  "improvement", "decline ", "rise ",      "difference",
    "effect ",   "effects ",  "effective ", "efficac",     "aumento ", "reduccion",  "disminucion",
    "descenso ", "mejora ",   "mejoria ",   "diferencia",  "efecto",   "eficaz ",    "eficaces ",
    "sirve",     "funciona",  "proteg",     "protect",     "ayuda ",   "ayudan ",    "associated ",
    "asocia",    "evidence ", "benefi",     "efectiv",     "relief ",  "prevention "};
constexpr std::string_view PASSIVE[] = {"was", "were", "been", "is", "are", "be", "fue", "fueron", "being"};
// In "weight gain" and "engorda", the outcome is in the word.
constexpr std::string_view OF_WEIGHT[] = {
    "engord",       "adelgaz",     "gained ",      "weight gain",     "weight loss",
    "lost weight",  "gana peso",   "ganan peso",   "ganan mas peso",  "pierde peso",
    "pierden peso", "perder peso", "perder kilos", "aumento de peso", "perdida de peso"};
constexpr std::string_view HEDGES[] = {
    "no hay prueba", "no hay evidencia", "no esta claro", "no se sabe", "insuficiente",
    "puede ",        "pueden ",          "may ",          "might ",     "could ",
    "suggest",       "appear",           "possib",        "potential",  "preliminar",
    "unclear ",      "podria",           "parece",        "sugier",     "posib",
    "quiza",         "tal vez ",         "puede que ",    "hypothes",   "apunta a",
    "exploratori",   "piloto ",          "pilot ",        "indicios"};

class Reader
{
public:
    explicit Reader(std::string_view sentence) : text(claims::folded(sentence) + " ")
    {
        const std::string marks = text;
        // So that a whole word is one before a full stop too.
        std::ranges::replace_if(
            text, [](char mark) { return std::string_view(",;:.()!?").find(mark) != std::string_view::npos; },
            ' ');
        std::size_t end = 0;
        std::size_t clause = 0;
        for (const std::string_view word : text::words(text)) {
            const auto start = static_cast<std::size_t>(word.data() - text.data());
            const std::string_view between = std::string_view(marks).substr(end, start - end);
            words.push_back(word);
            // The point of "8.7" parts nothing.
            const bool is_in_number = between.size() == 1 && text::is_digit(word.front()) && end > 0 &&
                                      text::is_digit(marks[end - 1]);
            if ((!is_in_number && between.find_first_of(",;:.()") != between.npos) ||
                begins(words.size() - 1, CLAUSES))
                ++clause;
            clauses.push_back(clause);
            end = start + word.size();
        }
    }

    std::vector<SaidEffect> read()
    {
        for (std::size_t at = 0; at < words.size(); ++at)
            told_by_word.push_back(read_told(at));
        std::optional<bool> hedged;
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
            // "No benefit in pregnant women" names those who have none of anything.
            if (is_denied && names_people(outcome))
                outcome.clear();
            // Nothing in the sentence says what "no significant difference" is about.
            if (outcome.empty() && *told != Effect::NONE && !is_denied)
                continue;
            if (*told != Effect::NONE && !tells_quality(at) && is_wanted(outcome))
                told = turned(*told);
            if (*told != Effect::NONE && has_less_of_cause(at))
                told = turned(*told);
            if (!hedged)
                hedged = is_hedged(claims::FoldedSentence(text));
            const bool is_denial = is_denied && *told != Effect::NONE;
            said.push_back({.effect = is_denied ? Effect::NONE : *told,
                            .denied = is_denial ? told : std::nullopt,
                            .outcome = std::move(outcome),
                            .is_hedged = *hedged});
        }
        return std::move(said);
    }

private:
    static Effect turned(Effect effect) { return effect == Effect::BETTER ? Effect::WORSE : Effect::BETTER; }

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

    std::optional<Effect> told_at(std::size_t at) const { return told_by_word[at]; }

    std::optional<Effect> read_told(std::size_t at) const
    {
        constexpr std::string_view NO_AMOUNTS[] = {
            "menores de ", "mayores de ", "menor de ",     "mayor de ",        "mayores de",
            "menos de ",   "mas de ",     "less than ",    "more than ",       "lower than ",
            "lower limit", "mas o menos", "more or less",  "higher education", "mas rapido",
            "mas tarde",   "mas alla",    "more research", "mas facil",        "low dose"};
        // "quita más días de dolor"
        const bool is_intensive =
            words[at] == "mas" && at > 0 && (begins(at - 1, LESS) || begins(at - 1, BETTER));
        if (begins(at, NO_AMOUNTS) || is_intensive)
            return std::nullopt;
        // "associated with stroke" means more of it, "associated with fewer strokes" speaks for itself.
        if (begins(at, TIED) && !begins(at + 2, LESS) && !begins(at + 2, MORE) && !begins(at + 3, LESS) &&
            !begins(at + 3, MORE))
            return Effect::WORSE;
        if (tells_quality(at))
            return begins(at, WORSE) ? Effect::WORSE : Effect::BETTER;
        // Most outcomes are complaints.
        if (begins(at, LESS))
            return Effect::BETTER;
        return begins(at, MORE) ? std::optional(Effect::WORSE) : std::nullopt;
    }

    bool tells_quality(std::size_t at) const { return begins(at, BETTER) || begins(at, WORSE); }

    static bool is_wanted(std::string_view outcome)
    {
        return std::ranges::any_of(text::split(outcome, ' '), [](std::string_view word) {
            return std::ranges::any_of(WANTED,
                                       [&](std::string_view wanted) { return word.starts_with(wanted); });
        });
    }

    static bool names_people(std::string_view outcome)
    {
        const auto named = text::split(outcome, ' ');
        return std::ranges::any_of(named, is_people);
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
        constexpr std::size_t REACH = 5;
        const auto first =
            static_cast<std::size_t>(std::ranges::find(clauses, clauses[at]) - clauses.begin());
        for (std::size_t before = first; before < std::min(at, first + REACH); ++before)
            if (begins(before, WITHOUT) && !begins(before, NEGATIONS_ALONE) && is_cause(before, at))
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

    bool is_passive(std::size_t at) const
    {
        // "was significantly reduced", but "significantly reduced pain"
        const std::size_t before = at > 1 && words[at - 1].ends_with("ly") ? at - 2 : at - 1;
        return at > 0 && std::ranges::find(PASSIVE, words[before]) != std::end(PASSIVE);
    }

    // What follows the verb, or else what stands before it: "reduced falls", "falls were reduced".
    std::string outcome_at(std::size_t at) const
    {
        // They say themselves of what there is more or less.
        if (begins(at, OF_WEIGHT))
            return "weight ";
        const bool stands_behind = is_passive(at) && !begins(at, NOUNS) && !begins(at, QUANTITIES);
        std::string outcome = stands_behind ? "" : words_behind(at);
        return outcome.empty() ? words_before(at) : outcome;
    }

    static constexpr std::string_view QUANTITIES[] = {"less ",    "more ",  "fewer ", "higher ", "lower ",
                                                      "greater ", "menos ", "mas ",   "mayor ",  "menor "};

    static bool says_something(std::string_view word)
    {
        constexpr std::string_view NOTHING[] = {
            "outcome",       "outcomes",    "primary",      "secondary",   "endpoint",      "net",
            "statistically", "any",         "change",       "changes",     "found",         "was",
            "risk",          "riesgo",      "riesgos",      "significant", "significantly", "difference",
            "differences",   "effect",      "effects",      "benefit",     "evidence",      "diferencia",
            "diferencias",   "efecto",      "efectos",      "the",         "los",           "las",
            "number",        "numero",      "rate",         "rates",       "incidence",     "incidencia",
            "del",           "sus",         "their",        "relative",    "absolute",      "levels",
            "niveles",       "posibilidad", "probabilidad", "likely",      "common",        "frecuente",
            "often",         "frecuentes",  "frequent",     "menudo",      "between",       "groups",
            "grupos",        "group",       "grupo",        "tasa",        "faster",        "rapido",
            "for",           "una",         "uno",          "unos",        "unas",          "was",
            "were",          "did",         "had",          "has",         "all",           "both",
            "there",         "hubo",        "this",         "that",        "these",         "esta",
            "este",          "estos",       "more",         "less",        "menos",         "mas",
            "mayor",         "menor",       "not",          "nor",         "ser",           "son",
            "muy",           "mucho",       "cantidad",     "and"};
        return word.size() >= 3 && !text::is_digit(word.front()) &&
               std::ranges::find(NOTHING, word) == std::end(NOTHING);
    }

    // A better life is no longer one.
    bool is_of_quality(std::size_t at) const
    {
        return at > 1 && (words[at - 2] == "quality" || words[at - 2] == "calidad");
    }

    std::string words_behind(std::size_t at) const
    {
        constexpr std::size_t MOST = 8;
        std::string outcome;
        std::size_t next = at + 1;
        if ((begins(at, NOUNS) && begins(next, LEADS)) || (next < words.size() && words[next] == "que"))
            ++next;
        if (next < words.size() && words[next] == "mas")
            ++next;
        for (const std::size_t first = next; next < std::min(first + MOST, words.size()); ++next) {
            if (clauses[next] != clauses[at] || begins(next, ENDS) || begins(next, NEGATIONS))
                break;
            if (says_something(words[next]) && !is_of_quality(next))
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
            if (says_something(words[before]) && !is_of_quality(before))
                outcome.append(words[before]).append(" ");
        }
        return outcome;
    }

    std::string text;
    std::vector<std::string_view> words;
    std::vector<std::size_t> clauses;
    std::vector<std::optional<Effect>> told_by_word;
    std::vector<SaidEffect> said;
};

}

bool bears_out(const SaidEffect& result, const SaidEffect& claimed)
{
    return result.effect == claimed.effect ||
           (claimed.effect == Effect::NONE && claimed.denied && result.effect != claimed.denied);
}

std::vector<SaidEffect> effects_in(std::string_view sentence)
{
    return Reader(sentence).read();
}

bool is_hedged(const claims::FoldedSentence& sentence)
{
    return sentence.has(HEDGES);
}

}
