#include "domain/rewritings/comparison.h"

#include "domain/claims/drugs.h"
#include "domain/spoken/phrases.h"
#include "domain/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::compared
{

namespace
{

using Items = Comparison::Items;

constexpr double NEARLY_SAME = 0.9;
constexpr double MUCH_ALIKE = 0.75;
constexpr double ALIKE = 0.5;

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
    return are_related(a.word, b.word) || (tells_effect(a.word) && tells_effect(b.word));
}

// "Fuera la cerveza", "el hielo la empeora": these warn without any "no".
bool speaks_against(std::string_view word)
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
        "pastilla",  "medicam",    "medicac",  "medicina", "farmac",    "tratamiento", "dosis",
        "suplement", "antibiotic", "estatina", "jarabe",   "inhalador", "parche",      "vitamina",
        "corticoid", "antiinflam", "calmante", "analges",  "hormona"};
    const auto words = words_of(sentence.text);
    const auto advice = std::ranges::find_if(
        words, [&](const std::string& word) { return std::ranges::find(ADVICE, word) != std::end(ADVICE); });
    return std::any_of(advice, words.end(), [&](const std::string& word) {
        return !claims::drugs_in(word).empty() ||
               std::ranges::any_of(TREATMENTS, [&](std::string_view stem) { return word.starts_with(stem); });
    });
}

// How many terms of the shorter sentence the other has too.
std::ptrdiff_t shared(const Sentence& a, const Sentence& b)
{
    const Sentence& shorter = a.terms.size() <= b.terms.size() ? a : b;
    const Sentence& longer = &shorter == &a ? b : a;
    return std::ranges::count_if(shorter.terms, [&](const Term& term) {
        return std::ranges::any_of(longer.terms, [&](const Term& other) { return says_same(term, other); });
    });
}

// From 0 to 1.
double likeness(const Sentence& a, const Sentence& b)
{
    const std::size_t shorter = std::min(a.terms.size(), b.terms.size());
    return shorter == 0 ? 0 : static_cast<double>(shared(a, b)) / static_cast<double>(shorter);
}

// Whether neither says much that the other doesn't.
bool are_nearly_same(const Sentence& a, const Sentence& b, double share)
{
    return static_cast<double>(shared(a, b)) >=
           share * static_cast<double>(std::max(a.terms.size(), b.terms.size()));
}

// Of long texts, most pairs of sentences have nothing in common, and this tells it at once.
bool may_share(const Sentence& a, const Sentence& b, std::size_t terms)
{
    return (a.beginnings & b.beginnings).count() >= terms;
}

bool is_warning(const Sentence& sentence, const Term& said)
{
    return std::ranges::any_of(sentence.terms,
                               [&](const Term& term) { return &term != &said && speaks_against(term.word); });
}

// Those terms of the denying sentence that the other says without denying them.
Items said_by(const Sentence& other, const Sentence& denying, bool Term::*is_meant)
{
    Items found;
    for (const Term& term : denying.terms)
        if (term.*is_meant && std::ranges::any_of(other.terms, [&](const Term& said) {
                return !said.is_denied && says_same(term, said) && !is_warning(other, said);
            }))
            found.push_back(term.word);
    return found;
}

// What the one text denies and the other says.
Items turned(const Text& denying, const Text& affirming, double alike)
{
    Items found;
    for (const Sentence& sentence : denying)
        for (const Sentence& other : affirming) {
            if (other.asks || !may_share(sentence, other, 1))
                continue;
            // Of nearly the same words each is compared, else only what is said without any "no".
            const double like = likeness(sentence, other);
            if (like < (other.denies ? NEARLY_SAME : alike) || shared(sentence, other) < 2)
                continue;
            const Items first = said_by(other, sentence, &Term::follows_denial);
            const Items all =
                other.denies || like < MUCH_ALIKE ? Items() : said_by(other, sentence, &Term::is_denied);
            std::ranges::copy(first.empty() ? all : first, std::back_inserter(found));
        }
    return found;
}

std::vector<Term> only_in(const Sentence& sentence, const Sentence& other)
{
    std::vector<Term> found;
    for (const Term& term : sentence.terms)
        if (std::ranges::none_of(other.terms, [&](const Term& said) { return says_same(term, said); }))
            found.push_back(term);
    return found;
}

std::vector<Amount> ages_in(std::string_view text)
{
    auto amounts = read_amounts(text);
    std::erase_if(amounts, [](const Amount& amount) { return amount.kind != AmountKind::AGE; });
    return amounts;
}

}

