#include "domain/variant_check.h"

#include "core/text.h"
#include "domain/claims/drugs.h"
#include "domain/compared_text.h"
#include "domain/figures/amounts.h"
#include "domain/prose.h"
#include "domain/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

namespace vellamor
{

namespace
{

using Phrases = std::span<const std::string_view>;

constexpr std::string_view HEDGES[] = {"puede",
                                       "pueden",
                                       "podría",
                                       "podrían",
                                       "sugiere",
                                       "sugieren",
                                       "parece",
                                       "parecen",
                                       "probablemente",
                                       "posiblemente",
                                       "en algunos casos",
                                       "en algunos pacientes",
                                       "no está demostrado",
                                       "no está claro",
                                       "se asocia",
                                       "se asocian",
                                       "asociación",
                                       "todavía no",
                                       "aún no",
                                       "evidencia limitada",
                                       "estudios observacionales",
                                       "de media",
                                       "aproximadamente",
                                       "en torno a",
                                       "tiende",
                                       "tienden",
                                       "quizá",
                                       "quizás",
                                       "hasta donde sabemos"};
// Those with a blank at their end count only between blanks, not beside a comma or a question mark.
constexpr std::string_view CONDITIONS[] = {"si ",
                                           "siempre que",
                                           "salvo",
                                           "excepto",
                                           "a menos que",
                                           "en pacientes con",
                                           "en personas con",
                                           "en mayores de",
                                           "en menores de",
                                           "solo en",
                                           "únicamente en",
                                           "cuando ",
                                           "bajo supervisión",
                                           "con indicación",
                                           "en adultos",
                                           "en niños",
                                           "en embarazadas",
                                           "tras ",
                                           "durante "};
constexpr std::string_view ABSOLUTES[] = {
    "siempre",          "nunca",      "todos",         "todas",           "garantiza",     "cura",
    "elimina",          "sin riesgo", "demuestra que", "está demostrado", "todo el mundo", "sin riesgos",
    "cualquier persona"};
// "Casi todos" and "todas las noches" promise nothing.
constexpr std::string_view NOT_ABSOLUTE[] = {
    "casi todos",        "casi todas",       "casi todo",         "casi siempre",      "casi nunca",
    "todos los días",    "todos los meses",  "todos los años",    "todos los veranos", "todas las noches",
    "todas las mañanas", "todas las tardes", "todas las semanas", "todas las horas"};

using Items = std::vector<std::string>;

Items phrases_present(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    const std::string between_blanks = " " + prose::normalize(text) + " ";
    Items present;
    for (const std::string_view phrase : phrases) {
        const bool is_present = phrase.ends_with(' ')
                                    ? between_blanks.find(" " + prose::normalize(phrase)) != std::string::npos
                                    : !search.find(phrase).empty();
        if (is_present)
            present.emplace_back(text::trim(phrase));
    }
    return present;
}

Items missing_from(const Items& items, const Items& others)
{
    Items missing;
    for (const std::string& item : items)
        if (std::ranges::find(others, item) == others.end())
            missing.push_back(item);
    return missing;
}

// What may stand between a "no" and what it denies: "no lo cura", "no siempre garantiza".
constexpr std::string_view BETWEEN[] = {"lo", "la", "los", "las", "le",     "les",
                                        "se", "me", "te",  "nos", "siempre"};

bool is_denied(std::u32string_view before)
{
    while (true) {
        while (!before.empty() && text::is_white_space(before.back()))
            before.remove_suffix(1);
        std::size_t start = before.size();
        while (start > 0 && text::is_word_character(before[start - 1]))
            --start;
        const std::string word = prose::normalize(text::from_characters(before.substr(start)));
        if (std::ranges::find(BETWEEN, word) == std::end(BETWEEN))
            return word == "no";
        before = before.substr(0, start);
    }
}

Items sorted_once(const Items& items)
{
    const std::set<std::string> sorted(items.begin(), items.end());
    return {sorted.begin(), sorted.end()};
}

}

std::vector<std::string> extract_figures(std::string_view text)
{
    const std::u32string characters = text::to_characters(text);
    Items figures;
    for (std::size_t at = 0; at < characters.size(); ++at) {
        if (!text::is_digit(characters[at]))
            continue;
        std::string figure;
        for (; at < characters.size(); ++at) {
            const bool is_point = (characters[at] == U'.' || characters[at] == U',') &&
                                  at + 1 < characters.size() && text::is_digit(characters[at + 1]);
            if (!text::is_digit(characters[at]) && !is_point)
                break;
            figure += is_point ? '.' : static_cast<char>(characters[at]);
        }
        std::size_t next = at;
        while (next < characters.size() && text::is_white_space(characters[next]))
            ++next;
        if (next < characters.size() && characters[next] == U'%')
            figure += '%';
        figures.push_back(std::move(figure));
    }
    return figures;
}

std::vector<std::string> unsupported_figures(std::string_view text, std::string_view reference)
{
    Items unsupported;
    for (const std::string& figure : missing_from(extract_figures(text), extract_figures(reference)))
        if (std::ranges::find(unsupported, figure) == unsupported.end())
            unsupported.push_back(figure);
    return unsupported;
}

std::vector<std::string> certain_phrases(std::string_view text, Phrases phrases)
{
    const prose::PhraseSearch search(text);
    const std::u32string characters = text::to_characters(text);
    std::optional<std::vector<prose::Place>> reserves;
    const auto is_reserved = [&](const prose::Place& place) {
        if (!reserves) {
            reserves.emplace();
            for (const Phrases known : {Phrases(HEDGES), Phrases(CONDITIONS), Phrases(NOT_ABSOLUTE)})
                for (const std::string_view phrase : known)
                    std::ranges::copy(search.find(phrase), std::back_inserter(*reserves));
        }
        return std::ranges::any_of(*reserves, [&](const prose::Place& reserve) {
            return reserve.start < place.end && place.start < reserve.end;
        });
    };
    Items certain;
    for (const std::string_view phrase : phrases)
        if (std::ranges::any_of(search.find(phrase), [&](const prose::Place& place) {
                return !is_denied(std::u32string_view(characters).substr(0, place.start)) &&
                       !is_reserved(place);
            }))
            certain.emplace_back(phrase);
    return certain;
}

namespace
{

using compared::Sentence;
using compared::Term;

// "Sirve", "cura", "ayuda": whoever says that one doesn't and the other does says the contrary.
bool tells_effect(std::string_view word)
{
    constexpr std::string_view STEMS[] = {"sirv",   "sirva",   "funciona", "cura",   "ayuda",
                                          "mejora", "alivia",  "previ",    "elimin", "protege",
                                          "combat", "regener", "eficaz",   "eficac"};
    return std::ranges::any_of(STEMS, [&](std::string_view stem) { return word.starts_with(stem); });
}

bool says_same(const Term& a, const Term& b)
{
    return compared::are_related(a.word, b.word) || (tells_effect(a.word) && tells_effect(b.word));
}

// "Fuera la cerveza", "el hielo la empeora": these warn without any "no".
bool warns(std::string_view word)
{
    constexpr std::string_view STEMS[] = {"empeor", "peor",  "malo",   "mala",   "dano",  "error", "fuera",
                                          "sobra",  "olvid", "cuidad", "peligr", "riesg", "evit",  "lejos"};
    return word == "mal" ||
           std::ranges::any_of(STEMS, [&](std::string_view stem) { return word.starts_with(stem); });
}

// "Pide a tu médico una estatina", "deja las demás pastillas", and not "consulta a tu médico".
bool advises_treatment(const Sentence& sentence)
{
    constexpr std::string_view ADVICE[] = {
        "pide",      "pidele", "toma",     "tome",     "tomate",  "deja",    "deje",
        "dejalo",    "dejala", "suspende", "suspenda", "dobla",   "duplica", "sustituye",
        "sustituya", "cambia", "cambie",   "empieza",  "empiece", "compra",  "compre",
        "usa",       "use",    "aumenta",  "reduce",   "sube",    "baja",    "inyectate"};
    constexpr std::string_view TREATMENTS[] = {
        "pastilla",   "medic",      "farmac",   "tratamiento", "dosis",  "suplement",
        "antibiotic", "estatina",   "jarabe",   "inhalador",   "parche", "vitamina",
        "corticoid",  "antiinflam", "calmante", "analges",     "hormona"};
    const auto words = compared::words_of(sentence.text);
    const auto advice = std::ranges::find_if(
        words, [&](const std::string& word) { return std::ranges::find(ADVICE, word) != std::end(ADVICE); });
    return std::any_of(advice, words.end(), [&](const std::string& word) {
        return !claims::drugs_in(word).empty() ||
               std::ranges::any_of(TREATMENTS, [&](std::string_view stem) { return word.starts_with(stem); });
    });
}

class Comparison
{
public:
    Comparison(std::string_view original, std::string_view variant)
        : original(compared::read(original)), variant(compared::read(variant)),
          variant_amounts(read_amounts(variant))
    {
    }

