/*
 * Sorts Spanish and English words by the part they play when a sentence is searched for effects:
 * direction of a change, its worth, denial, comparison, and where the name of the outcome starts
 * and stops. Many entries are matched as the beginning of the text from a given word on, so one
 * entry may run over several words; PASSIVE and NOTHING are compared with one whole word instead.
 * Some words stand in more than one table, and then the order in which effects.cpp asks the tables
 * decides. A word added to one table can therefore change what another one yields.
 */
#pragma once

#include <string_view>

// The words by which Spanish and English tell of effects, as effects.cpp reads them: in small letters without
// accents. A blank at the end stands for a whole word; the others tell how one begins.
namespace vellamor::evidence
{

// Read as good news at first, and turned when the outcome is in WANTED: "reduced pain" stays
// BETTER, "reduced sleep" becomes WORSE. The blank behind "baja " keeps "bajada" out, while "drop"
// without one also finds "dropped".
inline constexpr std::string_view LESS[] = {
    "adelgaz", "weight loss", "lost weight", "pierde ",  "pierden ", "perder ", "perdida de ", "reduc",
    "reduj",   "disminu",     "descien",     "descend",  "baja ",    "bajan ",  "bajar ",      "bajo un ",
    "acort",   "previen",     "preven",      "proteg",   "protej",   "evit",    "alivi",       "calma",
    "quita ",  "quitan ",     "quitar ",     "frena",    "libra ",   "ahorra",  "elimin",      "decreas",
    "declin",  "diminish",    "lowers ",     "lowered ", "lower ",   "fewer ",  "less ",       "fell ",
    "fall by", "falls by",    "shorten",     "shorter ", "prevent",  "protect", "halved ",     "relie",
    "eased ",  "eases ",      "attenuat",    "menor ",   "menores ", "menos ",  "suppress",    "inhibit",
    "drop",    "descenso",    "bajo ",       "bajaron "};
// The mirror of LESS: WORSE at first, BETTER once the outcome is something wanted. "worse",
// "impair", "empeor" and "dana " stand in WORSE too, which read_told asks first. Here they let
// speaks_for_itself see that "linked to worse sleep" needs no verdict from "linked".
inline constexpr std::string_view MORE[] = {
    "transmit",  "contagia",  "engord",  "gained ", "weight gain", "gana peso", "ganan ",    "aument",
    "increment", "sube ",     "suben ",  "subir ",  "subio ",      "eleva",     "mayor ",    "alarga",
    "prolong",   "provoc",    "causa ",  "causan ", "causar ",     "produce ",  "producen ", "duplica",
    "triplica",  "multiplic", "mas ",    "caused ", "causes ",     "cause ",    "induce",    "increas",
    "rais",      "rose ",     "higher ", "more ",   "greater ",    "doubl",     "tripl",     "longer ",
    "empeor",    "worse",     "impair",  "dana ",   "danan "};
// Better, worse and useful: of a complaint there is less, of what people want there is more.
inline constexpr std::string_view BETTER[] = {
    "aceler",   "hasten", "mejor",   "improv",   "better ",  "cura ",   "curan ",   "curar ",
    "cure ",    "cured ", "cures ",  "eficaz",   "eficaces", "efectiv", "effectiv", "sirve",
    "funciona", "ayuda ", "ayudan ", "fortalec", "benefi",   "cuida "};
// A wanted outcome does not turn these: "impaired sleep" stays WORSE. If "impair" stood only in
// MORE, it would be turned to BETTER, because sleep is in WANTED.
inline constexpr std::string_view WORSE[] = {"retras", "delay", "empeor", "worse",
                                             "impair", "dana ", "danan ", "perjudic"};
// They give NONE without any "no" before them. They need a table of their own because matching
// starts at the front of a word, so "eficaz" in BETTER does not find "ineficaz".
inline constexpr std::string_view FAILS[] = {"ineficaz", "inutil", "ineffective", "useless"};
// They say something only behind a "no".
inline constexpr std::string_view ANY_EFFECT[] = {
    "different ", "distint", "significant ", "significativ", "efecto",      "effect ",
    "effects ",   "affect",  "diferencia",   "difference",   "differ ",     "differed ",
    "influy",     "asocia",  "associated ",  "evidence ",    "association "};
// Each entry is two words long, and read_told goes on looking two words further. An entry of
// another length would make it start at the wrong word.
inline constexpr std::string_view TIED[] = {"associated with ", "linked to "};
// They give NONE without a "no" too, except right behind a word such as "effect" or "benefit",
// where it is the effects that are alike and not the outcomes.
inline constexpr std::string_view SAME[] = {"same ",       "equal ",  "unrelated ", "similar",
                                            "comparable ", "parecid", "unchanged ", "did not change"};
// More of these is good and less is bad. They are compared with one word of the outcome at a time,
// from its front, so "memor" finds both "memory" and "memoria". They turn the verdicts of LESS and
// MORE, and they also decide who wins a comparison of amounts.
inline constexpr std::string_view WANTED[] = {
    "slept",     "asleep",    "relief",   "improvement", "reduction", "recover",  "alivio", "mejoria",
    "reduccion", "attention", "atencion", "satisf",      "vida",      "vivir",    "life",   "surviv",
    "superviv",  "lived",     "lives",    "living",      "calidad",   "quality",  "sleep",  "sueno",
    "dorm",      "duerm",     "memor",    "cogni",       "fuerza",    "strength", "densid", "densit",
    "equilib",   "balance",   "funci",    "function",    "animo",     "mood",     "vision", "vista",
    "defensas",  "immun",     "movil",    "mobil",       "bienestar", "wellb",    "salud",  "health",
    "capacid",   "capacity",  "reflej",   "concentr",    "control",   "sensitiv", "sensib", "remis",
    "ganancia",  "gains",     "muscul",   "muscle mass"};
// One of them denies what follows until the clause ends, or until "and" or "y" stands right before
// a new effect. The blank in "no " keeps words such as "normal" out; "ningun" has none, so that
// "ninguna" is found as well.
inline constexpr std::string_view NEGATIONS[] = {"no ",    "ni ",      "tampoco ", "nunca ",   "not ",
                                                 "nor ",   "neither ", "sin ",     "without ", "failed ",
                                                 "ningun", "apenas ",  "cannot ",  "never ",   "none "};
// Asked at the same word as NEGATIONS, and stronger. In "no solo reduce el dolor" the "no"
// therefore denies nothing, and "reduce" is read as BETTER. An entry helps only if it begins with
// something that NEGATIONS matches.
inline constexpr std::string_view NO_NEGATIONS[] = {"no solo ", "not only ", "no more than ", "no obstante "};
// They begin a new clause even without a comma before them. In "did not reduce pain but raised
// weight" the denial ends at "but", and the outcome of "reduce" stops there as well.
inline constexpr std::string_view CLAUSES[] = {"but ",     "pero ",     "although ", "aunque ",
                                               "whereas ", "mientras ", "while ",    "despite "};
// Of what causes it there is less: "comer con menos sal", "smoking cessation".
inline constexpr std::string_view WITHOUT[] = {
    "dejar de ", "deja de ",  "falta de ",   "deficien", "sin ",     "cessation",  "quitting ", "absence ",
    "lack ",     "restric",   "low ",        "invers",   "reducir ", "reduction ", "reducing ", "bajar ",
    "menos ",    "less ",     "comer menos", "lower ",   "fewer ",   "poco ",      "poca ",     "discontinu",
    "stopped ",  "stopping ", "abstin",      "abstain",  "dejaron ", "dejan "};
// Behind these begins another part of the sentence.
inline constexpr std::string_view ENDS[] = {
    "entre ",   "with ",   "among ", "at ",     "by ",      "compared ", "versus ",   "vs ",
    "than ",    "over ",   "after ", "during ", "when ",    "from ",     "con ",      "tras ",
    "durante ", "cuando ", "que ",   "frente ", "hasta ",   "desde ",    "respecto ", "in ",
    "en ",      "and ",    "y ",     "por ",    "was ",     "were ",     "gracias ",  "si ",
    "mas ",     "mejor ",  "as ",    "to ",     "relative "};
// What is told behind them is what they speak of: "an increase in cancer", "eficaz contra la gripe".
inline constexpr std::string_view LEADS[] = {
    "on ",   "sobre ",  "in ",      "of ",   "de ",       "del ",   "en ",   "a ",  "al ", "for ",
    "para ", "contra ", "against ", "from ", "frente a ", "entre ", "with ", "la ", "los "};
// Words whose outcome follows behind a small word from LEADS. That small word is skipped, so "was
// associated with stroke" gives "stroke", although "with " would otherwise end the search. A "was"
// before them does not send the search backwards as it does for a passive verb, and words_before
// may walk past them.
inline constexpr std::string_view NOUNS[] = {
    "increase ", "decrease ", "reduction",  "improvement", "decline ", "rise ",      "difference",
    "effect ",   "effects ",  "effective ", "efficac",     "aumento ", "reduccion",  "disminucion",
    "descenso ", "mejora ",   "mejoria ",   "diferencia",  "efecto",   "eficaz ",    "eficaces ",
    "sirve",     "funciona",  "proteg",     "protect",     "ayuda ",   "ayudan ",    "associated ",
    "asocia",    "evidence ", "benefi",     "efectiv",     "relief ",  "prevention "};
// Compared with a whole word, so there is no blank at the end: with one, an entry would never be
// equal to a word.
inline constexpr std::string_view PASSIVE[] = {"was", "were", "been",   "is",   "are",
                                               "be",  "fue",  "fueron", "being"};
// Between the two sides of a comparison.
inline constexpr std::string_view COMPARING[] = {"mas ",    "more ",    "mayor ", "mayores ", "greater ",
                                                 "higher ", "longer ",  "menos ", "less ",    "fewer ",
                                                 "menor ",  "menores ", "lower ", "shorter "};
// These must stand in COMPARING too: that table decides whether a comparison is looked for at all,
// and this one only turns its sign. A word added only here would have no effect.
inline constexpr std::string_view COMPARING_LESS[] = {"menos ",   "less ",  "fewer ",  "menor ",
                                                      "menores ", "lower ", "shorter "};
// The first side wins, whatever the outcome is. "more effective " also begins with "more " from
// COMPARING, but this table takes precedence, so no amount is weighed.
inline constexpr std::string_view SUPERIOR[] = {
    "mejor ",          "better ",     "superior ",     "faster ",      "best ",
    "more effective ", "mas eficaz ", "mas eficaces ", "mas deprisa ", "mas rapido "};
// The second side wins. As with SUPERIOR, the word itself is the judgement, and the outcome is not
// weighed.
inline constexpr std::string_view INFERIOR[] = {"peor ", "worse ", "inferior ", "slower "};
// Of two of which neither has the advantage.
inline constexpr std::string_view EQUAL[] = {"as well as ",    "as effective as ",  "as good as ",
                                             "equivalent to ", "noninferior to ",   "non-inferior to ",
                                             "similar to ",    "comparable to ",    "tan eficaz como ",
                                             "tanto como ",    "no different from "};
// What parts the first side from the second. "que " has many other uses, so find_than also looks
// at the words around it. The second side is taken from the next word on, so behind "compared with
// " it still begins with "with".
inline constexpr std::string_view THAN[] = {"que ", "than ", "versus ", "compared with ", "compared to "};

// In "weight gain" and "engorda", the outcome is in the word.
inline constexpr std::string_view OF_WEIGHT[] = {
    "engord",       "adelgaz",     "gained ",      "weight gain",     "weight loss",
    "lost weight",  "gana peso",   "ganan peso",   "ganan mas peso",  "pierde peso",
    "pierden peso", "perder peso", "perder kilos", "aumento de peso", "perdida de peso"};
// Besides the doubts that all readers of Spanish know.
inline constexpr std::string_view HEDGES[] = {
    "no ha demostrado", "no hay prueba", "no hay evidencia", "insuficiente", "preliminar", "exploratori",
    "piloto ",          "indicios",      "probab",           "posib",        "sugier",     "puede ",
    "pueden ",          "may ",          "might ",           "could ",       "suggest",    "appear",
    "possib",           "potential",     "unclear ",         "hypothes",     "pilot "};

// They only look like an amount of something.
inline constexpr std::string_view NO_AMOUNTS[] = {
    "menores de ", "mayores de ", "menor de ",    "mayor de ",        "mayores de", "lower than ",
    "lower limit", "mas o menos", "more or less", "higher education", "mas rapido", "mas tarde",
    "mas que ",    "menos que ",  "mas alla",     "more research",    "mas facil",  "low dose"};
// Of a number: "más de 20", but "un 20 % más de riesgo".
inline constexpr std::string_view BOUNDS[] = {"menos de ", "mas de ", "less than ", "more than "};
// They name no outcome.
inline constexpr std::string_view NOTHING[] = {
    "outcome",    "outcomes",    "primary",       "secondary",   "endpoint",    "net",       "statistically",
    "any",        "change",      "changes",       "found",       "was",         "risk",      "riesgo",
    "riesgos",    "significant", "significantly", "difference",  "differences", "effect",    "effects",
    "benefit",    "evidence",    "diferencia",    "diferencias", "efecto",      "efectos",   "the",
    "los",        "las",         "number",        "numero",      "rate",        "rates",     "incidence",
    "incidencia", "del",         "sus",           "their",       "relative",    "absolute",  "levels",
    "niveles",    "posibilidad", "probabilidad",  "likely",      "common",      "frecuente", "often",
    "frecuentes", "frequent",    "menudo",        "between",     "groups",      "grupos",    "group",
    "grupo",      "tasa",        "faster",        "rapido",      "for",         "una",       "uno",
    "unos",       "unas",        "was",           "were",        "did",         "had",       "has",
    "all",        "both",        "there",         "hubo",        "this",        "that",      "these",
    "esta",       "este",        "estos",         "more",        "less",        "menos",     "mas",
    "mayor",      "menor",       "not",           "nor",         "ser",         "son",       "muy",
    "mucho",      "cantidad",    "and",           "none",        "minutes",     "minutos",   "hours",
    "horas",      "days",        "dias",          "weeks",       "semanas",     "months",    "meses",
    "years",      "anos",        "veces",         "times"};
// "There were fewer falls", but "pain was lower".
inline constexpr std::string_view QUANTITIES[] = {"less ", "more ", "fewer ", "menos ", "mas "};
// Of a cause of which there is little, wherever it stands.
inline constexpr std::string_view POOR[] = {"low sodium", "low-sodium", "low salt",  "low-salt",
                                            "low fat",    "low-fat",    "low carb",  "low-carb",
                                            "sin sal",    "dejar de ",  "cessation", "restriction"};

}