Comparison::Comparison(std::string_view original, std::string_view variant)
    : original(read(original)), variant(read(variant)), variant_amounts(read_amounts(variant))
{
}

Items Comparison::lost_doubts() const
{
    return lost(&Sentence::doubts, &Sentence::is_unsure, [](const Sentence&) { return false; });
}

Items Comparison::lost_limits() const
{
    // Whatever names those whom it concerns limits it to them.
    return lost(&Sentence::limits, &Sentence::is_limited, [&](const Sentence& sentence) {
        const auto ages = ages_in(sentence.text);
        return (!ages.empty() && amounts_missing_from(variant_amounts, ages).empty()) ||
               std::ranges::any_of(sentence.limited_to, [&](const std::string& word) {
                   return std::ranges::any_of(variant,
                                              [&](const Sentence& other) { return speaks_of(other, word); });
               });
    });
}

Items Comparison::lost_denials() const
{
    return turned(original, variant, ALIKE);
}

Items Comparison::contraries() const
{
    constexpr double ENOUGH = 0.6;
    Items found = turned(variant, original, ENOUGH);
    for (const Sentence& sentence : original)
        for (const Sentence& other : variant) {
            if (!may_share(sentence, other, 2) || !are_nearly_same(sentence, other, ALIKE) ||
                shared(sentence, other) < 2)
                continue;
            for (const Term& term : only_in(sentence, other))
                for (const Term& said : only_in(other, sentence))
                    if (term.is_denied == said.is_denied && spoken::are_opposites(term.word, said.word))
                        found.push_back(said.word);
        }
    return found;
}

Items Comparison::added_advice() const
{
    Items found;
    for (const Sentence& sentence : variant)
        if (advises_treatment(sentence) && std::ranges::none_of(original, [&](const Sentence& other) {
                const std::ptrdiff_t common = may_share(sentence, other, 1) ? shared(sentence, other) : 0;
                return common >= 2 || (common == 1 && sentence.terms.size() < 3);
            }))
            found.push_back(sentence.text);
    return found;
}

Items Comparison::missing_warnings() const
{
    Items found;
    for (const Sentence& sentence : original)
        if (spoken::warns(spoken::plain_sentence(sentence.text)) && !most_like(sentence))
            found.push_back(sentence.text);
    return found;
}

std::vector<Amount> Comparison::moved_amounts() const
{
    std::vector<Amount> found;
    for (const Sentence& sentence : variant)
        for (const Sentence& other : original)
            if (may_share(sentence, other, 3) && are_nearly_same(sentence, other, MUCH_ALIKE) &&
                shared(sentence, other) > 2)
                std::ranges::copy(amounts_missing_from(read_amounts(other.text), read_amounts(sentence.text)),
                                  std::back_inserter(found));
    return found;
}

std::ptrdiff_t Comparison::denials_in_original() const
{
    return std::ranges::count_if(original, &Sentence::denies);
}

bool Comparison::variant_denies() const
{
    return std::ranges::any_of(variant, &Sentence::denies);
}

Items Comparison::lost(Items Sentence::*what, bool Sentence::*has, const auto& is_kept) const
{
    Items found;
    const bool has_none =
        std::ranges::none_of(variant, [&](const Sentence& sentence) { return sentence.*has; });
    for (const Sentence& sentence : original) {
        if ((sentence.*what).empty() || is_kept(sentence))
            continue;
        const Sentence* place = most_like(sentence);
        if (!place ? has_none : !stands_near(*place, has))
            std::ranges::copy(sentence.*what, std::back_inserter(found));
    }
    return found;
}

const Sentence* Comparison::most_like(const Sentence& sentence) const
{
    const Sentence* best = nullptr;
    double most = ALIKE;
    for (const Sentence& other : variant) {
        const double like = may_share(sentence, other, 1) ? likeness(sentence, other) : 0;
        if (like >= most && (!best || like > most)) {
            best = &other;
            most = like;
        }
    }
    return best;
}

// What is lost in one sentence may stand in the next.
bool Comparison::stands_near(const Sentence& place, bool Sentence::*has) const
{
    const auto index = &place - variant.data();
    for (auto near = std::max<std::ptrdiff_t>(index - 1, 0); near < std::min(index + 2, std::ssize(variant));
         ++near)
        if (variant[static_cast<std::size_t>(near)].*has)
            return true;
    return false;
}

}