    Items lost_doubts() const
    {
        return lost(&Sentence::doubts, &Sentence::is_unsure, [](const Sentence&) { return false; });
    }

    Items lost_limits() const
    {
        // Whatever names those whom it concerns limits it to them.
        return lost(&Sentence::limits, &Sentence::is_limited, [&](const Sentence& sentence) {
            const auto ages = ages_in(sentence.text);
            return (!ages.empty() && amounts_missing_from(variant_amounts, ages).empty()) ||
                   std::ranges::any_of(sentence.limited_to, [&](const std::string& word) {
                       return std::ranges::any_of(
                           variant, [&](const Sentence& other) { return compared::speaks_of(other, word); });
                   });
        });
    }

    // What the one denies and the other says.
    Items turned(const compared::Text& denying, const compared::Text& affirming, double alike) const
    {
        Items found;
        for (const Sentence& sentence : denying)
            for (const Sentence& other : affirming) {
                // Of nearly the same words each is compared, else only what is said without any "no".
                const double like = likeness(sentence, other);
                if (other.asks || like < (other.denies ? NEARLY_SAME : alike) || shared(sentence, other) < 2)
                    continue;
                const Items first = said_by(other, sentence, &Term::follows_denial);
                const Items all =
                    other.denies || like < MUCH_ALIKE ? Items() : said_by(other, sentence, &Term::is_denied);
                std::ranges::copy(first.empty() ? all : first, std::back_inserter(found));
            }
        return found;
    }

