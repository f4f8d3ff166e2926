#include "domain/claims/detection.h"

#include "core/text.h"
#include "domain/claims/health_words.h"
#include "domain/claims/word_classes.h"
#include "domain/figures/amounts.h"

#include <algorithm>

namespace vellamor::claims
{

namespace
{

constexpr std::string_view STATISTICS[] = {
    " de cada ",       " veces ",      " doble ",    " mitad ", " triple ",
    "riesgo relativo", "hazard ratio", "odds ratio", " ic 95",  "intervalo de confianza",
    " nnt ",           "p <",          "p<",         "p =",     "estadisticamente"};
constexpr std::string_view OPINIONS[] = {"creo que",  "en mi opinion",        "a mi juicio",
                                         "me parece", "pienso que",           "personalmente",
                                         "opino",     "desde mi experiencia", "yo diria"};
constexpr std::string_view RECOMMENDATIONS[] = {"se recomienda",  "recomiendo",
                                                "recomendamos",   "recomendable",
                                                "deberia",        "deberian",
                                                " debe ",         " deben ",
                                                "hay que",        "conviene",
                                                "aconsej",        "es preferible",
                                                "esta indicado",  "esta contraindicado",
                                                "no se debe",     "no deben",
                                                "consulta a tu",  "acude a",
                                                "lo mejor es",    "es mejor ",
                                                "mejor no ",      "basta con",
                                                "basta para",     " debes ",
                                                "deberias",       "no lo dejes",
                                                "no la dejes",    "no dejes de",
                                                " no tomes",      " no mezcles",
                                                "puedes tomar",   "no te automedi",
                                                "no los mezcles", "no uses",
                                                "no abandones"};
constexpr std::string_view HEDGES[] = {"sugiere",    "sugieren",      "podria",         "podrian",
                                       "parece que", "probablemente", "es posible que", "esto significa",
                                       "indica que", "apunta a",      "cabe pensar"};

// Its words, and in which clause each of them stands.
class Words
{
public:
    explicit Words(std::string_view sentence) : text(lower_without_marks(sentence))
    {
        constexpr std::string_view OPENINGS[] = {"que", "porque", "pero", "cuando", "aunque", "si"};
        std::size_t clause = 0;
        std::size_t end = 0;
        for (const std::string_view word : text::words(text)) {
            const auto start = static_cast<std::size_t>(word.data() - text.data());
            const std::string_view between = std::string_view(text).substr(end, start - end);
            const bool is_in_number = between.size() == 1 && text::is_digit(word.front()) && end > 0 &&
                                      text::is_digit(text[end - 1]);
            if ((!is_in_number && between.find_first_of(",;:.()") != between.npos) ||
                std::ranges::find(OPENINGS, word) != std::end(OPENINGS))
                ++clause;
            words.push_back(word);
            clauses.push_back(clause);
            end = start + word.size();
        }
        // What the author tells of himself, or of his audience, is no claim.
        for (std::size_t at = 0; at < words.size(); ++at)
            if (is_first_person(words[at]))
                personal.push_back(clauses[at]);
    }

    bool is_personal(std::size_t at) const
    {
        return std::ranges::find(personal, clauses[at]) != personal.end();
    }

    bool is_personal() const { return !personal.empty(); }

    bool tells_effect() const
    {
        for (std::size_t at = 0; at < words.size(); ++at)
            if (!is_personal(at) &&
                ((is_effect_verb(words[at]) && !is_noun(at) && !is_order(at)) || gives_complaint(at)))
                return true;
        return false;
    }

    // "más frecuente en mujeres que en hombres", "igual de bien que", "tan peligroso como"
    bool compares() const
    {
        constexpr std::size_t REACH = 9;
        for (std::size_t at = 0; at < words.size(); ++at) {
            if (is_personal(at))
                continue;
            const auto follows = [&](std::string_view wanted, std::size_t from) {
                const std::size_t end = std::min(at + REACH, words.size());
                for (std::size_t next = at + from; next < end; ++next)
                    if (words[next] == wanted)
                        return true;
                return false;
            };
            const std::string_view word = words[at];
            const std::string_view next = at + 1 < words.size() ? words[at + 1] : std::string_view();
            // "fallan más que los de axila"
            constexpr std::string_view COMPARED[] = {"el", "la",  "los",   "las",
                                                     "en", "con", "quien", "quienes"};
            const bool is_compared =
                next == "que" && at + 2 < words.size() && is_one_of(words[at + 2], COMPARED);
            if (((word == "mas" || word == "menos") && !next.empty() && is_health_matter(next)) ||
                ((word == "mas" || word == "menos") &&
                 (is_compared || (next != "que" && next != "de" && follows("que", 2)))) ||
                ((word == "mejor" || word == "peor" || word == "mayor" || word == "menor") &&
                 follows("que", 1)) ||
                (word == "tan" && follows("como", 2)) || (word == "tanto" && next == "como") ||
                (word == "igual" && next == "de") ||
                (word == "cuanto" && (next == "mas" || next == "menos")) || (word == "a" && next == "menudo"))
                return true;
        }
        return false;
    }