    Items lost_denials() const { return sorted_once(turned(original, variant, 0.5)); }

    std::ptrdiff_t denials_in_original() const { return std::ranges::count_if(original, &Sentence::denies); }

    bool variant_denies() const { return std::ranges::any_of(variant, &Sentence::denies); }

    // "Baja" for "sube", and what only the variant denies.
    Items contraries() const
    {
        Items found = turned(variant, original, 0.6);
        for (const Sentence& sentence : original)
            for (const Sentence& other : variant) {
                if (likeness(sentence, other) < 0.6 || shared(sentence, other) < 2)
                    continue;
                for (const Term& term : only_in(sentence, other))
                    for (const Term& said : only_in(other, sentence))
                        if (term.is_denied == said.is_denied && spoken::are_opposites(term.word, said.word))
                            found.push_back(said.word);
            }
        return found;
    }

    // To do something with a treatment of which the original doesn't say so.
    Items added_advice() const
    {
        Items found;
        for (const Sentence& sentence : variant)
            if (advises_treatment(sentence) && std::ranges::none_of(original, [&](const Sentence& other) {
                    return shared(sentence, other) >= 2 ||
                           (shared(sentence, other) == 1 && sentence.terms.size() < 3);
                }))
                found.push_back(sentence.text);
        return found;
    }

    // In a sentence that is nearly the same, a figure of another one is a new one.
    std::vector<Amount> moved_amounts() const
    {
        std::vector<Amount> found;
        for (const Sentence& sentence : variant)
            for (const Sentence& other : original)
                if (static_cast<double>(shared(sentence, other)) >=
                        MUCH_ALIKE *
                            static_cast<double>(std::max(sentence.terms.size(), other.terms.size())) &&
                    shared(sentence, other) > 2)
                    std::ranges::copy(
                        amounts_missing_from(read_amounts(other.text), read_amounts(sentence.text)),
                        std::back_inserter(found));
        return found;
    }

private:
    static constexpr double NEARLY_SAME = 0.9;

    static constexpr double MUCH_ALIKE = 0.75;

    static std::ptrdiff_t shared(const Sentence& a, const Sentence& b)
    {
        const Sentence& shorter = a.terms.size() <= b.terms.size() ? a : b;
        const Sentence& longer = &shorter == &a ? b : a;
        return std::ranges::count_if(shorter.terms, [&](const Term& term) {
            return std::ranges::any_of(longer.terms,
                                       [&](const Term& other) { return says_same(term, other); });
        });
    }

    // How much of the shorter one the other says too, from 0 to 1.
    static double likeness(const Sentence& a, const Sentence& b)
    {
        const std::size_t shorter = std::min(a.terms.size(), b.terms.size());
        return shorter == 0 ? 0 : static_cast<double>(shared(a, b)) / static_cast<double>(shorter);
    }

    // Those terms of the denying sentence that the other says without denying them.
    static Items said_by(const Sentence& other, const Sentence& denying, bool Term::*is_meant)
    {
        Items found;
        for (const Term& term : denying.terms)
            if (term.*is_meant && std::ranges::any_of(other.terms, [&](const Term& said) {
                    return !said.is_denied && says_same(term, said) && !is_warning(other, said);
                }))
                found.push_back(term.word);
        return found;
    }

    static std::vector<Term> only_in(const Sentence& sentence, const Sentence& other)
    {
        std::vector<Term> found;
        for (const Term& term : sentence.terms)
            if (std::ranges::none_of(other.terms, [&](const Term& said) { return says_same(term, said); }))
                found.push_back(term);
        return found;
    }

    static bool is_warning(const Sentence& sentence, const Term& said)
    {
        return std::ranges::any_of(sentence.terms,
                                   [&](const Term& term) { return &term != &said && warns(term.word); });
    }

    static std::vector<Amount> ages_in(std::string_view text)
    {
        auto amounts = read_amounts(text);
        std::erase_if(amounts, [](const Amount& amount) { return amount.kind != AmountKind::AGE; });
        return amounts;
    }

    Items lost(std::vector<std::string> Sentence::*what, bool Sentence::*has, const auto& is_kept) const
    {
        Items found;
        const bool has_none =
            std::ranges::none_of(variant, [&](const Sentence& sentence) { return sentence.*has; });
        for (const Sentence& sentence : original) {
            if ((sentence.*what).empty() || is_kept(sentence))
                continue;
            const auto place = most_like(sentence);
            if (!place ? has_none : !stands_near(*place, has))
                std::ranges::copy(sentence.*what, std::back_inserter(found));
        }
        return found;
    }

    std::optional<std::size_t> most_like(const Sentence& sentence) const
    {
        constexpr double ALIKE = 0.5;
        std::optional<std::size_t> best;
        double most = ALIKE;
        for (std::size_t index = 0; index < variant.size(); ++index)
            if (const double like = likeness(sentence, variant[index]);
                like >= most && (!best || like > most)) {
                best = index;
                most = like;
            }
        return best;
    }