    bool tells_quality() const
    {
        constexpr std::string_view COPULAS[] = {"es",  "son",  "resulta", "resultan",
                                                "era", "eran", "sea",     "sean"};
        constexpr std::size_t REACH = 4;
        for (std::size_t at = 0; at < words.size(); ++at) {
            if (std::ranges::find(COPULAS, words[at]) == std::end(COPULAS) || is_personal(at))
                continue;
            for (std::size_t next = at + 1; next < std::min(at + REACH, words.size()); ++next)
                if (std::ranges::any_of(HEALTH_QUALITIES, [&](std::string_view quality) {
                        return std::string_view(text)
                            .substr(static_cast<std::size_t>(words[next].data() - text.data()))
                            .starts_with(quality);
                    }))
                    return true;
        }
        return false;
    }

    // "Correr no desgasta las rodillas", "La fibra alimenta a las bacterias del intestino": what is said of
    // health as such, whatever the verb. A definition isn't, nor is what happened once.
    bool speaks_generally(bool is_headline) const
    {
        constexpr std::string_view DENIALS[] = {"no",      "ni",     "apenas", "nunca",
                                                "tampoco", "ningun", "ninguna"};
        constexpr std::string_view AMOUNTS[] = {"mayor", "mayoria", "muchos",  "muchas",
                                                "casi",  "algunos", "algunas", "pocos",
                                                "pocas", "suele",   "suelen",  "siempre"};
        constexpr std::string_view DEFINED_AS[] = {"un",  "una", "el",   "la",    "lo",
                                                   "los", "las", "como", "cuando"};
        std::size_t health_words = 0;
        bool is_denied = false;
        bool has_amount = false;
        for (std::size_t at = 0; at < words.size(); ++at) {
            const std::string_view word = words[at];
            const std::string_view next = at + 1 < words.size() ? words[at + 1] : std::string_view();
            const bool is_definition = (word == "es" || word == "son") && is_one_of(next, DEFINED_AS);
            if (is_past(word) || word == "esta" || word == "estan" || word == "llama" || word == "llaman" ||
                (is_definition && !is_denied))
                return false;
            if (is_personal(at))
                continue;
            health_words += is_about_health(word);
            is_denied |= is_one_of(word, DENIALS);
            has_amount |= is_one_of(word, AMOUNTS);
        }
        return health_words > 1 ? is_denied || has_amount || (!is_headline && opens_generally())
                                : health_words == 1 && (is_denied || has_amount);
    }

    // "Tenía catorce años", "Cuece cuarenta minutos": an amount of anything but people's health.
    bool may_measure_health() const
    {
        return std::ranges::none_of(words, is_past) && std::ranges::any_of(words, is_about_health);
    }

private:
    static bool is_one_of(std::string_view word, Phrases known)
    {
        return std::ranges::find(known, word) != known.end();
    }

    static bool is_first_person(std::string_view word)
    {
        constexpr std::string_view ENDINGS[] = {"amos",   "emos",   "imos",  "arnos", "vernos",
                                                "cernos", "nernos", "irnos", "aros",  "eros"};
        constexpr std::string_view OTHERS[] = {"extremos", "ultimos",    "maximos",  "minimos", "proximos",
                                               "tramos",   "enfermeros", "primeros", "caros",   "raros",
                                               "claros",   "generos",    "numeros",  "teneros", "severos",
                                               "anonimos", "mismos"};
        return is_one_of(word, FIRST_PERSON) || (word.size() > 5 && !is_one_of(word, OTHERS) &&
                                                 std::ranges::any_of(ENDINGS, [&](std::string_view ending) {
                                                     return word.ends_with(ending);
                                                 }));
    }

    static bool is_past(std::string_view word)
    {
        constexpr std::string_view ENDINGS[] = {"aron", "ieron", "aban", "aba"};
        constexpr std::string_view PAST[] = {"fue",  "era",  "eran", "tenia", "habia", "dijo",   "vino",
                                             "hubo", "hizo", "tuvo", "llego", "ayer",  "anoche", "fueron"};
        return is_one_of(word, PAST) ||
               (word.size() > 5 && std::ranges::any_of(ENDINGS, [&](std::string_view ending) {
                    return word.ends_with(ending);
                }));
    }

    // "dan sueño"
    bool gives_complaint(std::size_t at) const
    {
        constexpr std::string_view GIVING[] = {"da", "dan", "dar", "den"};
        return is_one_of(words[at], GIVING) && at + 1 < words.size() && is_about_health(words[at + 1]);
    }

    // With what there is in general, or with what somebody does: "los piojos", "correr".
    bool opens_generally() const
    {
        constexpr std::string_view OPENINGS[] = {"el",  "la",    "los",     "las", "un",
                                                 "una", "quien", "quienes", "cada"};
        constexpr std::string_view INFINITIVES[] = {"ar", "er", "ir", "arse", "erse", "irse"};
        return !words.empty() &&
               (is_one_of(words[0], OPENINGS) || std::ranges::any_of(INFINITIVES, [&](std::string_view end) {
                    return words[0].ends_with(end);
                }));
    }