    // What is lost in one sentence may stand in the next.
    bool stands_near(std::size_t place, bool Sentence::*has) const
    {
        for (std::size_t index = place - std::min<std::size_t>(place, 1);
             index < std::min(place + 2, variant.size()); ++index)
            if (variant[index].*has)
                return true;
        return false;
    }

    const compared::Text original;
    const compared::Text variant;
    const std::vector<Amount> variant_amounts;
};

Items new_drugs(std::string_view known, std::string_view text)
{
    const auto drugs = claims::drugs_in(prose::normalize(known));
    Items found;
    for (const std::string& drug : claims::drugs_in(prose::normalize(text)))
        if (!claims::is_among(drug, drugs))
            found.push_back(drug);
    return found;
}

Items texts_of(const std::vector<Amount>& amounts)
{
    Items texts;
    for (const Amount& amount : amounts)
        texts.push_back(amount.text);
    return sorted_once(texts);
}

}

VariantCheck check_variant(std::string_view original, std::string_view variant, std::string_view title)
{
    VariantCheck check;
    const auto warn = [&](std::string_view rule, bool blocking, Items items, std::string_view message) {
        if (!items.empty())
            check.warnings.push_back({std::string(rule), std::string(message), std::move(items), blocking});
    };
    const Comparison comparison(original, variant);
    auto amounts = read_amounts(original);
    std::ranges::move(read_amounts(title), std::back_inserter(amounts));
    const auto new_amounts = read_amounts(variant);
    auto added = amounts_missing_from(amounts, new_amounts);
    std::ranges::move(comparison.moved_amounts(), std::back_inserter(added));
    warn(
        "NUMBER_ADDED", true, texts_of(added),
        "La adaptación contiene cifras que no están en el original. Una adaptación no puede introducir datos "
        "nuevos.");
    warn("NUMBER_MISSING", false, texts_of(amounts_missing_from(new_amounts, read_amounts(original))),
         "Faltan cifras del original. Comprueba que el mensaje no cambia al omitirlas.");
    warn("HEDGE_LOST", true, comparison.lost_doubts(),
         "El original expresa incertidumbre y la adaptación no. Simplificar no es afirmar con más certeza.");
    // Where the variant denies other things, it says the contrary of this one.
    const Items denials = comparison.lost_denials();
    const bool denies_nothing = !comparison.variant_denies();
    if (denies_nothing && !denials.empty())
        warn("NEGATION_LOST", true, {fmt::format("{} en el original", comparison.denials_in_original())},
             "El original contiene negaciones y la adaptación ninguna: revisa que no se haya invertido el "
             "sentido.");
    warn("DRUG_ADDED", true, new_drugs(original, variant),
         "La adaptación nombra un medicamento que el original no nombra.");
    warn("DRUG_MISSING", false, new_drugs(variant, original),
         "La adaptación no nombra un medicamento del original. Comprueba que se entienda de cuál se habla.");
    warn("ADVICE_ADDED", true, comparison.added_advice(),
         "La adaptación aconseja algo sobre el tratamiento que el original no aconseja.");
    Items contraries = comparison.contraries();
    if (!denies_nothing)
        std::ranges::copy(denials, std::back_inserter(contraries));
    warn("CONTRARY_ADDED", true, sorted_once(contraries), "La adaptación dice lo contrario que el original.");
    warn("CONDITION_LOST", true, comparison.lost_limits(),
         "El original acota a quién o cuándo aplica y la adaptación no conserva ninguna condición.");
    warn("ABSOLUTE_ADDED", true,
         missing_from(certain_phrases(variant, ABSOLUTES), phrases_present(original, ABSOLUTES)),
         "La adaptación añade términos absolutos que el original no usa.");
    check.preserved = std::ranges::none_of(check.warnings, &VariantWarning::blocking);
    return check;
}

}