    // "tu ayuda", "la baja", but "el café la sube" and "no la cura".
    bool is_noun(std::size_t at) const
    {
        constexpr std::string_view BOTH[] = {"ayuda",   "cura",     "baja",   "causa", "mejora",
                                             "dura",    "necesita", "ayudar", "marca", "aumento",
                                             "retraso", "dano",     "control"};
        constexpr std::string_view BEFORE_NOUNS[] = {"tu",    "su",  "una", "de",    "sin", "con",   "mas",
                                                     "otra",  "por", "esa", "esta",  "en",  "como",  "pide",
                                                     "pedir", "el",  "un",  "buena", "a",   "tanta", "mucha"};
        if (at == 0 || std::ranges::find(BOTH, words[at]) == std::end(BOTH))
            return false;
        if (words[at - 1] != "la")
            return std::ranges::find(BEFORE_NOUNS, words[at - 1]) != std::end(BEFORE_NOUNS);
        return at < 2 || words[at - 2].size() <= 3;
    }

    // "Sube los brazos y baja despacio."
    bool is_order(std::size_t at) const
    {
        constexpr std::string_view ORDERS[] = {"sube", "baja", "mantiene", "controla", "cura", "sirve"};
        return std::ranges::find(ORDERS, words[at]) != std::end(ORDERS) &&
               (at == 0 || words[at - 1] == "y" || clauses[at - 1] != clauses[at]);
    }

    std::string text;
    std::vector<std::string_view> words;
    std::vector<std::size_t> clauses;
    std::vector<std::size_t> personal;
};

// A headline has no verb, or asks without a question mark.
bool is_title(std::string_view sentence)
{
    constexpr std::string_view ENDS[] = {".", "!", "…", "»", "\"", ")"};
    constexpr std::string_view QUESTIONS[] = {"cómo",  "cuándo",  "qué",  "quién",
                                              "dónde", "por qué", "cuál", "cuánto"};
    const std::string lower = text::lower(sentence);
    if (std::ranges::any_of(QUESTIONS, [&](std::string_view question) {
            return lower.starts_with(question) && lower.substr(question.size()).starts_with(' ');
        }))
        return true;
    const char32_t first = text::first_character(sentence);
    return (text::is_upper_case(first) || text::is_digit(first)) &&
           std::ranges::none_of(ENDS, [&](std::string_view end) { return sentence.ends_with(end); });
}

// Telephone numbers, dates, hours, ages and prices say nothing about anybody's health.
bool tells_statistic(const Amount& amount, bool is_weak)
{
    using enum AmountKind;
    switch (amount.kind) {
    case SHARE:
    case CHANGE:
    case PERCENTAGE:
        return true;
    case LABEL:
    case AGE:
        return false;
    case COUNT:
    case MEASURE:
        break;
    }
    return !amount.is_loose && amount.unit != "€" && !is_weak;
}

}

std::optional<ClaimKind> classify_sentence(std::string_view sentence)
{
    constexpr std::size_t FEWEST_WORDS = 4;
    sentence = text::trim(sentence);
    if (text::split_white_space(sentence).size() < FEWEST_WORDS)
        return std::nullopt;
    const FoldedSentence folded(sentence);
    const Words words(sentence);
    const bool is_talk = folded.has(TALK);
    const bool is_headline = is_title(sentence);
    const bool tells_effect = words.tells_effect() || words.compares() || words.tells_quality() ||
                              words.speaks_generally(is_headline) ||
                              (!words.is_personal() && folded.has(EFFECT_PHRASES));
    const auto amounts = read_amounts(sentence);
    const bool is_weak =
        is_talk || is_headline || words.is_personal() || (!tells_effect && !words.may_measure_health());
    const bool has_figure =
        std::ranges::any_of(amounts, [&](const Amount& amount) { return tells_statistic(amount, is_weak); });
    // "me preguntó si la píldora engorda"
    constexpr std::string_view ASKED[] = {"pregunt"};
    if ((is_talk && !tells_effect && !has_figure) || folded.has(ASKED))
        return std::nullopt;
    if (folded.contains(OPINIONS))
        return ClaimKind::OPINION;
    if (folded.contains(RECOMMENDATIONS))
        return ClaimKind::RECOMMENDATION;
    if (has_figure || (!words.is_personal() && folded.contains(STATISTICS)))
        return ClaimKind::FACTUAL;
    const bool has_noun = !is_headline && !words.is_personal() && !is_talk && folded.has(EFFECT_NOUNS);
    if ((!tells_effect && !has_noun) || sentence.ends_with('?'))
        return std::nullopt;
    return folded.contains(HEDGES) ? ClaimKind::INTERPRETATION : ClaimKind::FACTUAL;
}

}
